#include "BcLbViewport.h"

#include <array>
#include <cmath>

namespace {

constexpr std::array steps = {25, 33, 50, 100, 200, 400};

// Returns the place of the visible grid line that is nearest to the middle of the picture. When none is
// visible, returns that of the next line after `last`.
double FindGridLine(xpint32 middle, int spacing, xpint32 first, xpint32 last)
{
    double line = middle;
    if (line > last)
        line -= std::ceil((line - last) / spacing) * spacing;
    if (line < first)
        line += std::ceil((first - line) / spacing) * spacing;
    return line;
}

} // namespace

XpPointTemplate<double> BcLbLayout::ComputeImageOrigin() const
{
    const double scale = zoom / 100.0;
    return {draw.left - area.left * scale, draw.top - area.top * scale};
}

XpPointTemplate<double> BcLbLayout::ComputeGridStart(int spacing) const
{
    if (imageSize.w <= 0 || imageSize.h <= 0 || spacing <= 0)
        return {};
    if (fit)
        return {draw.Width() / 2.0, draw.Height() / 2.0};
    const double scale = zoom / 100.0;
    return {FindGridLine(imageSize.w / 2, spacing, area.left, area.right) * scale,
            FindGridLine(imageSize.h / 2, spacing, area.top, area.bottom) * scale};
}

bool BcLbViewport::SetPaneSize(const XpSize& size)
{
    m_paneSize = size;
    return Update();
}

bool BcLbViewport::SetImageSize(const XpSize& size)
{
    const XpSize old = std::exchange(m_layout.imageSize, size);
    if (old == size)
        return false;
    const bool isFirst = old.w <= 0 || old.h <= 0;
    m_center.x = isFirst ? size.w / 2.0 : m_center.x * size.w / old.w;
    m_center.y = isFirst ? size.h / 2.0 : m_center.y * size.h / old.h;
    (void)Update();
    return true;
}

bool BcLbViewport::ZoomIn()
{
    const auto step = std::ranges::upper_bound(steps, m_layout.zoom);
    return step != steps.end() && SetZoom(*step, false);
}

bool BcLbViewport::ZoomOut()
{
    const auto step = std::ranges::lower_bound(steps, m_layout.zoom);
    return step != steps.begin() ? SetZoom(*(step - 1), false) : FitToWindow();
}

bool BcLbViewport::FitToWindow()
{
    return SetZoom(m_layout.zoom, true);
}

bool BcLbViewport::ActualPixels()
{
    return SetZoom(100, false);
}

bool BcLbViewport::SetZoom(int zoom, bool fit)
{
    if (m_layout.imageSize.w <= 0 || m_layout.imageSize.h <= 0)
        return false;
    const bool isNew = fit != m_layout.fit || (!fit && zoom != m_layout.zoom);
    m_layout.zoom = zoom;
    m_layout.fit = fit;
    (void)Update();
    return isNew;
}

bool BcLbViewport::Scroll(int dx, int dy)
{
    if (m_layout.fit)
        return false;
    m_center.x += dx * 100.0 / m_layout.zoom;
    m_center.y += dy * 100.0 / m_layout.zoom;
    return Update();
}

bool BcLbViewport::Update()
{
    const BcLbLayout old = m_layout;
    const XpSize image = m_layout.imageSize;
    if (m_paneSize.w <= 0 || m_paneSize.h <= 0 || image.w <= 0 || image.h <= 0)
        return false;

    XpSize drawn;
    XpSize shown = image;
    if (m_layout.fit) {
        XpFitSize(image.w, image.h, std::min(m_paneSize.w, image.w), std::min(m_paneSize.h, image.h), drawn.w,
                  drawn.h);
        m_layout.zoom = std::max(int(int64_t{100} * drawn.w / image.w), 1);
    } else {
        const auto scale = [](xpint32 length, int by, int over) {
            return xpint32(std::max(int64_t{length} * by / over, int64_t{1}));
        };
        const int zoom = m_layout.zoom;
        drawn = {std::min(m_paneSize.w, scale(image.w, zoom, 100)),
                 std::min(m_paneSize.h, scale(image.h, zoom, 100))};
        shown = {std::min(image.w, scale(m_paneSize.w, 100, zoom)),
                 std::min(image.h, scale(m_paneSize.h, 100, zoom))};
    }
    drawn = {std::max(drawn.w, 1), std::max(drawn.h, 1)};
    m_layout.draw = {{(m_paneSize.w - drawn.w) / 2, (m_paneSize.h - drawn.h) / 2}, drawn};

    m_center.x = std::clamp(m_center.x, shown.w / 2.0, image.w - shown.w / 2.0);
    m_center.y = std::clamp(m_center.y, shown.h / 2.0, image.h - shown.h / 2.0);
    m_layout.area = {{xpint32(m_center.x - shown.w / 2.0), xpint32(m_center.y - shown.h / 2.0)}, shown};
    return m_layout != old;
}
