#include "VmToneLutMaker.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

using namespace quor_velmic;

namespace {

template <class Shape>
VmToneLutMaker::Curve MakeCurve(Shape shape)
{
    VmToneLutMaker::Curve curve;
    for (int i = 0; i < 512; i++)
        curve[i] = int16_t(shape(i));
    return curve;
}

struct Entry
{
    int sample;
    int value;
};

void ExpectEntries(const VmGammaTable& table, std::initializer_list<Entry> entries)
{
    // The maths library may round a point of the curve otherwise, which moves the table by 16.
    for (const Entry& entry : entries)
        EXPECT_NEAR(table[entry.sample], entry.value, 16) << entry.sample;
}

} // namespace

TEST(VmToneLutMaker, DrawsTheStandardMainCurveStraightBetweenPoints)
{
    const VmGammaTable table = VmToneLutMaker::MakeMainStandard(MakeCurve([](int i) { return 4 * i; }));
    for (int i = 0; i < 32768; i++) {
        ASSERT_EQ(table[i], std::min(4 * i, 32704)) << i;
        ASSERT_EQ(table[-i], -table[i]) << i;
    }
    EXPECT_EQ(table[-32768], -32704);
}

TEST(VmToneLutMaker, KeepsWhiteWhereACurveLeavesTheTable)
{
    const auto curve = MakeCurve([](int i) { return 8 * i; });
    EXPECT_EQ(VmToneLutMaker::MakeMainStandard(curve)[32767], 32767);
    EXPECT_EQ(VmToneLutMaker::MakeMainStandard(curve)[-32768], -32768);
    EXPECT_EQ(VmToneLutMaker::MakeYStandard(curve, 0)[32767], 16 * 8 * 319 > 32767 ? 32767 : 16 * 8 * 319);
}

TEST(VmToneLutMaker, ContinuesTheAdvancedMainCurveBeyondItsEnd)
{
    ExpectEntries(
        VmToneLutMaker::MakeMainAdvanced(MakeCurve([](int i) { return 1023 * std::pow(i / 511.0, 0.45); })),
        {{-20000, -23280},
         {-300, -3600},
         {0, 0},
         {100, 2080},
         {1000, 6256},
         {5000, 12816},
         {9000, 16512},
         {16384, 21376},
         {25000, 25616},
         {32767, 27824}});

    // Curves that leave the construction nothing to work with.
    for (const int level : {0, -5, 32767}) {
        const VmGammaTable table =
            VmToneLutMaker::MakeMainAdvanced(MakeCurve([level](int) { return level; }));
        EXPECT_NEAR(table[4000], std::clamp(16 * level, -32768, 32767), 16) << level;
    }
}

TEST(VmToneLutMaker, AddsContrastToTheStandardYCurve)
{
    const auto curve = MakeCurve([](int i) { return std::min(2047.0, 2047 * std::pow(i / 320.0, 0.8)); });
    ExpectEntries(
        VmToneLutMaker::MakeYStandard(curve, 30),
        {{-20000, -32080}, {-300, -776}, {0, 0}, {100, 296}, {1000, 2128}, {9000, 16864}, {25000, 32624}});
    ExpectEntries(
        VmToneLutMaker::MakeYStandard(curve, -70),
        {{-20000, -32048}, {-300, -3832}, {0, 0}, {100, 1308}, {1000, 6680}, {9000, 16944}, {25000, 32592}});

    const VmGammaTable plain = VmToneLutMaker::MakeYStandard(curve, 0);
    for (int i = 0; i < 320; i++)
        ASSERT_EQ(plain[64 * i], 16 * curve[i]) << i;
}

TEST(VmToneLutMaker, MovesTheKneesOfTheAdvancedYCurve)
{
    ExpectEntries(
        VmToneLutMaker::MakeYAdvanced(45, 10880, 19200, 20480),
        {{-20000, 0}, {0, 0}, {100, 52}, {1000, 600}, {9000, 8944}, {16384, 15248}, {32767, 16320}});
    ExpectEntries(
        VmToneLutMaker::MakeYAdvanced(-100, 9728, 20480, 21504),
        {{-20000, 0}, {0, 0}, {100, 372}, {1000, 2864}, {9000, 9008}, {16384, 15136}, {32767, 16320}});

    // Knees that don't rise leave the curve as it is.
    const VmGammaTable plain = VmToneLutMaker::MakeYAdvanced(0, 0, 0, 0);
    EXPECT_EQ(plain[16000], 15392);
    const int knees[][3] = {
        {9728, 9728, 21504}, {9728, 20480, 9728}, {9728, 20480, 9800}, {-9728, 20480, 21504}};
    for (const auto& [a, b, c] : knees)
        EXPECT_EQ(VmToneLutMaker::MakeYAdvanced(0, a, b, c), plain) << a << ' ' << b << ' ' << c;
    // The knee may lie at the curve's very end, or at its beginning.
    EXPECT_EQ(VmToneLutMaker::MakeYAdvanced(0, 32000, 32767, 32767)[32767], 16320);
    EXPECT_EQ(VmToneLutMaker::MakeYAdvanced(0, 63, 6400, 163)[64], 64);
}
