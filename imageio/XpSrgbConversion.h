#pragma once

#include "XpPixmap.h"

class icc_profile;

// These bring decoded pictures to sRGB, in place and without touching alpha. Whoever shows the pixmap
// notifies it.
void ConvertAdobeRGBToSrgb(XpPixmapNSImageRGBA8* pixmap);
void ConvertWideGamutToSrgb(XpPixmapNSImageRGBA8* pixmap);
// Developed pictures: their wide gamut has another white.
void ConvertWorkingSpaceToSrgb(XpPixmapNSImageRGBA8* pixmap);
// By the name of the picture's profile: what is neither wide gamut nor sRGB counts as Adobe RGB.
void ConvertProfileToSrgb(XpPixmapNSImageRGBA8* pixmap, const icc_profile& profile);
