#pragma once

#include <cstddef>

// Zeroed memory straight from the system, in whole pages, for those who keep their own pool: what is given
// back is free for other programs at once. From 2 MB on it begins on a huge page and asks for such pages,
// because the system's work on every small page costs more than filling it. Null when there is none.
void* XpMapMemory(size_t bytes);
void XpUnmapMemory(void* memory, size_t bytes);
