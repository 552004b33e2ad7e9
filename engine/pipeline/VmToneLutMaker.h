#pragma once

#include "VmGammaTable.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

// Turns a camera's tone curves of 512 points into the gamma tables of a raw development, which hold 16
// times the curve's value. Each has a standard and an advanced variant (VmParameter::flagHueTurnBlock).
class VmToneLutMaker
{
public:
    using Curve = std::array<int16_t, 512>;

    static VmGammaTable MakeMainStandard(const Curve& curve);
    // Continues the curve beyond its end with the shape of the sRGB curve.
    static VmGammaTable MakeMainAdvanced(const Curve& curve);

    // Contrast: -100 to 100.
    static VmGammaTable MakeYStandard(const Curve& curve, int contrast);
    // Its curve is built in. The camera only moves the part between the knees a, b and c.
    static VmGammaTable MakeYAdvanced(int contrast, int a, int b, int c);
};

} // namespace quor_velmic
