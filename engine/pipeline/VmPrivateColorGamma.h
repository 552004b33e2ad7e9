#pragma once

#include "VmLut3D.h"
#include "XpColorSpace.h"

#include <cstdint>

namespace quor_velmic {

// Conversions from the colour spaces of pictures and cameras to the one in which the engine hands over
// its results: the Adobe RGB (1998) curve on the engine's own primaries. 16384 = 1.0. Any thread may
// call them.
class VmPrivateColorGamma
{
public:
    // Decoding curves of Adobe RGB and sRGB, and the Adobe RGB encoding curve, which is also the result's.
    static const VmGammaTable& AdobeToLinear();
    static const VmGammaTable& LinearToAdobe();
    static const VmGammaTable& SrgbToLinear();

    // In place, from Adobe RGB or sRGB.
    static void ConvertYcc(XpColorSpace colorSpace, VmYcc* colours, int count);

    // `count` pixels of R, G, B with 16 bits each become three rows of 0..16383.
    static void ConvertRgb16ToPlanes(XpColorSpace colorSpace, const uint16_t* rgb, uint16_t* red,
                                     uint16_t* green, uint16_t* blue, int count);
};

} // namespace quor_velmic
