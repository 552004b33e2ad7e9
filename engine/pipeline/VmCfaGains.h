#pragma once

#include "VmGainKernel.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

struct Property;
class VmParameter;
class VmUserParameter;

// White balance and exposure as gains for the four samples of a colour-filter cell.
class VmCfaGains
{
public:
    VmCfaGains() = default;
    VmCfaGains(const VmParameter& parameter, const VmUserParameter& settings, const Property& property);

    // What the gains do to a row of the mosaic that begins at (x, y).
    VmRowGain GetMosaicRow(int x, int y) const;
    // The same for a row that holds one colour alone: 0 red, 1 green, 2 blue.
    VmRowGain GetColourRow(int colour) const;

    std::array<int16_t, 4> gains{}; // 1024 = 1.0

private:
    std::array<uint16_t, 4> m_black{};
    uint16_t m_scale = 0;
    std::array<int, 3> m_positions{}; // of red, green and blue in the cell
};

// The positions of red, green and blue in a cell, counted row by row from 0. Cells are red-green over
// green-blue; every other pattern is taken as green-red over blue-green.
std::array<int, 3> VmGetColourPositions(const Property& property);

} // namespace quor_velmic
