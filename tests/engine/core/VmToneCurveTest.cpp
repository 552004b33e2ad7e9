#include "VmToneCurve.h"

#include <cmath>
#include <gtest/gtest.h>
#include <thread>

using quor_velmic::VmCurvePoint;
using quor_velmic::VmToneCurve;

TEST(VmToneCurve, LeavesEveryLevelAloneUntilItIsEdited)
{
    VmToneCurve curve;
    EXPECT_EQ(curve.GetLut(0), nullptr);
    EXPECT_EQ(curve.Lookup(5), 0);
    const uint16_t* lut = curve.GetLut(65536);
    for (int i = 0; i < 65536; ++i)
        ASSERT_EQ(lut[i], i);
    EXPECT_EQ(curve.Lookup(-5), 0);
    EXPECT_EQ(curve.Lookup(70000), 65535);
}

TEST(VmToneCurve, KeepsPointsInOrderAndApart)
{
    struct Case
    {
        VmCurvePoint added;
        int index;
        double x;
    };
    const Case cases[] = {
        {{0.25, 0.3}, 1, 0.25}, {{0.75, 0.9}, 2, 0.75},   {{0.5, 0.1}, 1, 0.5 - 0.01 * 0.5},
        {{0, 0.2}, 1, 0.005},   {{1, 0.8}, 2, 1 - 0.005}, {{1.5, 1}, 3, 1.5},
    };
    for (const Case& c : cases) {
        VmToneCurve curve;
        ASSERT_EQ(curve.AddPoint({0.5, 0.7}), 1);
        EXPECT_EQ(curve.AddPoint(c.added), c.index);
        EXPECT_DOUBLE_EQ(curve.GetPoint(c.index)->x, c.x);
        EXPECT_EQ(curve.GetPoint(c.index)->y, c.added.y);
        EXPECT_EQ(curve.GetBezierPoints().size(), 10u);
    }
}

TEST(VmToneCurve, PassesThroughItsPointsAndStaysFlatAfterTheLast)
{
    VmToneCurve curve;
    curve.AddPoint({0.4, 0.6});
    curve.SetPoint(2, {0.8, 0.9});
    const uint16_t* lut = curve.GetLut(65536);
    EXPECT_NEAR(lut[static_cast<int>(0.4 * 65535)], 0.6 * 65535, 2);
    for (int i = static_cast<int>(0.8 * 65535); i < 65536; ++i)
        ASSERT_EQ(lut[i], static_cast<int>(0.9 * 65535));
    for (int i = 1; i < 65536; ++i)
        ASSERT_GE(lut[i], lut[i - 1]);
}

TEST(VmToneCurve, SurvivesPointsOnTopOfEachOtherAndOutsideTheSquare)
{
    VmToneCurve curve;
    curve.AddPoint({0.5, 0.5});
    curve.AddPoint({0.7, 0.5});
    curve.SetPoint(2, {0.5, 0.5});
    for (const VmCurvePoint& point : curve.GetBezierPoints())
        EXPECT_TRUE(std::isfinite(point.x) && std::isfinite(point.y));
    EXPECT_NEAR(curve.GetLut(65536)[32768], 32768, 2);

    curve.SetPoint(0, {-3, -2});
    curve.SetPoint(3, {40, 7});
    EXPECT_EQ(curve.GetLut(256)[255], 65535);
    curve.GetLut(1);

    constexpr double wild[] = {NAN, INFINITY, -INFINITY, 1e300, -1e300, 1 + 1e-9, -1e-9, 0, 1};
    for (const double x : wild) {
        for (const double y : wild) {
            for (const unsigned i : {0, 1, 3}) {
                VmToneCurve damaged = curve;
                damaged.SetPoint(i, {x, y});
                EXPECT_NE(damaged.GetLut(300), nullptr);
            }
        }
    }
}

TEST(VmToneCurve, SharesItsTableWithCopiesUntilOneIsEdited)
{
    VmToneCurve curve;
    curve.AddPoint({0.5, 0.7});
    const uint16_t* lut = curve.GetLut(65536);
    VmToneCurve copy = curve;
    EXPECT_EQ(copy.GetLut(65536), lut);

    copy.SetPoint(1, {0.5, 0.2});
    EXPECT_LT(copy.GetLut(65536)[32768], 20000);
    EXPECT_EQ(curve.GetLut(65536), lut);
    EXPECT_GT(lut[32768], 40000);
}

TEST(VmToneCurveThreads, MayBeCopiedWhileItsTableIsBuilt)
{
    VmToneCurve curve;
    curve.AddPoint({0.5, 0.7});
    std::thread builder([&] {
        for (const int n : {1000, 2000, 65536})
            curve.GetLut(n);
    });
    for (int i = 0; i < 100; ++i) {
        VmToneCurve copy = curve;
        EXPECT_NEAR(copy.GetLut(101)[50], 0.7 * 65535, 2);
    }
    builder.join();
}

TEST(VmToneCurve, FindsWhatTheMousePointsAt)
{
    VmToneCurve curve;
    curve.AddPoint({0.5, 0.5});
    EXPECT_EQ(curve.HitTestPoint({0.55, 0.52}), 1);
    EXPECT_EQ(curve.HitTestPoint({0.5, 0.61}), -1);
    curve.AddPoint({0.75, 0.5});
    curve.SetPoint(2, {0.625, 0.5});
    EXPECT_EQ(curve.HitTestPoint({0.5625, 0.5}), 1) << "of two equally near ones the first";

    curve.Reset();
    EXPECT_TRUE(curve.HitTestCurve({0.3, 0.35}));
    EXPECT_FALSE(curve.HitTestCurve({0.3, 0.6}));
    EXPECT_FALSE(curve.HitTestCurve({1e30, 1}));
}
