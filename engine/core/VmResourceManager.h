#pragma once

#include <cstddef>
#include <cstdint>

namespace quor_velmic {

enum class VmContent
{
    Zeros,
    Undefined, // for callers that write every byte which is read later
};

// The memory of all planes. Blocks start on 64 bytes and have 64 bytes to spare at their end, so that
// vector code may read past a row. Freed blocks are kept by size and handed out again: fresh pages would
// cost more than the stages that fill them. Any thread may call it at any time, also before the engine starts
// and after it ends.
class VmResourceManager
{
public:
    // Null when memory is exhausted, and for more than 2^31 - 1 bytes.
    [[nodiscard]] static void* Allocate(int64_t byteCount, VmContent content = VmContent::Zeros);
    static void Free(void* block);

    // Gives the kept blocks back to the system.
    static void Trim();
    // Whether blocks that are freed from now on are kept. The engine turns it off while it is idle.
    static void SetKeeping(bool keep);
    static int64_t GetKeptBytes();
};

} // namespace quor_velmic
