#include "XpColorSpace.h"

#include <gtest/gtest.h>

#include <array>

TEST(XpGammaTable, HoldsTheFourCurves)
{
    struct Case
    {
        XpGammaCurve curve;
        int index;
        int value;
    };
    const Case cases[] = {
        {XpPowerDecode, 65535, 65535}, {XpPowerEncode, 65535, 65535}, {XpSrgbDecode, 65535, 65535},
        {XpSrgbEncode, 65535, 65534},  {XpPowerDecode, 1, 0},         {XpPowerEncode, 1, 423},
        {XpSrgbDecode, 1, 0},          {XpSrgbEncode, 1, 12},         {XpSrgbEncode, 205, 2648},
        {XpSrgbEncode, 206, 2661},     {XpSrgbDecode, 2650, 205},
    };
    for (const Case& c : cases)
        EXPECT_EQ(XpGetGammaTable(c.curve)[c.index], c.value) << "curve " << c.curve << " at " << c.index;
}

TEST(ConvertRGB8ForColorSpace, GivesTheShownColours)
{
    struct Case
    {
        XpColorSpace colorSpace;
        std::array<unsigned, 3> in;
        std::array<unsigned char, 3> out;
    };
    const Case cases[] = {
        {XpColorSpaceSrgb, {0, 0, 0}, {0, 0, 0}},
        {XpColorSpaceSrgb, {255, 255, 255}, {255, 255, 255}},
        {XpColorSpaceAdobeRgb, {255, 255, 255}, {255, 254, 254}},
        {XpColorSpaceWideGamut, {255, 255, 255}, {254, 254, 254}},
        {XpColorSpaceSrgb, {128, 128, 128}, {129, 129, 129}},
        {XpColorSpaceAdobeRgb, {128, 128, 128}, {127, 127, 127}},
        {XpColorSpaceWideGamut, {128, 128, 128}, {127, 127, 127}},
        {XpColorSpaceSrgb, {255, 0, 0}, {255, 0, 0}},
        {XpColorSpaceAdobeRgb, {255, 0, 0}, {255, 0, 0}},
        {XpColorSpaceWideGamut, {255, 0, 0}, {250, 23, 0}},
    };
    for (const Case& c : cases) {
        std::array<unsigned char, 3> out{};
        ConvertRGB8ForColorSpace(c.colorSpace, c.in[0], c.in[1], c.in[2], &out[0], &out[1], &out[2]);
        EXPECT_EQ(out, c.out) << "space " << c.colorSpace << ", red " << c.in[0];
    }
}
