#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Converts grey to sRGB as the picture's profile says. Without a profile for grey, the levels stay the same.
class XpGreyColors
{
public:
    // `bits`: of the picture's samples, 8 or 16.
    XpGreyColors(std::span<const char> profile, int bits);

    // Returns the level that red, green and blue share. 65535 is white.
    uint16_t Convert(uint16_t grey) const
    {
        return m_levels.empty() ? grey : m_levels[size_t{grey} * m_levels.size() >> 16];
    }

private:
    std::vector<uint16_t> m_levels; // for each sample that the picture can have; empty without a profile
};
