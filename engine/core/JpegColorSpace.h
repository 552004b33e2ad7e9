#pragma once

#include <cstdio>

namespace quor_velmic {

// The colour-space code of a JPEG file: 3 when it holds the Adobe RGB (1998) profile, 1 when it says that it
// is in no standard space, 0 for sRGB and for files that don't tell.
int ReadJpegColorSpace(FILE* file);

} // namespace quor_velmic
