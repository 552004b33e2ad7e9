#include "CBcThumbnailBrowserInfo.h"

#include "BfThumbnailLayout.h"

#include <algorithm>

namespace {

// The distance from one picture to the next.
XpSize GetPitch(const BfThumbnailLayout& layout)
{
    return {layout.imageWidth + layout.columnGap, layout.imageHeight + layout.rowGap};
}

// How far a cell reaches beyond the thumbnail to the left and above. The frames need less.
XpPoint GetCellMargin(const BfThumbnailLayout& layout)
{
    return {layout.columnGap / 2, layout.top / 2};
}

} // namespace

void CBcThumbnailBrowserInfo::Update(const XpSize& viewSize, xpint32 itemCount)
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpSize pitch = GetPitch(layout);
    m_itemCount = itemCount;
    m_columnCount = std::max(1, layout.isStrip ? itemCount : (viewSize.w - layout.left) / pitch.w);
    if (layout.isStrip) {
        m_size = {itemCount * pitch.w + layout.left, layout.imageHeight + 2 * layout.top};
        return;
    }
    const xpint32 rowCount = (itemCount + m_columnCount - 1) / m_columnCount;
    m_size = {m_columnCount * pitch.w + layout.left, rowCount * pitch.h + layout.top};
}

XpPoint CBcThumbnailBrowserInfo::GetOrigin(xpint32 index) const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpSize pitch = GetPitch(layout);
    return {layout.left + index % m_columnCount * pitch.w, layout.top + index / m_columnCount * pitch.h};
}

XpRect CBcThumbnailBrowserInfo::GetCell(xpint32 index) const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpPoint origin = GetOrigin(index);
    const XpPoint margin = GetCellMargin(layout);
    return {XpPoint{origin.x - margin.x, origin.y - margin.y}, GetPitch(layout)};
}

CBcThumbnailBrowserInfo::Range CBcThumbnailBrowserInfo::GetRange(const XpRect& area) const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpSize pitch = GetPitch(layout);
    const XpPoint margin = GetCellMargin(layout);
    const auto getRange = [this](xpint32 from, xpint32 to, xpint32 start, xpint32 step, xpint32 count) {
        return Range{std::min(m_itemCount, std::max(0, from - start) / step * count),
                     std::min(m_itemCount, (std::max(0, to - 1 - start) / step + 1) * count) - 1};
    };
    if (layout.isStrip)
        return getRange(area.left, area.right, layout.left - margin.x, pitch.w, 1);
    return getRange(area.top, area.bottom, layout.top - margin.y, pitch.h, m_columnCount);
}

xpint32 CBcThumbnailBrowserInfo::FindIndex(const XpPoint& point) const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpSize pitch = GetPitch(layout);
    const xpint32 x = point.x - layout.left;
    const xpint32 y = point.y - layout.top;
    if (x < 0 || y < 0 || x % pitch.w > layout.imageWidth || x / pitch.w >= m_columnCount)
        return -1;
    const xpint32 index = y / pitch.h * m_columnCount + x / pitch.w;
    return index < m_itemCount ? index : -1;
}
