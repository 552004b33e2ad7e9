#pragma once

#include "XpGeometry.h"

// The sizes of the grid, and of the strip with all pictures in one row, from the size of the view and the
// number of pictures. A value.
class CBcThumbnailBrowserInfo
{
public:
    void SetViewSize(const XpSize& size) { m_viewSize = size; }
    void SetItemCount(xpint32 count);

    const XpSize& GetViewSize() const { return m_viewSize; }
    xpint32 GetItemCount() const { return m_itemCount; }
    xpint32 GetColumnCount() const { return m_columnCount; } // at least 1
    const XpSize& GetGridSize() const { return m_gridSize; }
    const XpSize& GetRowSize() const { return m_rowSize; }

private:
    XpSize m_viewSize;
    xpint32 m_itemCount = 0;
    xpint32 m_columnCount = 1;
    XpSize m_gridSize;
    XpSize m_rowSize;
};
