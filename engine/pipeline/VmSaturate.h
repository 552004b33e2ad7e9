#pragma once

#include <cstdint>

namespace quor_velmic {

// The value as a sample, limited to what 16 bits hold. Fractions are cut off.
inline int16_t Saturate16(int32_t value)
{
    return value < -32768 ? -32768 : value > 32767 ? 32767 : int16_t(value);
}

inline int16_t Saturate16(double value)
{
    return value > -32768 ? value < 32767 ? int16_t(value) : 32767 : -32768;
}

} // namespace quor_velmic
