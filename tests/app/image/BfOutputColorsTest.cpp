#include "BfOutputColors.h"

#include "BfPixmap.h"
#include "VmPrivateColorGamma.h"

#include <gtest/gtest.h>

namespace {

using Colour = std::array<int, 3>;

template <class Pixmap>
XpSharedPtr<Pixmap> Convert(const XpPixmapRGB16& developed, int type, XpColorSpace colorSpace)
{
    return std::dynamic_pointer_cast<Pixmap>(BfOutputColors(type, colorSpace).Convert(developed));
}

auto ConvertToRGB8(const XpPixmapRGB16& developed, XpColorSpace colorSpace)
{
    return Convert<XpPixmapRGB8>(developed, BF_PIXMAP_RGB8, colorSpace);
}

auto ConvertToRGBA8(const XpPixmapRGB16& developed, XpColorSpace colorSpace)
{
    return Convert<XpPixmapNSImageRGBA8>(developed, BF_PIXMAP_DISPLAY, colorSpace);
}

auto ConvertToRGB16(const XpPixmapRGB16& developed, XpColorSpace colorSpace)
{
    return Convert<XpPixmapRGB16>(developed, BF_PIXMAP_RGB16, colorSpace);
}

auto ConvertToYCbCr8(const XpPixmapRGB16& developed, XpColorSpace colorSpace)
{
    return Convert<XpPixmapYCbCr8>(developed, BF_PIXMAP_YCBCR8, colorSpace);
}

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
        XpColorSpace colorSpace;
        std::array<uint16_t, 3> developed;
        Colour rgb;
        Colour ycbcr;
    };
    const Case cases[] = {
        // White stays white and grey stays grey, whatever the space.
        {XpColorSpaceSrgb, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {XpColorSpaceAdobeRgb, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {XpColorSpaceWideGamut, {16383, 16383, 16383}, {255, 255, 255}, {255, 128, 128}},
        {XpColorSpaceWideGamut, {8192, 8192, 8192}, {128, 128, 128}, {128, 128, 128}},
        // Pure colours of the working space are beyond sRGB, and look the same in every file.
        {XpColorSpaceSrgb, {16383, 0, 0}, {255, 0, 0}, {76, 85, 255}},
        {XpColorSpaceUnknown, {16383, 0, 0}, {255, 0, 0}, {76, 85, 255}},
        {XpColorSpaceAdobeRgb, {0, 16383, 0}, {0, 255, 0}, {149, 44, 21}},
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

TEST(OutputColors, KeepGreysNeutral)
{
    XpPixmapRGB16 greys;
    ASSERT_EQ(greys.Create(0x4000, 1), XpOK);
    for (int i = 0; i < greys.width; ++i)
        std::fill_n(greys.Row(0) + ptrdiff_t{3} * i, 3, uint16_t(i));
    for (const XpColorSpace colorSpace : {XpColorSpaceSrgb, XpColorSpaceAdobeRgb, XpColorSpaceWideGamut}) {
        const auto rgb = ConvertToRGB16(greys, colorSpace);
        const auto ycbcr = ConvertToYCbCr8(greys, colorSpace);
        int tinted = 0;
        for (int i = 0; i < greys.width; ++i) {
            const uint16_t* const sample = rgb->Row(0) + ptrdiff_t{3} * i;
            const uint8_t* const difference = ycbcr->Row(0) + ptrdiff_t{3} * i + 1;
            tinted += sample[0] != sample[1] || sample[1] != sample[2] || difference[0] != 128 ||
                      difference[1] != 128;
        }
        EXPECT_EQ(tinted, 0) << colorSpace;
    }
}

// Files that are saved, opened and saved again: a loss that nobody sees once would add up.
TEST(OutputColors, AreThoseOfTheFileAfterManySaves)
{
    constexpr int count = 256 * 9;
    XpPixmapRGB16 original;
    ASSERT_EQ(original.Create(count, 1), XpOK);
    for (int i = 0; i < count; ++i) {
        const int grey = i / 9 * 13 / 16; // the lightest colours are beyond the working space
        const int tinted[] = {grey, grey + (i % 3 - 1) * grey / 8, grey + (i / 3 % 3 - 1) * grey / 8};
        for (size_t colour = 0; colour < 3; ++colour)
            original.Row(0)[3 * i + ptrdiff_t(colour)] = uint16_t(tinted[colour] * 257);
    }
    for (const XpColorSpace colorSpace : {XpColorSpaceSrgb, XpColorSpaceAdobeRgb, XpColorSpaceWideGamut})
        for (const int bits : {8, 16}) {
            SCOPED_TRACE(testing::Message() << "space " << colorSpace << ", " << bits << " bits");
            std::vector<uint16_t> file(original.Row(0), original.Row(0) + ptrdiff_t{3} * count);
            for (int save = 0; save < 10; ++save) {
                std::array<std::array<uint16_t, count>, 3> planes;
                quor_velmic::VmPrivateColorGamma::ConvertRgb16ToPlanes(
                    colorSpace, file.data(), planes[0].data(), planes[1].data(), planes[2].data(), count);
                XpPixmapRGB16 developed;
                ASSERT_EQ(developed.Create(count, 1), XpOK);
                for (size_t i = 0; i < file.size(); ++i)
                    developed.Row(0)[i] = planes[i % 3][i / 3];
                const auto rgb8 = ConvertToRGB8(developed, colorSpace);
                const auto rgb16 = ConvertToRGB16(developed, colorSpace);
                for (size_t i = 0; i < file.size(); ++i)
                    file[i] = bits == 8 ? uint16_t(rgb8->Row(0)[i] * 257) : rgb16->Row(0)[i];
            }
            int largest = 0;
            for (size_t i = 0; i < file.size(); ++i)
                largest = std::max(largest, std::abs(file[i] - original.Row(0)[i]));
            EXPECT_LE(largest, bits == 8 ? 0 : 16); // of 65,535
        }
}
