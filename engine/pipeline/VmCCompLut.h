#pragma once

#include "VmLut3D.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

struct Property;

// What a raw development works out from its finished gamma tables: their inverses, and how much of a
// colour remains at each luminance.
class VmCCompLut
{
public:
    using InverseYGamma = std::array<int16_t, 16384>;
    using Weights = std::array<int16_t, VmLut3D::size>; // at the luminance of each node, 1024 = 1.0

    static void InvertMainGamma(const VmGammaTable& forward, VmGammaTable& inverse);
    static void InvertYGamma(const VmGammaTable& forward, InverseYGamma& inverse);

    // A colour keeps its full weight up to `low` and none from `high` on, in luminance before the gamma.
    struct Limits
    {
        uint16_t low;
        uint16_t high;

        bool operator==(const Limits&) const = default;
    };
    static Limits ChromaWeightLimits(int exposure, const Property& property);
    static Weights ChromaWeights(const Limits& limits, const InverseYGamma& inverse);
};

} // namespace quor_velmic
