#include "XpCropRotate.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(CropPixmap, KeepsTheRectangle)
{
    XpPixmapRGB8 pixmap;
    ASSERT_EQ(pixmap.Create(10, 8), XpOK);
    for (xpint32 i = 0; i < pixmap.bytes; ++i)
        pixmap.buffer[i] = static_cast<unsigned char>(i);
    for (const XpRect& outside :
         {XpRect(0, 0, 11, 8), XpRect(-1, 0, 3, 3), XpRect(5, 2, 4, 3), XpRect(0, 3, 2, 3)})
        EXPECT_EQ(CropPixmap(&pixmap, outside), XpErrGeneric);
    ASSERT_EQ(CropPixmap(&pixmap, XpRect(2, 3, 5, 4)), XpOK);
    EXPECT_EQ(pixmap.width, 3);
    EXPECT_EQ(pixmap.height, 1);
    EXPECT_EQ(pixmap.buffer[0], 3 * 30 + 6);
    EXPECT_EQ(pixmap.buffer[8], 3 * 30 + 14);
}

TEST(RotatePixmap, TurnsClockwiseAndLeavesNoCornerEmpty)
{
    // A ramp to the right: after a turn clockwise it rises downwards too.
    XpPixmapRGB16 ramp;
    ASSERT_EQ(ramp.Create(200, 120), XpOK);
    for (const double degrees : {10.0, -10.0, 0.5, -0.5, -37.0}) {
        for (xpint32 i = 0; i < 200 * 120 * 3; ++i)
            ramp.Row(0)[i] = uint16_t(10000 + i / 3 % 200 * 100);
        RotatePixmap(&ramp, degrees);
        const int down = ramp.Row(119)[300] - ramp.Row(0)[300];
        EXPECT_GT(down * degrees, 0) << degrees;
        for (xpint32 i = 0; i < 200 * 120 * 3; ++i)
            ASSERT_GE(ramp.Row(0)[i], 9999) << degrees << " degrees, pixel " << i / 3;
    }
}

TEST(RotatePixmap, TurnsASquareByAQuarterInPlace)
{
    XpPixmapNSImageRGBA8 pixmap;
    ASSERT_EQ(pixmap.Create(64, 64), XpOK);
    for (xpint32 y = 0; y < 64; ++y) {
        for (xpint32 x = 0; x < 64; ++x)
            pixmap.Row(y)[4 * x] = static_cast<unsigned char>(3 * y);
    }
    RotatePixmap(&pixmap, 90);
    // The top has become the right-hand side.
    EXPECT_NEAR(pixmap.Row(30)[4 * 63], 3, 3);
    EXPECT_NEAR(pixmap.Row(30)[4 * 2], 3 * 62, 3);
}
