#include "Overlay.h"

#include "Icons.h"
#include "Look.h"

#include <QImage>
#include <QPainter>

namespace {

constexpr double hiddenOpacity = 0.5;

} // namespace

void PaintOverlayFrame(QPainter& painter, const QRect& overlay)
{
    constexpr int dark = overlayFrame / 2;
    painter.fillRect(overlay, Look::quietText);
    painter.fillRect(overlay.adjusted(dark, dark, -dark, -dark), Look::edge);
}

void PaintNavigator(QPainter& painter, const QRect& overlay, const QImage& picture, const QRectF& visible)
{
    PaintOverlayFrame(painter, overlay);
    const QRect place = overlay.adjusted(overlayFrame, overlayFrame, -overlayFrame, -overlayFrame);
    painter.fillRect(place, Qt::black);
    painter.setOpacity(hiddenOpacity);
    painter.drawImage(place, picture);

    const QRect frame = visible.toRect() & place;
    painter.setOpacity(1);
    painter.setClipRect(frame);
    painter.drawImage(place, picture);
    painter.setPen(Look::text);
    painter.drawRect(frame.adjusted(0, 0, -1, -1));
}

QCursor GetNavigatorCursor(bool isMoving, bool isAboveVisible)
{
    if (isMoving)
        return Icons::GetCursor("cursor-hand-closed");
    return isAboveVisible ? Icons::GetCursor("cursor-hand-open") : QCursor(Qt::ArrowCursor);
}
