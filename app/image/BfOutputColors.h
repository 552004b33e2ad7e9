#pragma once

#include "XpColorWay.h"
#include "XpPixmap.h"

#include <array>

// Converts developed samples (14 bits in the engine's working space) to the colours of files and printers: 1
// sRGB, 2 Adobe RGB, 3 wide gamut; any other number counts as 1. Any thread may call the methods.
class BfOutputColors
{
public:
    // `pixmapType` says which pixels are made: those of BF_PIXMAP_RGB8, RGB16, YCBCR8 or DISPLAY.
    BfOutputColors(int pixmapType, XpColorSpace colorSpace);

    // Makes a pixmap that ConvertPixels can fill; empty for other types, and when there is no memory.
    XpSharedPtr<XpPixmapBase> MakePixmap(xpint32 width, xpint32 height) const;
    int GetPixelBytes() const;
    // Converts neighbouring pixels from their red, green and blue samples.
    using Planes = std::array<const uint16_t*, 3>;
    void ConvertPixels(const Planes& developed, int count, unsigned char* pixels) const;
    // Converts a whole picture; empty when MakePixmap has made no pixmap.
    XpSharedPtr<XpPixmapBase> Convert(const XpPixmapRGB16& developed) const;

private:
    const int m_pixmapType;
    const XpColorWay& m_way;
};
