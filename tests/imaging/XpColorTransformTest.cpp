#include "XpColorTransform.h"
#include "XpColorProfile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <lcms2.h>
#include <string>
#include <vector>

namespace {

// The kinds of scanner profiles: linear, with a table for the light, or with a cube of measured colours. Old
// cubes have other numbers for the same colours, and here their darkest colour isn't black.
enum class Scanner
{
    Linear,
    Curves,
    Cube,
    OldCube,
};

std::string MakeProfile(Scanner scanner)
{
    const cmsCIExyYTRIPLE primaries = {{0.7347, 0.2653, 1}, {0.1596, 0.8404, 1}, {0.0366, 0.0001, 1}};
    std::vector<uint16_t> lights(1024);
    const double black = scanner == Scanner::OldCube ? 0.004 : 0;
    for (size_t i = 0; i < lights.size(); ++i)
        lights[i] = uint16_t(std::lround(std::lerp(black, 1, std::pow(double(i) / 1023, 1.8)) * 65535));
    cmsToneCurve* const curve = scanner == Scanner::Linear
                                    ? cmsBuildGamma(nullptr, 1)
                                    : cmsBuildTabulatedToneCurve16(nullptr, 1024, lights.data());
    cmsToneCurve* const curves[] = {curve, curve, curve};
    cmsHPROFILE profile = cmsCreateRGBProfile(cmsD50_xyY(), &primaries, curves);
    cmsFreeToneCurve(curve);
    if (scanner == Scanner::Cube || scanner == Scanner::OldCube) {
        const cmsHPROFILE lab = cmsCreateLab4Profile(nullptr);
        const cmsHTRANSFORM measured = cmsCreateTransform(profile, TYPE_RGB_16, lab, TYPE_Lab_16,
                                                          INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
        cmsCloseProfile(profile);
        profile =
            cmsTransform2DeviceLink(measured, scanner == Scanner::Cube ? 4.2 : 2.4, cmsFLAGS_FORCE_CLUT);
        cmsSetDeviceClass(profile, cmsSigInputClass);
        cmsLinkTag(profile, cmsSigAToB1Tag, cmsSigAToB0Tag);
        cmsDeleteTransform(measured);
        cmsCloseProfile(lab);
    }
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, 0);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

} // namespace

// Compares with Little CMS, which doesn't round floating-point numbers on their way.
TEST(XpColorTransform, GivesEachPixelTheNearestSamples)
{
    constexpr int count = 64 * 64 * 64;
    std::vector<uint8_t> pixels;
    for (int i = 0; i < count; ++i)
        for (const int level : {i & 63, i >> 6 & 63, i >> 12, 21})
            pixels.push_back(uint8_t(level * level / 16)); // dark ones above all
    std::vector<float> numbers(pixels.size()), exact(pixels.size());
    std::ranges::transform(pixels, numbers.begin(), [](uint8_t sample) { return float(sample) / 255; });

    const char* const profiles[] = {"Quor_sRGB.icc", "Quor_AdobeRGB_1998.icc", "Quor_PLV_Internal.icc"};
    for (const char* const fromName : profiles)
        for (const char* const toName : profiles) {
            const XpColorProfile from(XpString(LUVARA_RESOURCES "/") + fromName);
            const XpColorProfile to(XpString(LUVARA_RESOURCES "/") + toName);
            const cmsHTRANSFORM way =
                cmsCreateTransform(from.GetHandle(), TYPE_RGBA_FLT, to.GetHandle(), TYPE_BGRA_FLT,
                                   INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_BLACKPOINTCOMPENSATION);
            cmsDoTransform(way, numbers.data(), exact.data(), count);
            cmsDeleteTransform(way);
            std::vector<uint8_t> converted(pixels.size(), 7);
            XpColorTransform(from, XpPixels::RGBA8, to, XpPixels::BGRA8)
                .Convert(pixels.data(), converted.data(), count);
            float largest = 0;
            for (size_t i = 0; i < pixels.size(); ++i) {
                const float expected = i % 4 == 3 ? 7 : 255 * std::clamp(exact[i], 0.0f, 1.0f);
                largest = std::max(largest, std::abs(float(converted[i]) - expected));
            }
            EXPECT_LT(largest, 0.55f) << fromName << " to " << toName;
        }
}

TEST(XpColorTransform, TakesPicturesOverWithoutStepsInTheirShadows)
{
    constexpr int count = 4096;
    std::vector<uint16_t> pixels; // dark greys, and colours of all kinds
    for (int i = 0; i < count; ++i)
        for (const int colour : {i, i, i})
            pixels.push_back(uint16_t(colour));
    for (int i = 0; i < count; ++i)
        for (const int level : {i & 15, i >> 4 & 15, i >> 8})
            pixels.push_back(uint16_t(30000 + level * 2000));
    for (const Scanner scanner : {Scanner::Linear, Scanner::Curves, Scanner::Cube, Scanner::OldCube}) {
        SCOPED_TRACE(int(scanner));
        const std::string bytes = MakeProfile(scanner);
        const XpColorProfile profile{std::span(bytes)};
        const cmsHTRANSFORM way = cmsCreateTransform(
            profile.GetHandle(), TYPE_RGB_16, XpColorProfile(XpColorSpaceSrgb).GetHandle(), TYPE_RGB_DBL,
            INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_BLACKPOINTCOMPENSATION);
        ASSERT_TRUE(way);
        std::vector<double> exact(pixels.size());
        cmsDoTransform(way, pixels.data(), exact.data(), 2 * count);
        cmsDeleteTransform(way);
        std::vector<uint16_t> converted = pixels;
        XpColorTransform(profile, XpColorSpaceSrgb).Convert(converted.data(), converted.data(), 2 * count);
        double largest = 0;
        for (size_t i = 0; i < pixels.size(); ++i)
            largest = std::max(largest, std::abs(converted[i] - 65535 * std::clamp(exact[i], 0.0, 1.0)));
        EXPECT_LT(largest, 20);
    }
}
