#pragma once

#include <cstdint>

// The width of `long` depends on the system, so use these or the fixed widths of <cstdint>.
using xpachar = char; // one byte of UTF-8 text
using xpint32 = int32_t;
using xpint8u = uint8_t;
