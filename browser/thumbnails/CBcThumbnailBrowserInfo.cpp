#include "CBcThumbnailBrowserInfo.h"

#include "BfThumbnailLayout.h"

#include <algorithm>

void CBcThumbnailBrowserInfo::SetItemCount(xpint32 count)
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const xpint32 columnWidth = layout.imageWidth + layout.columnGap;
    m_itemCount = count;
    m_columnCount = std::max(1, (m_viewSize.w - layout.left) / columnWidth);
    const xpint32 rowCount = (count + m_columnCount - 1) / m_columnCount;
    m_gridSize = {m_columnCount * columnWidth + layout.left,
                  rowCount * (layout.imageHeight + layout.rowGap) + layout.top};
    m_rowSize = {count * columnWidth + layout.left, layout.imageHeight + 2 * layout.top};
}
