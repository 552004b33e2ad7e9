#pragma once

#include <cstdint>

namespace quor_velmic {

// The curve between linear light and the levels in which the dynamic-range adjustment compares pixels:
// there a step looks equally large in shadows and in lights. 2048 is the level of the linear white, 1024
// mid-grey; nothing encodes to more than 7221.
class NonLinearities
{
public:
    static constexpr int unity = 2048;
    static constexpr int highestLevel = 7221;

    // `linearWhite`, at least 1, is the linear value that encodes to unity.
    explicit NonLinearities(int linearWhite);

    int Encode(double linear) const;
    // Like Encode, but with a straight line near black, which gives lower levels there. For the mean levels
    // of lights and shadows: where the background is black, Encode would bring them closer together, and the
    // light would be evened out less.
    int EncodeOverall(int linear) const;
    // Converts a gain of levels (512 = 1.0) to one of linear values (256 = 1.0).
    static uint16_t Linearize(int gain);

private:
    double m_scale;
};

} // namespace quor_velmic
