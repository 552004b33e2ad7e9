#pragma once

#include <cstdint>
#include <cstdio>
#include <span>

namespace quor_velmic {

// The colour-space code of a JPEG file: 3 when it holds the Adobe RGB (1998) profile, 1 when it says that it
// is in no standard space, 0 for sRGB and for files that don't tell.
int ReadJpegColorSpace(FILE* file);

// By the profile's first 48 bytes.
bool IsAdobeRGBProfile(std::span<const uint8_t> profile);

} // namespace quor_velmic
