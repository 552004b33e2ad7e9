#pragma once

#include "VmCCompLut.h"
#include "VmLut2D.h"
#include "VmLut3D.h"
#include "XpColorSpace.h"

#include <optional>

namespace quor_velmic {

// Makes the table that gives a raw picture its colours: the camera's corrections, the user's hue and
// saturation, the way back into the gamut and the conversion to the engine's own primaries, in this order.
class VmMainLutMaker
{
public:
    struct Settings
    {
        std::optional<VmCCompLut::Weights> weights; // advanced colour only
        int hue = 0;                                // -1024 or 512 = a full turn
        int saturation = 0;                         // -100 to 100
        XpColorSpace colorSpace = XpColorSpaceSrgb; // of the camera's colours

        bool operator==(const Settings&) const = default;
    };

    // Without `ycComp` colours may leave the gamut.
    static void Make(const Settings& settings, const VmLut2D& camera, const VmLut3D* ycComp, VmLut3D& table);

    static VmChroma RotateHue(VmChroma chroma, int hue);
};

} // namespace quor_velmic
