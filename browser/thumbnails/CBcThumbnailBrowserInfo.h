#pragma once

#include "XpGeometry.h"

// The sizes of the grid and of the strip, from the number of pictures and the size of the view. Changed and
// read under gBrowserListLock.
class CBcThumbnailBrowserInfo
{
public:
    virtual ~CBcThumbnailBrowserInfo() = default;

    const XpSize& GetViewSize() const { return m_viewSize; }
    xpint32 GetColumnCount() const { return m_columnCount; } // at least 1
    const XpSize& GetGridSize() const { return m_gridSize; }
    const XpSize& GetRowSize() const { return m_rowSize; } // with all pictures in one row

protected:
    void SetItemCount(xpint32 count);

    XpSize m_viewSize;

private:
    xpint32 m_columnCount = 1;
    XpSize m_gridSize;
    XpSize m_rowSize;
};
