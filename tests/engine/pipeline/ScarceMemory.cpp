#include "ScarceMemory.h"

#include <cstdlib>
#include <new>

thread_local int allocationsLeft = -1;

void* operator new(size_t size)
{
    void* memory = allocationsLeft != 0 ? std::malloc(size) : nullptr;
    if (!memory)
        throw std::bad_alloc();
    if (allocationsLeft > 0)
        --allocationsLeft;
    return memory;
}

void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    try {
        return operator new(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void operator delete(void* memory) noexcept
{
    std::free(memory);
}

void operator delete(void* memory, size_t) noexcept
{
    std::free(memory);
}
