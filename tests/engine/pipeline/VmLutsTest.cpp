#include "VmLut2D.h"
#include "VmLut3D.h"

#include <gtest/gtest.h>
#include <memory>

using namespace quor_velmic;

TEST(VmLut2D, InterpolatesAndRoundsDown)
{
    const auto table = std::make_unique<VmLut2D>();
    table->InitIdentity();
    const struct
    {
        VmChroma chroma;
        VmChroma result;
    } cases[] = {
        {{0, 0}, {0, 0}},
        {{-32768, 32128}, {-32768, 32128}},
        {{12345, -32}, {12345, -32}},
        {{-32731, -31755}, {-32724, -31748}},
        {{32767, 0}, {32766, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(table->Lookup(c.chroma), c.result) << c.chroma.red << ' ' << c.chroma.blue;
}

TEST(VmLut3D, SpacesItsNodesCloserNearGrey)
{
    EXPECT_EQ(VmLut3D::GammaFwd()[16384], 11585);
    EXPECT_EQ(VmLut3D::GammaInv()[16384], 20642);
    EXPECT_EQ(VmLut3D::GammaInv()[0], 0);
    EXPECT_EQ(VmLut3D::GammaInv()[-32768], -32767);
    EXPECT_EQ(VmLut3D::NodeColour(32, 0, 32), (VmYcc{16383, {-32767, 32766}}));
    EXPECT_EQ(VmLut3D::NodeColour(1, 16, 17), (VmYcc{512, {0, 512}}));
}

TEST(VmLut3D, GivesNodesExactlyAndMixesBetweenThem)
{
    // Each component from another input, so that a swapped axis shows.
    const auto table = std::make_unique<VmLut3D>();
    for (int luminance = 0; luminance < VmLut3D::size; luminance++)
        for (int red = 0; red < VmLut3D::size; red++)
            for (int blue = 0; blue < VmLut3D::size; blue++)
                table->SetNode(luminance, red, blue,
                               {int16_t(500 * blue), {int16_t(500 * luminance), int16_t(-500 * red)}});

    EXPECT_EQ(table->Lookup({512 * 7, {0, 0}}), (VmYcc{8000, {3500, -8000}}));

    // Between nodes the weights, rounded down, miss up to 7 of 512.
    const auto between = [](int node) { return VmLut3D::GammaFwd()[2048 * node + 1024 - 32768]; };
    const VmYcc mixed = table->Lookup({512 * 20 + 256, {between(20), between(9)}});
    EXPECT_NEAR(mixed.luminance, 4750, 4750 * 7.0 / 512);
    EXPECT_NEAR(mixed.chroma.red, 10250, 10250 * 7.0 / 512);
    EXPECT_NEAR(mixed.chroma.blue, -10250, 10250 * 7.0 / 512);
}
