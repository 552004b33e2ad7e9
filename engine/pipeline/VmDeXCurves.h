#pragma once

#include <array>
#include <cstdint>

namespace quor_velmic {

struct KVDParameter;
class VmDeXState;

// The curves of the dynamic-range adjustment. They say what becomes of the light that falls on a pixel, and
// of the pixel's difference from that light.
class VmDeXCurves
{
public:
    VmDeXCurves(const KVDParameter& kvd, const VmDeXState& state);

    // Both tables have an entry for every 64th level of the light.
    std::array<uint16_t, 256> baseLevelTable{};  // 4 times the light's new level
    std::array<uint16_t, 256> detailGainTable{}; // gain of a pixel's difference from the light, 512 = 1.0
    // How far a pixel can differ from the light in the map, in 64ths of a level; a larger difference is an
    // edge of the light itself.
    int32_t flatThreshold = 0; // where the map doesn't change
    int32_t threshold = 0;     // where it changes by 8 levels
    int16_t lumaOffset = 0;
    uint16_t darkGainLimit = 0xFFFF; // linear, 256 = 1.0, for pixels darker than the light on them
};

// The uniform cubic basis: 2/3 in the middle, 0 from 2 on.
double CubicBSpline(double t);

} // namespace quor_velmic
