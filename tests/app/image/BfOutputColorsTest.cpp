#include "BfOutputColors.h"

#include <gtest/gtest.h>

namespace {

using Colour = std::array<int, 3>;

template <class Pixmap>
Colour First(const XpSharedPtr<Pixmap>& pixmap)
{
    const auto* pixel = pixmap->Row(0);
    return {pixel[0], pixel[1], pixel[2]};
}

} // namespace

TEST(OutputColors, AreThoseOfTheirSpace)
{
    struct Case
    {
        int colorSpace;
        std::array<uint16_t, 3> developed;
        Colour rgb;
        Colour ycbcr;
    };
    const Case cases[] = {
        // White stays white and grey stays grey, whatever the space.
        {1, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {2, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {3, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {3, {8192, 8192, 8192}, {127, 127, 127}, {127, 128, 128}},
        // Pure red of the working space is beyond sRGB: clipped there, but not in the differences of YCbCr.
        {1, {16383, 0, 0}, {255, 0, 0}, {2, 110, 255}},
        {9, {16383, 0, 0}, {255, 0, 0}, {2, 110, 255}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "space " << c.colorSpace << ", red " << c.developed[0]);
        XpPixmapRGB16 developed;
        ASSERT_EQ(developed.Create(1, 1), XpOK);
        std::ranges::copy(c.developed, developed.Row(0));
        EXPECT_EQ(First(ConvertToRGB8(developed, c.colorSpace)), c.rgb);
        EXPECT_EQ(First(ConvertToRGBA8(developed, c.colorSpace)), c.rgb);
        EXPECT_EQ(ConvertToRGBA8(developed, c.colorSpace)->buffer[3], 255);
        const Colour rgb16 = First(ConvertToRGB16(developed, c.colorSpace));
        EXPECT_EQ((Colour{rgb16[0] >> 8, rgb16[1] >> 8, rgb16[2] >> 8}), c.rgb);
        // The matrices are exact to one unit, which the differences may show.
        const Colour ycbcr = First(ConvertToYCbCr8(developed, c.colorSpace));
        for (size_t i = 0; i < ycbcr.size(); ++i)
            EXPECT_NEAR(ycbcr[i], c.ycbcr[i], 1);
    }
}
