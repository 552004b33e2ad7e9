#include "VmShadingCorrection.h"

#include <cmath>
#include <gtest/gtest.h>

using quor_velmic::VmShadingCorrection;

TEST(VmShadingCorrection, DarkensFromTheCentreToTheCorner)
{
    struct Case
    {
        int radius, central, peripheral;
        double r, factor;
    };
    const double edge = std::pow(std::cos(3.14159265358979 / 400 * 60 * 0.8), 4);
    const Case cases[] = {
        {80, 0, 0, 1.0, 1.0},
        {100, 0, 40, 0.9, 1.0},
        {100, 0, 40, 1.0, 0.6},
        {0, 0, 40, 0.25, 0.9},
        {80, 60, 0, 0.4, std::pow(std::cos(3.14159265358979 / 400 * 60 * 0.4), 4)},
        {80, 60, 0, 1.0, edge},
        {80, 60, 50, 0.9, edge * 0.75},
        {80, 60, 50, 1.5, edge * 0.5},
    };
    for (const Case& c : cases) {
        VmShadingCorrection shading;
        shading.Set(c.radius, c.central, c.peripheral);
        EXPECT_NEAR(shading.GetFactor(c.r), c.factor, 1e-9) << c.radius << " " << c.r;
    }
}

TEST(VmShadingCorrection, MeasuresPixelsFromTheCentreOfThePicture)
{
    VmShadingCorrection shading;
    shading.Set(50, 30, 40);
    EXPECT_EQ(shading.GetFactorAt(600, 400, 300, 200), shading.GetFactor(0));
    EXPECT_EQ(shading.GetFactorAt(600, 400, 0, 0), shading.GetFactor(1));
    EXPECT_NEAR(shading.GetFactorAt(600, 400, 450, 100), shading.GetFactor(0.5), 1e-12);
}
