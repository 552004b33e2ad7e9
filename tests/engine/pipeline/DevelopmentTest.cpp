#include "Camera.h"
#include "DevelopedPicture.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "VmEngine.h"
#include "VmUserParameter.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>

using namespace quor_velmic;

namespace {

// Greys, skin, and colours on all sides.
constexpr LinearRgb patches[12] = {
    {0.02F, 0.02F, 0.02F}, {0.09F, 0.09F, 0.09F}, {0.2F, 0.2F, 0.2F},   {0.6F, 0.6F, 0.6F},
    {0.5F, 0.3F, 0.22F},   {0.17F, 0.08F, 0.06F}, {0.3F, 0.05F, 0.04F}, {0.06F, 0.25F, 0.07F},
    {0.05F, 0.08F, 0.3F},  {0.6F, 0.45F, 0.05F},  {0.08F, 0.3F, 0.35F}, {0.35F, 0.1F, 0.25F},
};

LinearRgb Chart(float x, float y)
{
    const int column = x < -0.75F ? 0 : x < 0 ? 1 : x < 0.75F ? 2 : 3;
    const int row = y < -0.33F ? 0 : y < 0.33F ? 1 : 2;
    return patches[row * 4 + column];
}

// The mean colour in the middle of a patch.
std::array<double, 3> ColourOf(const std::vector<uint8_t>& rgb, int width, int height, int patch)
{
    const int x = width * (2 * (patch % 4) + 1) / 8;
    const int y = height * (2 * (patch / 4) + 1) / 6;
    const int reach = width / 24;
    std::array<double, 3> sum{};
    for (int row = y - reach; row <= y + reach; ++row)
        for (int column = x - reach; column <= x + reach; ++column)
            for (int i = 0; i < 3; ++i)
                sum[i] += rgb[(static_cast<size_t>(row) * width + column) * 3 + i];
    for (double& value : sum)
        value /= (2 * reach + 1) * (2 * reach + 1);
    return sum;
}

// A small picture of nothing but this light.
std::unique_ptr<IVmImage> TakePictureOf(const LinearRgb& light)
{
    Shot shot;
    shot.width = 256;
    shot.height = 256;
    const MemoryFile file(Photograph([&](float, float) { return light; }, shot).Bytes());
    std::unique_ptr<IVmImage> image;
    EXPECT_EQ(OpenImage(image, file.Get(), VmImageTypePNX), VmErrorNone);
    EXPECT_EQ(image->Load(file.Get()), VmErrorNone);
    return image;
}

std::array<double, 3> Develop(IVmImage& image, VmUserParameter settings, VmRenderMode mode)
{
    DevelopedPicture picture;
    EXPECT_EQ(picture.Develop(image, settings, VmImageTypePNX, mode), VmErrorNone);
    return ColourOf(picture.GetRgb(), picture.GetWidth(), picture.GetHeight(), 5);
}

} // namespace

// The engine's work with several threads has tests of its own, so these colours do without the thread
// sanitizer.

// What a photographer sees must be what the camera saw, whatever wrote the file and however large it is
// shown.
TEST(Development, ShowsTheColoursOfTheScene)
{
    struct Case
    {
        const char* name;
        int formatVersion;
        int packing;
        std::array<uint8_t, 4> pattern;
        int iso;
        VmRenderMode mode;
    };
    constexpr std::array<uint8_t, 4> greenFirst{1, 0, 2, 1};
    constexpr std::array<uint8_t, 4> redFirst{0, 1, 1, 2};
    const Case cases[] = {
        {"packed in blocks", 0x3230, 2, greenFirst, 100, VmRenderModeFull},
        {"packed in pairs", 0x3220, 1, greenFirst, 100, VmRenderModeFull},
        {"plain, red first", 0x3210, 0, redFirst, 100, VmRenderModeFull},
        {"with noise", 0x3230, 0, greenFirst, 3200, VmRenderModeFull},
        {"half size", 0x3230, 2, greenFirst, 100, VmRenderModeHalf},
        {"half size, red first", 0x3230, 2, redFirst, 1600, VmRenderModeHalf},
        {"rough size", 0x3230, 2, greenFirst, 100, VmRenderModeRough},
    };
    const std::vector<uint8_t> seen = AsRgb8(Chart, 384, 256);
    ASSERT_EQ(InitializeEngine(), 0);
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        Shot shot;
        shot.width = 768;
        shot.height = 512;
        shot.formatVersion = test.formatVersion;
        shot.packing = test.packing;
        shot.pattern = test.pattern;
        shot.iso = test.iso;
        const MemoryFile file(Photograph(Chart, shot).Bytes());
        std::unique_ptr<IVmImage> image;
        ASSERT_EQ(OpenImage(image, file.Get(), VmImageTypePNX), VmErrorNone);
        ASSERT_EQ(image->Load(file.Get()), VmErrorNone);
        DevelopedPicture picture;
        ASSERT_EQ(picture.Develop(*image, *image->GetVersion(0), VmImageTypePNX, test.mode), VmErrorNone);
        for (int patch = 0; patch < 12; ++patch) {
            const auto expected = ColourOf(seen, 384, 256, patch);
            const auto colour = ColourOf(picture.GetRgb(), picture.GetWidth(), picture.GetHeight(), patch);
            // The camera's own pictures lack the engine's care for strong colours.
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(colour[i], expected[i], 9) << "patch " << patch << ", colour " << i;
        }
    }
    TerminateEngine();
}

// Such light lies outside the colours of every screen: two colours are below 0.
TEST(Development, KeepsTheColourOfStageLights)
{
    ASSERT_EQ(InitializeEngine(), 0);
    for (const int strong : {0, 1, 2}) {
        for (const float others : {0.0F, -0.02F, -0.04F, -0.06F}) {
            const auto get = [&](int colour) { return colour == strong ? 0.5F : others; };
            const auto image = TakePictureOf({get(0), get(1), get(2)});
            for (const int isAdvanced : {0, 1}) {
                VmUserParameter settings = *image->GetVersion(0);
                settings.FlagHueTurnBlock = isAdvanced;
                const auto colour = Develop(*image, settings, VmRenderModeFull);
                for (int i = 0; i < 3; ++i)
                    EXPECT_NEAR(colour[i], i == strong ? 188 : 0, 35) << strong << " " << others;
            }
        }
    }
    TerminateEngine();
}

// Green reaches its limit first: what is left of red and blue must not colour a bright sky.
TEST(Development, KeepsBlownLightsGreyWhenTheyAreDarkened)
{
    struct Case
    {
        int exposure;
        int adjustment; // 2: by hand, with the lights as dark as they can be
    };
    constexpr Case cases[] = {{-3, 0}, {-150, 0}, {-300, 0}, {-600, 0}, {0, 2}, {-150, 2}, {150, 2}};
    ASSERT_EQ(InitializeEngine(), 0);
    const auto image = TakePictureOf({1.25F, 1.4F, 1.55F});
    for (const VmRenderMode mode : {VmRenderModeFull, VmRenderModeHalf, VmRenderModeRough}) {
        for (const Case& test : cases) {
            VmUserParameter settings = *image->GetVersion(0);
            settings.Exposure = test.exposure;
            settings.enableKVD = test.adjustment;
            settings.KVDShoulder = 0;
            const auto colour = Develop(*image, settings, mode);
            EXPECT_NEAR(colour[0], colour[1], 4) << mode << " " << test.exposure << " " << test.adjustment;
            EXPECT_NEAR(colour[2], colour[1], 4) << mode << " " << test.exposure << " " << test.adjustment;
        }
    }
    TerminateEngine();
}

TEST(Development, KeepsBrightColoursWhenContrastIsRaised)
{
    ASSERT_EQ(InitializeEngine(), 0);
    const auto image = TakePictureOf({1.3F, 0.8F, 0.5F});
    for (const int isAdvanced : {0, 1}) {
        VmUserParameter settings = *image->GetVersion(0);
        settings.FlagHueTurnBlock = isAdvanced;
        settings.Exposure = -450;
        const auto plain = Develop(*image, settings, VmRenderModeFull);
        settings.Contrast = 60;
        const auto contrasted = Develop(*image, settings, VmRenderModeFull);
        EXPECT_GT(contrasted[0] - contrasted[2], plain[0] - plain[2] - 5);
    }
    TerminateEngine();
}
