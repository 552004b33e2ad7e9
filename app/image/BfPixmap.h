#pragma once

#include "BfObject.h"
#include "BfTileArray.h"
#include "XpColorSpace.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"

#include <atomic>

enum bfPixmapType : xpint32
{
    BF_PIXMAP_RGB8 = 1,
    BF_PIXMAP_RGB16 = 2,
    BF_PIXMAP_RAW = 4,
    BF_PIXMAP_YCBCR8 = 6,
    BF_PIXMAP_DISPLAY = 7, // red, green, blue and alpha in 8 bits each, as windows paint them
};

enum bfImageResolution : xpint32
{
    BF_RESOLUTION_SMALL = 0,
    BF_RESOLUTION_PREVIEW = 1,
    BF_RESOLUTION_FULL = 2,
};

// What a document knows about one block of pixels: its tiles, where it comes from, how it is turned and what
// its colours mean. It may have no pixels: Resize makes them. Directions are quarter turns counter-clockwise,
// 0 to 3.
//
// It belongs to whoever made it until it is stored in a BfImage. From then on it changes only under the
// document's write lock, except for the tiles, which have a lock of their own, and the pixels, which the
// document's BfDisplayLock guards.
class BfPixmap : public BfObject
{
public:
    virtual bfPixmapType GetPixmapType() const = 0;
    // A copy with pixels of its own, all its tiles invalid; empty when there is no memory.
    virtual XpSharedPtr<BfPixmap> Clone() const = 0;
    // Turns pixels and tiles until they lie in this direction. Without memory everything stays as it was.
    virtual void Rotate(int direction) = 0;

    // Makes new pixels, all white. After a failure there are none.
    XpResult Resize(xpint32 width, xpint32 height);
    // Copies the pixels and all that belongs to them into the target, and returns it; its tiles are invalid
    // then. Empty when there is no memory.
    XpSharedPtr<BfPixmap> CopyTo(const XpSharedPtr<BfPixmap>& target) const;

    // Null while there are no pixels.
    XpPixmapNSImageRGBA8* GetXpPixmap() const { return m_pixmap.get(); }
    xpint32 GetWidth() const { return m_pixmap ? m_pixmap->width : 0; }
    xpint32 GetHeight() const { return m_pixmap ? m_pixmap->height : 0; }

    BfTileArray* GetTileArray() { return &m_tileArray; }
    const BfTileArray* GetTileArray() const { return &m_tileArray; }

    bfImageResolution GetResolution() const { return m_resolution; }
    void SetResolution(bfImageResolution resolution) { m_resolution = resolution; }

    int GetRotateDirection() const { return m_rotateDirection; }
    // Only notes the direction in which the pixels were made; Rotate turns them.
    void SetRotateDirection(int direction) { m_rotateDirection = direction; }

    // 1 sRGB, 2 Adobe RGB, 3 wide gamut.
    XpColorSpace GetColorSpace() const { return m_colorSpace; }
    void SetColorSpace(XpColorSpace colorSpace) { m_colorSpace = colorSpace; }

    // The pixmap that this one was made from. A primary one has none.
    bool IsPrimary() const { return !m_convertSource; }
    XpSharedPtr<BfPixmap> GetConvertSource() const { return m_convertSource; }
    void SetConvertSource(const XpSharedPtr<BfPixmap>& source) { m_convertSource = source; }

    // Copies the colour profile that windows need to paint the pixels.
    static void CopyProfile(const XpPixmapBase& from, const XpPixmapBase& to);

protected:
    XpSharedPtr<XpPixmapNSImageRGBA8> m_pixmap;

private:
    BfTileArray m_tileArray;
    // Atomic, because windows ask for the picture's place while it is turned.
    std::atomic<bfImageResolution> m_resolution = BF_RESOLUTION_FULL;
    std::atomic<int> m_rotateDirection = 0;
    XpSharedPtr<BfPixmap> m_convertSource;
    XpColorSpace m_colorSpace = XpColorSpaceSrgb;
};
