#include "XpMappedMemory.h"

#include <cstdint>

#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr size_t hugePage = size_t{2} << 20;

void* Map(size_t bytes)
{
    void* memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return memory == MAP_FAILED ? nullptr : memory;
}

} // namespace

void* XpMapMemory(size_t bytes)
{
    if (bytes < hugePage)
        return Map(bytes);
    // What lies before and behind the aligned part goes back at once.
    const size_t page = sysconf(_SC_PAGESIZE); // 4 KB, or more on some arm64 computers
    const size_t size = (bytes + page - 1) / page * page;
    auto* memory = static_cast<std::byte*>(Map(size + hugePage));
    if (!memory)
        return nullptr;
    const size_t before = -reinterpret_cast<uintptr_t>(memory) % hugePage;
    if (before > 0)
        munmap(memory, before);
    if (before < hugePage)
        munmap(memory + before + size, hugePage - before);
    madvise(memory + before, size, MADV_HUGEPAGE);
    return memory + before;
}

void XpUnmapMemory(void* memory, size_t bytes)
{
    munmap(memory, bytes);
}
