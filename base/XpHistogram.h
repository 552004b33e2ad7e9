#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

// How often each value occurs in one channel of a picture.
class XpHistogram
{
public:
    static constexpr int GetSize() { return 256; }

    void Clear() { m_frequency.fill(0); }

    uint32_t& operator[](int value) { return m_frequency[value]; }
    uint32_t operator[](int value) const { return m_frequency[value]; }

    // The largest count of the values from `first` to `last` - 1; 0 when there are none.
    uint32_t GetMaxFrequency(int first, int last) const
    {
        return first < last ? *std::max_element(m_frequency.begin() + first, m_frequency.begin() + last) : 0;
    }

private:
    std::array<uint32_t, 256> m_frequency{};
};
