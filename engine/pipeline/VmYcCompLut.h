#pragma once

#include "VmLut3D.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

struct Property;

// Makes the table that pulls colours back into the gamut. The gamut is a triangle between black, white and
// a knee of its own for each hue; what lies outside loses colour and moves towards the knee's luminance.
class VmYcCompLut
{
public:
    // Everything that the table depends on.
    struct Input
    {
        int variant = 0;  // 0 sRGB, 1 any other colour space
        int strength = 0; // 128 = 1.0
        std::array<uint16_t, 8> limitCurve{};
        std::array<uint16_t, 29> upperBlendCurve{};
        std::array<uint16_t, 29> lowerBlendCurve{};

        bool operator==(const Input&) const = default;
    };

    static Input Select(const Property& property);

    static void Make(const Input& input, VmLut3D& table);
};

} // namespace quor_velmic
