#pragma once

#include "VmLut2D.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

struct Property;

// Makes a camera's colour corrections into a table over the colour differences: gains that depend on the
// white balance, then a pull towards one centre in each quadrant.
class VmCameraLutMakerVorna
{
public:
    // Everything that the table depends on.
    struct Input
    {
        bool isIdentity = false;        // cameras of a class that has no corrections
        std::array<int16_t, 8> gains{}; // 1024 = 1.0: four of one colour on the other, then four scales
        bool isLimited = false;         // to what a colour difference of 8 bits can be

        bool isPulled = false;
        // In 1/64.
        std::array<int16_t, 2> pullThresholds{};
        std::array<int16_t, 8> pullCentres{};
        // 1024 = 1.0. The pull's strength by distance from the centre: at 0, 16 and 32.
        std::array<int16_t, 3> pullLevels{};
        std::array<int16_t, 4> pullStrength{};
        std::array<int16_t, 4> pullScale{};

        bool operator==(const Input&) const = default;
    };

    static Input Select(const Property& property, int whiteBalanceMode, int flagHueTurnBlock);

    static void Make(const Input& input, VmLut2D& table);
};

} // namespace quor_velmic
