#pragma once

#include "TextLabel.h"

// One line of text, such as the name of a file. Where it is too long for its place, its middle is left out.
class ElidedLabel : public TextLabel
{
    Q_OBJECT

public:
    using TextLabel::TextLabel;

    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
