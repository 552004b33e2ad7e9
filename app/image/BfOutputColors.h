#pragma once

#include "XpColorWay.h"
#include "XpPixmap.h"

#include <array>

// From developed samples (14 bits in the engine's working space) to the colours of files and printers: 1
// sRGB, 2 Adobe RGB, 3 wide gamut; any other number counts as 1. Any thread may call the methods.
class BfOutputColors
{
public:
    // The pixels to make are those of BF_PIXMAP_RGB8, RGB16, YCBCR8 or DISPLAY.
    BfOutputColors(int pixmapType, XpColorSpace colorSpace);

    // To be filled by the next one; empty for other types, and when there is no memory.
    XpSharedPtr<XpPixmapBase> MakePixmap(xpint32 width, xpint32 height) const;
    int GetPixelBytes() const;
    // Neighbouring pixels, from their red, green and blue.
    using Planes = std::array<const uint16_t*, 3>;
    void ConvertPixels(const Planes& developed, int count, unsigned char* pixels) const;
    // A whole picture; empty as above.
    XpSharedPtr<XpPixmapBase> Convert(const XpPixmapRGB16& developed) const;

private:
    const int m_pixmapType;
    const XpColorWay& m_way;
};
