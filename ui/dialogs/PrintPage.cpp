#include "PrintPage.h"

#include "ToQRect.h"

#include <cstdlib>

namespace {

constexpr int smallestGap = 2; // anything below looks like a mistake, not like an edge

// The picture takes the page's edges where it nearly reaches them.
void Snap(xpint32& first, xpint32& last, xpint32 pageFirst, xpint32 pageLast)
{
    if (std::abs((last - first) - (pageLast - pageFirst)) > smallestGap)
        return;
    first = pageFirst;
    last = pageLast;
}

} // namespace

void PaintPicturePage(QPainter& painter, const QRect& target, const QImage& picture, bool isWhole)
{
    if (picture.isNull())
        return;
    const XpRect page({target.x(), target.y()}, {target.width(), target.height()});
    XpRect place(0, 0, picture.width(), picture.height());
    if (isWhole)
        place.FitInto(page);
    else
        place.FillInto(page);
    Snap(place.left, place.right, page.left, page.right);
    Snap(place.top, place.bottom, page.top, page.bottom);
    painter.save();
    painter.setClipRect(target);
    PaintReduced(painter, ToQRect(place), picture);
    painter.restore();
}

void PaintReduced(QPainter& painter, const QRect& place, const QImage& picture)
{
    const QSize pixels = painter.deviceTransform().mapRect(QRectF(place)).size().toSize();
    const bool isLarger = picture.width() > pixels.width() && !pixels.isEmpty();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(
        place, isLarger ? picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : picture);
}
