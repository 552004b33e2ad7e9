#include "XpColorTransform.h"
#include "XpColorProfile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <lcms2.h>
#include <vector>

// As Little CMS converts numbers with a fraction, which it doesn't round on their way.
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
