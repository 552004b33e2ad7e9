#include "PrintPage.h"

#include "ToQRect.h"

#include <QPaintEngine>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int smallestGap = 2; // in points; a narrower white edge would look like a mistake

// Stretches the picture to the edges of the page if it nearly reaches them.
void Snap(xpint32& first, xpint32& last, xpint32 pageFirst, xpint32 pageLast)
{
    if (std::abs((last - first) - (pageLast - pageFirst)) > smallestGap)
        return;
    first = pageFirst;
    last = pageLast;
}

// PDF files draw pixels as squares, which can be seen on paper when they are large. For such a picture, this
// returns its visible part with smaller, smooth pixels; for others a null image.
QImage Enlarge(const QImage& picture, const QRect& place, const QRect& part)
{
    constexpr double coarse = 150 / 72.0, fine = 300 / 72.0; // pixels in a point
    constexpr double mostPixels = 5e7;                       // enough: posters are seen from further away
    const double scale = std::min(fine, std::sqrt(mostPixels / part.width() / part.height()));
    if (picture.width() >= place.width() * std::min(coarse, scale))
        return {};
    QImage enlarged((part.size().toSizeF() * scale).toSize(), QImage::Format_RGB32);
    enlarged.fill(Qt::white);
    QPainter painter(&enlarged);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setWindow(part);
    painter.drawImage(place, picture);
    return enlarged;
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
    PaintSmoothly(painter, ToQRect(place), picture);
    painter.restore();
}

void PaintSmoothly(QPainter& painter, const QRect& place, const QImage& picture)
{
    const QSize pixels = painter.deviceTransform().mapRect(QRectF(place)).size().toSize();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (picture.width() > pixels.width() && !pixels.isEmpty())
        return painter.drawImage(place,
                                 picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    if (painter.paintEngine()->type() == QPaintEngine::Pdf) {
        const QRect part = painter.hasClipping() ? place & painter.clipBoundingRect().toRect() : place;
        if (const QImage enlarged = Enlarge(picture, place, part); !enlarged.isNull())
            return painter.drawImage(part, enlarged);
    }
    painter.drawImage(place, picture);
}
