#include "ScreenColors.h"

#include "ScratchFolder.h"
#include "XpColorProfile.h"
#include "XpStandardFolders.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <lcms2.h>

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

// The profile of an Adobe RGB screen as some calibrating programs write it: tables, on the way from Lab.
// Curves and a matrix may stand beside them for simpler programs.
void WriteTables(const XpString& path, bool hasCurves)
{
    const cmsHPROFILE lab = cmsCreateLab2Profile(nullptr);
    const XpColorProfile adobe(XpColorSpaceAdobeRgb);
    const cmsHTRANSFORM toScreen = cmsCreateTransform(lab, TYPE_LabV2_16, adobe.GetHandle(), TYPE_RGB_16,
                                                      INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
    cmsStage* const table = cmsStageAllocCLut16bit(nullptr, 49, 3, 3, nullptr);
    cmsStageSampleCLut16bit(
        table,
        [](const cmsUInt16Number in[], cmsUInt16Number out[], void* transform) -> cmsInt32Number {
            cmsDoTransform(transform, in, out, 1);
            return TRUE;
        },
        toScreen, 0);
    cmsPipeline* const pipeline = cmsPipelineAlloc(nullptr, 3, 3);
    cmsPipelineInsertStage(pipeline, cmsAT_END, table);
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigDisplayClass);
    cmsSetColorSpace(profile, cmsSigRgbData);
    cmsSetPCS(profile, cmsSigLabData);
    cmsWriteTag(profile, cmsSigBToA0Tag, pipeline);
    const XpColorProfile simple(XpColorSpaceSrgb);
    for (const cmsTagSignature tag : {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag,
                                      cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag})
        if (hasCurves)
            cmsWriteTag(profile, tag, cmsReadTag(simple.GetHandle(), tag));
    cmsSaveProfileToFile(profile, path);
    cmsCloseProfile(profile);
    cmsPipelineFree(pipeline);
    cmsDeleteTransform(toScreen);
    cmsCloseProfile(lab);
}

} // namespace

TEST(ScreenColors, KnowScreensThatAreDescribedByTables)
{
    const ScratchFolder folder;
    QImage colours(3, 1, QImage::Format_RGBA8888);
    const uchar samples[] = {200, 90, 60, 255, 90, 160, 90, 255, 128, 128, 128, 255};
    std::copy(std::begin(samples), std::end(samples), colours.bits());
    ASSERT_TRUE(SetScreenProfile(XpGetResourcePath("Quor_AdobeRGB_1998.icc")));
    const QImage byPrimaries = ConvertForScreen(colours, XpDisplayProfile::Srgb);
    for (const bool hasCurves : {false, true}) {
        WriteTables(folder / "screen.icc", hasCurves);
        ASSERT_TRUE(SetScreenProfile(folder / "screen.icc"));
        const QImage byTables = ConvertForScreen(colours, XpDisplayProfile::Srgb);
        for (int x = 0; x < 3; ++x) {
            EXPECT_NEAR(qRed(byTables.pixel(x, 0)), qRed(byPrimaries.pixel(x, 0)), 3) << hasCurves;
            EXPECT_NEAR(qGreen(byTables.pixel(x, 0)), qGreen(byPrimaries.pixel(x, 0)), 3) << hasCurves;
            EXPECT_NEAR(qBlue(byTables.pixel(x, 0)), qBlue(byPrimaries.pixel(x, 0)), 3) << hasCurves;
        }
    }
    (void)SetScreenProfile({});
}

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
