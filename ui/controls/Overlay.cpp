#include "Overlay.h"

#include "Look.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>

namespace {

constexpr QColor shade{0, 0, 0, 0x80};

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
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);

    const QRect frame = visible.toRect() & place;
    QPainterPath hidden, shown;
    hidden.addRect(place);
    shown.addRect(frame);
    painter.fillPath(hidden - shown, shade);
    painter.setPen(Look::text);
    painter.drawRect(frame.adjusted(0, 0, -1, -1));
}
