#pragma once

#include <cstdint>

namespace quor_velmic {

// The numbers in the tags of raw files.

inline uint16_t U16(const uint8_t* bytes)
{
    return static_cast<uint16_t>(bytes[0] | bytes[1] << 8);
}

inline uint32_t U32(const uint8_t* bytes)
{
    return U16(bytes) | static_cast<uint32_t>(U16(bytes + 2)) << 16;
}

} // namespace quor_velmic
