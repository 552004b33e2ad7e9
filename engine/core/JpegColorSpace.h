#pragma once

#include "XpColorSpace.h"

#include <cstdint>
#include <cstdio>
#include <span>

namespace quor_velmic {

// Of a JPEG file: wide gamut when it holds that profile, Adobe RGB when it says that it is in no standard
// space, else sRGB.
XpColorSpace ReadJpegColorSpace(FILE* file);

// By the profile's first 48 bytes.
bool IsWideGamutProfile(std::span<const uint8_t> profile);

} // namespace quor_velmic
