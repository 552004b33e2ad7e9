#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Makes sRGB of grey: as the picture's profile says, or the same levels when it has none for grey.
class XpGreyColors
{
public:
    // `bits`: of the picture's samples, 8 or 16.
    XpGreyColors(std::span<const char> profile, int bits);

    // 65535 is white. Answers what red, green and blue have in common.
    uint16_t Convert(uint16_t grey) const
    {
        return m_levels.empty() ? grey : m_levels[size_t{grey} * m_levels.size() >> 16];
    }

private:
    std::vector<uint16_t> m_levels; // of all samples that the picture can have
};
