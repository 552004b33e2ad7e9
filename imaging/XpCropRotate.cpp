#include "XpCropRotate.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

constexpr double pi = 3.1415926;

template <class Pixmap>
XpResult Crop(Pixmap& pixmap, const XpRect& rect)
{
    if (rect.left < 0 || rect.top < 0 || rect.right > pixmap.width || rect.bottom > pixmap.height)
        return XpErrGeneric;
    if (rect.right <= rect.left || rect.bottom <= rect.top)
        return XpErrGeneric;
    Pixmap cropped;
    if (const XpResult result = CopyPixmapRect(pixmap, rect, &cropped))
        return result;
    pixmap.Swap(cropped);
    return XpOK;
}

template <class Pixmap>
void Rotate(Pixmap& pixmap, double degrees)
{
    const double angle = degrees * (pi / 180);
    if (angle == 0 || std::isnan(angle) || !pixmap.buffer)
        return;
    const std::unique_ptr<Pixmap> source(pixmap.Clone());
    if (!source)
        return;
    const double centreX = pixmap.width * 0.5;
    const double centreY = pixmap.height * 0.5;
    const double diagonal = std::atan(centreY / centreX);
    const double radius = std::sqrt(centreX * centreX + centreY * centreY);
    const double scale = std::min(centreX / (std::cos(diagonal - std::fabs(angle)) * radius),
                                  centreY / (std::sin(std::fabs(angle) + diagonal) * radius));
    const double along = scale * std::cos(angle);
    const double across = scale * std::sin(angle);
    // The frame's corners lie on the source's edge; rounding may put them a little outside.
    constexpr double tolerance = 0.001;

    constexpr xpint32 n = Pixmap::components;
    for (xpint32 row = 0; row < pixmap.height; ++row) {
        auto* out = pixmap.Row(row);
        const double up = centreY - row;
        for (xpint32 column = 0; column < pixmap.width; ++column, out += n) {
            const double right = column - centreX;
            const double x = centreX + along * right - across * up;
            const double y = centreY - across * right - along * up;
            if (!(x > -tolerance && x < pixmap.width + tolerance && y > -tolerance &&
                  y < pixmap.height + tolerance)) {
                std::fill_n(out, n, typename Pixmap::Component{0});
                continue;
            }
            const double x0 = std::floor(x);
            const double y0 = std::floor(y);
            const auto columnOf = [&](double at) {
                return int64_t{std::clamp(xpint32(at), 0, pixmap.width - 1)} * n;
            };
            const auto rowOf = [&](double at) {
                return source->Row(std::clamp(xpint32(at), 0, pixmap.height - 1));
            };
            const auto* upper = rowOf(y0);
            const auto* lower = rowOf(y0 + 1);
            const int64_t left = columnOf(x0);
            const int64_t next = columnOf(x0 + 1);
            const double fx = x - x0;
            const double fy = y - y0;
            for (xpint32 c = 0; c < n; ++c) {
                out[c] = typename Pixmap::Component(
                    (upper[left + c] * (1 - fx) + upper[next + c] * fx) * (1 - fy) +
                    lower[left + c] * (1 - fx) * fy + lower[next + c] * fx * fy);
            }
        }
    }
}

} // namespace

XpResult CropPixmap(XpPixmapRGB8* pixmap, const XpRect& rect)
{
    return Crop(*pixmap, rect);
}

XpResult CropPixmap(XpPixmapNSImageRGBA8* pixmap, const XpRect& rect)
{
    return Crop(*pixmap, rect);
}

void RotatePixmap(XpPixmapNSImageRGBA8* pixmap, double degrees)
{
    Rotate(*pixmap, degrees);
}

void RotatePixmap(XpPixmapRGB16* pixmap, double degrees)
{
    Rotate(*pixmap, degrees);
}
