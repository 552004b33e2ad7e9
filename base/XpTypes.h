#pragma once

#include <cstdint>

// `long` has 64 bits here and 32 in every file and interface of this system, so it is used nowhere:
// these names and the fixed widths of <cstdint> are.
using xpachar = char; // one byte of UTF-8 text
using xpint32 = int32_t;
using xpint8u = uint8_t;
