#pragma once

#include "XpGeometry.h"

// Where the thumbnails lie in the grid, which has as many columns as fit into its view, or in the strip,
// which has all of them in one row. A value type.
class CBcThumbnailBrowserInfo
{
public:
    // `last` belongs to the range. In an empty range, it is less than `first`.
    struct Range
    {
        xpint32 first;
        xpint32 last;

        bool operator==(const Range&) const = default;
    };

    void Update(const XpSize& viewSize, xpint32 itemCount);

    xpint32 GetItemCount() const { return m_itemCount; }
    xpint32 GetColumnCount() const { return m_columnCount; } // at least 1
    const XpSize& GetSize() const { return m_size; }         // of the whole grid, with its margins

    // The upper left corner of the place for the thumbnail.
    XpPoint GetOrigin(xpint32 index) const;
    // Everything that belongs to a picture. Cells don't overlap.
    XpRect GetCell(xpint32 index) const;
    // The pictures whose cells reach into an area. In the grid these are whole rows.
    Range GetRange(const XpRect& area) const;
    // The picture whose thumbnail, or the space below it, is at a point; -1 for none, as between two columns.
    xpint32 FindIndex(const XpPoint& point) const;

private:
    xpint32 m_itemCount = 0;
    xpint32 m_columnCount = 1;
    XpSize m_size;
};
