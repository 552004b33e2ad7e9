#include "XpGeometry.h"

#include <gtest/gtest.h>

TEST(XpGeometry, FitsAndFillsWithTheSameProportions)
{
    struct Case
    {
        XpSize size, box, fit, fill;
    };
    const Case cases[] = {
        {{400, 300}, {160, 160}, {160, 120}, {213, 160}},
        {{300, 400}, {160, 160}, {120, 160}, {160, 213}},
        {{60000, 40000}, {50000, 50000}, {50000, 33333}, {75000, 50000}},
        {{30000, 40}, {160, 160}, {160, 1}, {120000, 160}},
        {{40, 30000}, {160, 160}, {1, 160}, {160, 120000}},
        {{0, 300}, {160, 160}, {0, 0}, {0, 0}},
        {{0, 300}, {0, 160}, {0, 0}, {0, 160}},
        {{400, 0}, {160, 160}, {0, 0}, {0, 0}},
        {{1, 204'648'813}, {1616, 1080}, {1, 1080}, {1616, INT32_MAX}}, // in 32 bits, it would be 16 high
    };
    for (const Case& c : cases) {
        XpSize result;
        XpFitSize(c.size.w, c.size.h, c.box.w, c.box.h, result.w, result.h);
        EXPECT_EQ(result, c.fit) << c.size.w << " x " << c.size.h;
        XpFillSize(c.size.w, c.size.h, c.box.w, c.box.h, result.w, result.h);
        EXPECT_EQ(result, c.fill) << c.size.w << " x " << c.size.h;
    }
}

TEST(XpGeometry, CentresRectangles)
{
    XpRect rect(0, 0, 3, 3);
    rect.CenterInto({0, 0, 10, 10});
    EXPECT_EQ(rect, XpRect(3, 3, 6, 6));
    rect = {0, 0, 10, 10};
    rect.CenterInto({0, 0, 3, 3});
    EXPECT_EQ(rect, XpRect(-3, -3, 7, 7));
    rect = {0, 0, 400, 300};
    rect.FitInto({0, 0, 160, 160});
    EXPECT_EQ(rect, XpRect(0, 20, 160, 140));
}

TEST(XpGeometry, TurnsWithTheFrame)
{
    XpRect rect(1, 1, 3, 2);
    rect.RotateQuadrant(1, 10, 5);
    EXPECT_EQ(rect, XpRect(1, 7, 2, 9));
    rect.RotateQuadrantInverse(1, 5, 10);
    EXPECT_EQ(rect, XpRect(1, 1, 3, 2));
    rect.RotateQuadrant(3, 10, 5);
    EXPECT_EQ(rect, XpRect(3, 1, 4, 3));
    rect.RotateQuadrant(6, 5, 10);
    EXPECT_EQ(rect, XpRect(1, 7, 2, 9));
}

TEST(XpGeometry, KnowsWhatLiesInside)
{
    for (const XpRect& rect : {XpRect(10, 10, 20, 20), XpRect(20, 20, 10, 10)}) {
        EXPECT_TRUE(rect.PtInRect(10, 10) && rect.PtInRect(19, 19));
        EXPECT_FALSE(rect.PtInRect(20, 15) || rect.PtInRect(15, 9));
    }
    XpRect common;
    EXPECT_TRUE(common.IntersectRect({0, 0, 10, 10}, {5, -5, 20, 5}));
    EXPECT_EQ(common, XpRect(5, 0, 10, 5));
    EXPECT_FALSE(common.IntersectRect({0, 0, 10, 10}, {10, 0, 20, 10}));
    EXPECT_EQ(common, XpRect());
}
