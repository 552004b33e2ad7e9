#pragma once

#include "XpPixmap.h"

class XpColorProfile;

// These convert decoded pictures to sRGB, in place and without touching alpha. The caller calls NotifyUpdated
// when the pixmap is on the screen.
void ConvertAdobeRGBToSrgb(XpPixmapNSImageRGBA8* pixmap);
void ConvertWideGamutToSrgb(XpPixmapNSImageRGBA8* pixmap);
// Developed pictures: their wide gamut has another white.
void ConvertWorkingSpaceToSrgb(XpPixmapNSImageRGBA8* pixmap);
void ConvertProfileToSrgb(XpPixmapNSImageRGBA8* pixmap, const XpColorProfile& profile);
