#pragma once

#include <QToolButton>

// A flat button, 24 x 24, with an icon of Icons.h. The tool tip also names it for screen readers.
class IconButton : public QToolButton
{
    Q_OBJECT

public:
    explicit IconButton(const char* icon, const QString& toolTip = {}, QWidget* parent = nullptr);
};
