#include "VmPrivateColorGamma.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

TEST(VmPrivateColorGamma, KeepsBlackAndWhiteAndLimitsTheRest)
{
    struct Case
    {
        const char* name;
        const VmGammaTable& table;
        int sample;
        int result;
    };
    const VmGammaTable& decode = VmPrivateColorGamma::AdobeToLinear();
    const VmGammaTable& encode = VmPrivateColorGamma::LinearToAdobe();
    const VmGammaTable& srgb = VmPrivateColorGamma::SrgbToLinear();
    const Case cases[] = {
        {"Adobe white", decode, 16384, 16384},      {"Adobe negative", decode, -9000, 0},
        {"Adobe end", decode, 32767, 32767},        {"encoded white", encode, 16384, 16384},
        {"encoded negative", encode, -1, 0},        {"sRGB white", srgb, 16384, 16384},
        {"sRGB below black", srgb, -16384, -16384}, {"sRGB start", srgb, 600, 46},
        {"sRGB end", srgb, 32767, 32767},           {"sRGB lower end", srgb, -22173, -32768},
    };
    for (const Case& c : cases)
        EXPECT_NEAR(c.table[c.sample], c.result, 1) << c.name;
    for (int i = -32767; i <= 32767; i++)
        ASSERT_GE(srgb[i], srgb[i - 1]) << i;
}

TEST(VmPrivateColorGamma, ConvertsColoursOfBothSpaces)
{
    struct Case
    {
        const char* name;
        XpColorSpace colorSpace;
        VmYcc colour;
        VmYcc result;
    };
    const Case cases[] = {
        {"black", XpColorSpaceSrgb, {0, {0, 0}}, {0, {0, 0}}},
        {"Adobe white", XpColorSpaceAdobeRgb, {16384, {0, 0}}, {16384, {0, 0}}},
        {"sRGB white", XpColorSpaceSrgb, {16384, {0, 0}}, {16384, {0, 0}}},
        {"sRGB red", XpColorSpaceSrgb, {4898, {11486, -4898}}, {7434, {5705, -5080}}},
        {"beyond the range", XpColorSpaceAdobeRgb, {16383, {32767, 32767}}, {15156, {5696, 7011}}},
    };
    for (const Case& c : cases) {
        VmYcc result = c.colour;
        VmPrivateColorGamma::ConvertYcc(c.colorSpace, &result, 1);
        EXPECT_NEAR(result.luminance, c.result.luminance, 1) << c.name;
        EXPECT_NEAR(result.chroma.red, c.result.chroma.red, 2) << c.name;
        EXPECT_NEAR(result.chroma.blue, c.result.chroma.blue, 2) << c.name;
    }
}

TEST(VmPrivateColorGamma, TurnsPicturesIntoPlanes)
{
    const uint16_t pixels[] = {0, 0, 0, 65535, 65535, 65535, 32768, 32768, 32768, 65535, 0, 0, 0, 0, 65535};
    struct Case
    {
        XpColorSpace colorSpace;
        int red[5];
        int green[5];
        int blue[5];
    };
    const Case cases[] = {
        {XpColorSpaceSrgb,
         {0, 16383, 8128, 13138, 0},
         {0, 16383, 8128, 5517, 4986},
         {0, 16383, 8128, 2354, 15722}},
        {XpColorSpaceAdobeRgb,
         {0, 16383, 8192, 15302, 0},
         {0, 16383, 8192, 6426, 5082},
         {0, 16383, 8192, 2742, 16025}},
        {XpColorSpaceWideGamut,
         {0, 16383, 8192, 16383, 0},
         {0, 16383, 8192, 0, 2274},
         {0, 16383, 8192, 1280, 16339}},
    };
    for (const Case& c : cases) {
        uint16_t red[5];
        uint16_t green[5];
        uint16_t blue[5];
        VmPrivateColorGamma::ConvertRgb16ToPlanes(c.colorSpace, pixels, red, green, blue, 5);
        for (int i = 0; i < 5; i++) {
            EXPECT_NEAR(red[i], c.red[i], 1) << c.colorSpace << ' ' << i;
            EXPECT_NEAR(green[i], c.green[i], 1) << c.colorSpace << ' ' << i;
            EXPECT_NEAR(blue[i], c.blue[i], 1) << c.colorSpace << ' ' << i;
        }
    }
}
