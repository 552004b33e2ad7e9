#pragma once

#include <array>
#include <cstdint>

namespace quor_velmic {

struct KVDParameter;
class VmDeXState;

// What becomes of a pixel: of the light that falls on it, and of its difference from that light.
class VmDeXCurves
{
public:
    VmDeXCurves(const KVDParameter& kvd, const VmDeXState& state);

    // For every 64th level of the light: 4 times the level that it gets, and the gain of differences, 512
    // = 1.0.
    std::array<uint16_t, 256> baseGainTable{};
    std::array<uint16_t, 256> detailGainTable{};
    // Up to which difference a pixel follows the light, 64 for a level: where the map changes by less than 8
    // levels, and where it changes by 8. From there it falls with the changes.
    int32_t flatThreshold = 0;
    int32_t threshold = 0;
    int16_t lumaOffset = 0;
    uint16_t darkGainLimit = 0xFFFF; // linear, 256 = 1.0, for pixels darker than their surroundings
};

// The uniform cubic basis: 2/3 in the middle, 0 from 2 on.
double CubicBSpline(double t);

} // namespace quor_velmic
