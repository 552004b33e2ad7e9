#pragma once

#include "TextLabel.h"

// One line that may be longer than its place, such as one with the name of a file: what lies in its middle is
// then left out.
class ElidedLabel : public TextLabel
{
    Q_OBJECT

public:
    using TextLabel::TextLabel;

    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
