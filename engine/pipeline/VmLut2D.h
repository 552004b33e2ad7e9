#pragma once

#include <array>
#include <cstdint>

namespace quor_velmic {

// A pair of colour differences: red minus luminance, blue minus luminance.
struct VmChroma
{
    int16_t red;
    int16_t blue;

    bool operator==(const VmChroma&) const = default;
};

// Maps a pair of colour differences to a new pair, by bilinear interpolation between 129 x 129
// entries in steps of 512.
class VmLut2D
{
public:
    static constexpr int size = 129;

    // Every pair maps to itself. The last row and column stand for 32768, which no sample holds.
    void InitIdentity();

    VmChroma Get(int row, int column) const { return m_entries[row * size + column]; }
    void Set(int row, int column, VmChroma chroma) { m_entries[row * size + column] = chroma; }

    VmChroma Lookup(VmChroma chroma) const;

private:
    std::array<VmChroma, size * size> m_entries{};
};

} // namespace quor_velmic
