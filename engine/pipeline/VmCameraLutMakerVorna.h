#pragma once

#include "VmLut2D.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

struct Property;

// Makes the table of a camera's colour corrections, which maps colour differences to new ones: first by gains
// that depend on the white balance, then by a pull towards one centre in each quadrant.
class VmCameraLutMakerVorna
{
public:
    // Everything that the table depends on.
    struct Input
    {
        bool isIdentity = false; // cameras of a class that has no corrections
        // 1024 = 1.0. The first four say how much the two axes add to each other, the last four scale them.
        std::array<int16_t, 8> gains{};
        bool isLimited = false; // to the range of 8-bit colour differences

        bool isPulled = false;
        // In 1/64.
        std::array<int16_t, 2> pullThresholds{};
        std::array<int16_t, 8> pullCentres{};
        // 1024 = 1.0. The levels are the pull at a distance of 0, 16 and 32 from the centre.
        std::array<int16_t, 3> pullLevels{};
        std::array<int16_t, 4> pullStrength{};
        std::array<int16_t, 4> pullScale{};

        bool operator==(const Input&) const = default;
    };

    static Input Select(const Property& property, int whiteBalanceMode, int flagHueTurnBlock);

    static void Make(const Input& input, VmLut2D& table);
};

} // namespace quor_velmic
