#include "VmResourceManager.h"

#include "XpMappedMemory.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstring>
#include <limits>
#include <mutex>
#include <sanitizer/asan_interface.h>

namespace quor_velmic {

namespace {

constexpr int64_t alignment = 64;
constexpr int64_t spareBytes = 64;

// One piece of memory from the system, cut into blocks of one size.
struct Slab
{
    Slab(int64_t size, int count) : bytes(size), blockCount(count) {}

    const int64_t bytes;
    std::atomic<int> blockCount; // not released yet; with the last one, the slab goes back to the system
};

// Two huge pages. Slabs of small blocks are smaller, and a larger block has a slab to itself.
constexpr int64_t slabBytes = 4 << 20;
constexpr int64_t mostBlocks = 16;

// Without this limit, pictures of many sizes, one after the other, would each leave their planes behind.
constexpr int64_t mostKeptBytes = 512 << 20;

// Stands right before the memory that is handed out.
struct alignas(alignment) Block
{
    Slab* slab;
    Block* next;
    int sizeClass;
    bool isFresh = true; // still as the system gave it: zeros

    void* GetMemory() { return this + 1; }
    static Block* Of(void* memory) { return static_cast<Block*>(memory) - 1; }
};

// Eight sizes for each power of two, so at most an eighth of a large block is wasted.
constexpr int smallestPower = 9;
constexpr int sizeClassCount = 8 * (32 - smallestPower);

int64_t GetClassBytes(int sizeClass)
{
    return int64_t{8 + sizeClass % 8} << (sizeClass / 8 + smallestPower - 3);
}

int GetSizeClass(int64_t bytes)
{
    if (bytes <= int64_t{1} << smallestPower)
        return 0;
    const int power = std::bit_width(static_cast<uint64_t>(bytes)) - 1;
    const int sizeClass = 8 * (power - smallestPower) + static_cast<int>(bytes >> (power - 3)) - 8;
    return GetClassBytes(sizeClass) < bytes ? sizeClass + 1 : sizeClass;
}

// Freed blocks, by size. A thread looks on its own shelf first, as its processor may still have in the cache
// what it has freed itself.
struct Shelf
{
    std::mutex mutex;
    std::array<Block*, sizeClassCount> blocks{};
};

std::atomic<int64_t> keptBytes = 0;
std::atomic<bool> isKeeping = true;

// Never destroyed: images may free their planes while the program ends.
std::array<Shelf, 16>& GetShelves()
{
    static auto& shelves = *new std::array<Shelf, 16>;
    return shelves;
}

size_t GetOwnShelf()
{
    static std::atomic<size_t> threadCount = 0;
    static thread_local const size_t shelf = threadCount++ % GetShelves().size();
    return shelf;
}

Block* TakeKept(int sizeClass)
{
    auto& shelves = GetShelves();
    const size_t own = GetOwnShelf();
    for (size_t i = 0; i < shelves.size(); ++i) {
        auto& shelf = shelves[(own + i) % shelves.size()];
        const std::scoped_lock lock(shelf.mutex);
        if (Block* block = shelf.blocks[sizeClass]) {
            shelf.blocks[sizeClass] = block->next;
            keptBytes -= GetClassBytes(sizeClass);
            return block;
        }
    }
    return nullptr;
}

void Keep(Block* block)
{
    ASAN_POISON_MEMORY_REGION(block->GetMemory(), GetClassBytes(block->sizeClass));
    auto& shelf = GetShelves()[GetOwnShelf()];
    const std::scoped_lock lock(shelf.mutex);
    block->next = shelf.blocks[block->sizeClass];
    shelf.blocks[block->sizeClass] = block;
    keptBytes += GetClassBytes(block->sizeClass);
}

void Release(Block* block)
{
    ASAN_UNPOISON_MEMORY_REGION(block->GetMemory(), GetClassBytes(block->sizeClass));
    Slab* slab = block->slab;
    if (--slab->blockCount == 0)
        XpUnmapMemory(slab, slab->bytes);
}

// Returns the first block of a new slab and keeps the others for later.
Block* MakeBlock(int sizeClass)
{
    const int64_t blockBytes = sizeof(Block) + GetClassBytes(sizeClass);
    const int64_t count =
        isKeeping ? std::clamp((slabBytes - alignment) / blockBytes, int64_t{1}, mostBlocks) : 1;
    const int64_t bytes = alignment + count * blockBytes;
    void* memory = XpMapMemory(bytes);
    if (!memory)
        return nullptr;
    auto* slab = new (memory) Slab(bytes, static_cast<int>(count));
    auto* place = static_cast<std::byte*>(memory) + alignment;
    for (int i = 1; i < count; ++i)
        Keep(new (place + i * blockBytes) Block{slab, nullptr, sizeClass});
    return new (place) Block{slab, nullptr, sizeClass};
}

} // namespace

void* VmResourceManager::Allocate(int64_t byteCount, VmContent content)
{
    if (byteCount < 0 || byteCount > std::numeric_limits<int32_t>::max())
        return nullptr;
    const int sizeClass = GetSizeClass(byteCount + spareBytes);
    Block* block = TakeKept(sizeClass);
    if (!block)
        block = MakeBlock(sizeClass);
    if (!block) {
        Trim();
        block = MakeBlock(sizeClass);
    }
    if (!block)
        return nullptr;

    void* memory = block->GetMemory();
    ASAN_POISON_MEMORY_REGION(memory, GetClassBytes(sizeClass));
    ASAN_UNPOISON_MEMORY_REGION(memory, byteCount + spareBytes);
    if (content == VmContent::Zeros && !block->isFresh)
        std::memset(memory, 0, byteCount);
    block->isFresh = false;
    return memory;
}

void VmResourceManager::Free(void* memory)
{
    if (!memory)
        return;
    Block* block = Block::Of(memory);
    if (!isKeeping || GetClassBytes(block->sizeClass) > mostKeptBytes) {
        Release(block);
        return;
    }
    if (keptBytes + GetClassBytes(block->sizeClass) > mostKeptBytes)
        Trim();
    Keep(block);
}

void VmResourceManager::Trim()
{
    for (auto& shelf : GetShelves()) {
        const std::scoped_lock lock(shelf.mutex);
        for (int sizeClass = 0; sizeClass < sizeClassCount; ++sizeClass) {
            while (Block* block = shelf.blocks[sizeClass]) {
                shelf.blocks[sizeClass] = block->next;
                keptBytes -= GetClassBytes(sizeClass);
                Release(block);
            }
        }
    }
}

void VmResourceManager::SetKeeping(bool keep)
{
    isKeeping = keep;
}

int64_t VmResourceManager::GetKeptBytes()
{
    return keptBytes;
}

} // namespace quor_velmic
