#pragma once

#include <array>
#include <cstdint>

namespace quor_velmic {

// A curve with one entry for every signed 16-bit sample.
class VmGammaTable
{
public:
    int16_t operator[](int sample) const { return m_entries[sample + 32768]; }
    int16_t& operator[](int sample) { return m_entries[sample + 32768]; }

    // The entry of sample 0, for loops that take a plain pointer.
    const int16_t* Centre() const { return m_entries.data() + 32768; }

    bool operator==(const VmGammaTable&) const = default;

private:
    std::array<int16_t, 65536> m_entries{};
};

} // namespace quor_velmic
