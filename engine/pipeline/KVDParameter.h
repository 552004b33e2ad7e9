#pragma once

#include <cstdint>

namespace quor_velmic {

struct Property;
class VmUserParameter;

// How strongly, and with which curve, one development evens out the light.
struct KVDParameter
{
    double strength = 1.0; // how much of the difference between shadows and lights stays
    double detailBoostEv = 0;
    double mix = 0;        // where the middle lies between lights (0) and shadows (1)
    int32_t kneeIn = 2048; // 4095 is the white level
    int32_t kneeOut = 2048;
    int32_t kneeTop = 4096;
    int32_t rampLength = 0; // how many of the darkest table entries are brightened less
    double rampFloor = 1.0;
    int16_t lumaOffset = 0;
    double gainCeiling = 8.0; // 0 for none
    double shoulderSlope = 1.0;
};

// What the user's settings and the camera's data ask for.
KVDParameter FillKVDParameter(const VmUserParameter& settings, const Property& property);

} // namespace quor_velmic
