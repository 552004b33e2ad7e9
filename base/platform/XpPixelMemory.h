#pragma once

#include <cstddef>

// Zeroed memory for a picture, to be released with std::free; null when there is none. Large blocks ask for
// huge pages, because the system's work on every small page costs more than decoding the picture into it.
void* XpAllocatePixels(size_t bytes);

// Gives the system back what was freed. Without it, much of what many threads have taken and freed stays with
// the program. It takes some milliseconds: for quiet moments.
void XpReturnFreeMemory();
