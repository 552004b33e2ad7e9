#pragma once

#include "XpPixmap.h"

class XpColorProfile;

// These bring decoded pictures to sRGB, in place and without touching alpha. Whoever shows the pixmap
// notifies it.
void ConvertAdobeRGBToSrgb(XpPixmapNSImageRGBA8* pixmap);
void ConvertWideGamutToSrgb(XpPixmapNSImageRGBA8* pixmap);
// Developed pictures: their wide gamut has another white.
void ConvertWorkingSpaceToSrgb(XpPixmapNSImageRGBA8* pixmap);
void ConvertProfileToSrgb(XpPixmapNSImageRGBA8* pixmap, const XpColorProfile& profile);
