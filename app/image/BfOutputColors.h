#pragma once

#include "XpColorSpace.h"
#include "XpPixmap.h"

// From developed pictures (14 bits in the engine's working space) to the colours of files and printers: 1
// sRGB, 2 Adobe RGB, 3 wide gamut; any other number counts as 1. All are empty when there is no memory.
XpSharedPtr<XpPixmapRGB8> ConvertToRGB8(const XpPixmapRGB16& developed, XpColorSpace colorSpace);
XpSharedPtr<XpPixmapNSImageRGBA8> ConvertToRGBA8(const XpPixmapRGB16& developed, XpColorSpace colorSpace);
XpSharedPtr<XpPixmapRGB16> ConvertToRGB16(const XpPixmapRGB16& developed, XpColorSpace colorSpace);
XpSharedPtr<XpPixmapYCbCr8> ConvertToYCbCr8(const XpPixmapRGB16& developed, XpColorSpace colorSpace);
