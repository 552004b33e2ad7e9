#include "XpPixelMemory.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include <malloc.h>
#include <sys/mman.h>

void* XpAllocatePixels(size_t bytes)
{
    constexpr uintptr_t hugePage = uintptr_t{2} << 20;
    void* block = std::calloc(std::max<size_t>(bytes, 1), 1);
    if (!block || bytes < 2 * hugePage)
        return block;
    const uintptr_t first = (reinterpret_cast<uintptr_t>(block) + hugePage - 1) & ~(hugePage - 1);
    const uintptr_t last = (reinterpret_cast<uintptr_t>(block) + bytes) & ~(hugePage - 1);
    // A wish: without such pages the memory is as good.
    madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
    return block;
}

void XpReturnFreeMemory()
{
    malloc_trim(0);
}
