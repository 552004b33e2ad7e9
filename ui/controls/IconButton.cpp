#include "IconButton.h"

#include "Icons.h"

IconButton::IconButton(const char* icon, const QString& toolTip, QWidget* parent) : QToolButton(parent)
{
    setIcon(Icons::Get(icon));
    setIconSize({Look::iconSize, Look::iconSize});
    setFixedSize(Look::iconButtonSize, Look::iconButtonSize);
    setAutoRaise(true);
    setToolTip(toolTip);
    setAccessibleName(toolTip);
}
