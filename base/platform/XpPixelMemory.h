#pragma once

#include <cstddef>

// Zeroed memory for a picture, to be released with std::free; null when there is none. Large blocks take huge
// pages, because the system's work on every small page costs more than decoding the picture into it.
void* XpAllocatePixels(size_t bytes);

// Gives the system back what was freed. Without it, memory of which many threads have taken and freed large
// parts stays with the program. It takes some milliseconds: for quiet moments.
void XpReturnFreeMemory();
