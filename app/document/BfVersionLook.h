#pragma once

#include "VmRectT.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"

#include <mutex>

namespace quor_velmic {
class VmPlanarSet;
}

// How development settings look, as a thumbnail. The versions with these settings share it. Any thread may
// call it: the engine makes the thumbnail while windows draw it.
class BfVersionLook
{
public:
    BfVersionLook() = default;
    // Shows the thumbnail of the former settings until there is one of the new ones.
    explicit BfVersionLook(const XpSharedPtr<XpPixmapNSImageRGBA8>& former)
        : m_thumbnail(former), m_isOutdated(true)
    {
    }

    // At most 48 x 32 pixels in sRGB; empty until it has been developed. What was handed out never changes.
    XpSharedPtr<XpPixmapNSImageRGBA8> GetThumbnail() const;
    bool IsOutdated() const;
    // Makes the thumbnail from any picture in sRGB; null, and one that is too narrow, changes nothing.
    void MakeThumbnail(const XpPixmapNSImageRGBA8* source);
    // Makes the thumbnail from a result of the engine that shows the whole picture.
    void MakeThumbnail(const quor_velmic::VmPlanarSet* planes, const quor_velmic::VmRectT<int>& planeRect,
                       const quor_velmic::VmRectT<int>& imageRect);

private:
    mutable std::mutex m_lock; // a leaf; guards what follows
    XpSharedPtr<XpPixmapNSImageRGBA8> m_thumbnail;
    bool m_isOutdated = false;
};
