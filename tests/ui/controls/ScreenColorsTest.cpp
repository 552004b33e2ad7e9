#include "ScreenColors.h"

#include "XpColorSpace.h"
#include "XpStandardFolders.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace {

// All combinations of some samples, dark ones above all, over a picture large enough for several threads.
QImage MakeColors()
{
    static constexpr uchar samples[] = {0, 1, 2, 3, 5, 8, 16, 33, 64, 90, 128, 160, 200, 230, 254, 255};
    QImage image(4096, 200, QImage::Format_RGBA8888);
    for (int y = 0; y < image.height(); ++y) {
        uchar* pixel = image.scanLine(y);
        for (int x = 0; x < image.width(); ++x, pixel += 4) {
            pixel[0] = samples[x >> 8];
            pixel[1] = samples[x >> 4 & 15];
            pixel[2] = samples[x & 15];
            pixel[3] = uchar(y);
        }
    }
    return image;
}

int GetLargestDifference(const QImage& converted, const QImage& source, XpColorSpace colorSpace)
{
    int largest = 0;
    for (int x = 0; x < source.width(); ++x) {
        const uchar* in = source.constScanLine(100) + 4 * x;
        uchar expected[3] = {in[0], in[1], in[2]};
        if (colorSpace)
            ConvertRGB8ForColorSpace(colorSpace, in[0], in[1], in[2], &expected[0], &expected[1],
                                     &expected[2]);
        const QRgb pixel = converted.pixel(x, 100);
        const int shown[3] = {qRed(pixel), qGreen(pixel), qBlue(pixel)};
        for (int channel = 0; channel < 3; ++channel)
            if (!colorSpace || shown[channel] >= 16) // exports count dark samples in coarse steps
                largest = std::max(largest, std::abs(shown[channel] - expected[channel]));
    }
    return largest;
}

} // namespace

TEST(ScreenColors, ShowsPicturesAsTheyAreExported)
{
    const QImage source = MakeColors();
    struct Case
    {
        const char* screen;
        XpDisplayProfile picture;
        XpColorSpace colorSpace; // unknown: nothing changes
        int tolerance;
    };
    // Exports cut where the screen rounds.
    for (const Case& c :
         {Case{"Quor_sRGB.icc", XpDisplayProfile::WorkingSpace, XpColorSpaceSrgb, 1},
          Case{"Quor_AdobeRGB_1998.icc", XpDisplayProfile::WorkingSpace, XpColorSpaceAdobeRgb, 1},
          Case{"Quor_PLV_Internal.icc", XpDisplayProfile::WorkingSpace, XpColorSpaceUnknown, 0},
          Case{"Quor_sRGB.icc", XpDisplayProfile::Srgb, XpColorSpaceUnknown, 0}}) {
        EXPECT_TRUE(SetScreenProfile(XpGetResourcePath(c.screen)));
        EXPECT_LE(GetLargestDifference(ConvertForScreen(source, c.picture), source, c.colorSpace),
                  c.tolerance)
            << c.screen;
    }
    EXPECT_FALSE(SetScreenProfile(XpGetResourcePath("Strings.xml")));
    EXPECT_LE(
        GetLargestDifference(ConvertForScreen(source, XpDisplayProfile::Srgb), source, XpColorSpaceUnknown),
        0);
}

TEST(ScreenColors, ConvertsOnlyTheVisiblePart)
{
    const QImage source = MakeColors();
    const QImage whole = ConvertForScreen(source, XpDisplayProfile::WorkingSpace);
    const QRect visible(1000, 50, 300, 7);
    EXPECT_EQ(ConvertForScreen(source, visible, XpDisplayProfile::WorkingSpace), whole.copy(visible));
    EXPECT_EQ(ConvertForScreen(source, {4000, -5, 500, 20}, XpDisplayProfile::WorkingSpace),
              whole.copy(4000, 0, 96, 15));
    EXPECT_TRUE(ConvertForScreen(source, {5000, 0, 10, 10}, XpDisplayProfile::WorkingSpace).isNull());
}

TEST(ScreenColors, KeepsThePixelsThatItWraps)
{
    auto core = std::make_shared<XpDisplayImage>(3, 2, false);
    core->pixels[4] = 7;
    const unsigned char* pixels = core->pixels;
    QImage image = WrapImage(core);
    core.reset();
    EXPECT_EQ(image.constBits(), pixels);
    EXPECT_EQ(qRed(image.pixel(1, 0)), 7);
    EXPECT_TRUE(WrapImage({}).isNull());
}
