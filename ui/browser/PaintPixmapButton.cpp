#include "PaintPixmapButton.h"

#include "BcPixmapButtonManager.h"
#include "CBcPixmapButton.h"
#include "Icons.h"

#include <QPainter>

void PaintPixmapButton(QPainter& painter, const CBcPixmapButton& button, const QPoint& place, bool isOn)
{
    const BcPixmapButtonManager* const manager = button.GetManager();
    const XpRect rect = button.GetRect();
    if (!manager || rect.IsRectEmpty())
        return;
    const char* const name = manager->GetName(isOn, button.GetColumn());
    painter.drawPixmap(
        place, Icons::Draw(name, {rect.Width(), rect.Height()}, painter.device()->devicePixelRatioF()));
}
