#include "XpLightTables.h"

#include "XpColorProfile.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <lcms2.h>
#include <vector>

namespace {

typedef int32_t Places __attribute__((vector_size(16)));

// Light from 2^-24 to 1 is looked up by the leading bits of its floating-point form, which are as fine in the
// shadows as in the lights. Anything below is black, also for the steepest curves.
constexpr int droppedBits = 23 - XpLightTables::fractionBits;
constexpr float darkest = 1.0f / (1 << XpLightTables::octaves);
constexpr int32_t firstPlace = std::bit_cast<int32_t>(darkest) >> droppedBits;

constexpr cmsTagSignature matrixTags[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag,
                                          cmsSigBlueColorantTag};
constexpr cmsTagSignature curveTags[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};

// Converts samples from one profile to another, as numbers from 0 to 1. With whole numbers, Little CMS would
// round on the way.
std::vector<float> ConvertExactly(cmsHPROFILE from, cmsHPROFILE to, const std::vector<uint8_t>& samples)
{
    const cmsHTRANSFORM way =
        cmsCreateTransform(from, TYPE_RGB_FLT, to, TYPE_RGB_FLT, INTENT_RELATIVE_COLORIMETRIC,
                           cmsFLAGS_NOCACHE | cmsFLAGS_BLACKPOINTCOMPENSATION);
    if (!way)
        return {};
    std::vector<float> numbers(samples.size());
    std::ranges::transform(samples, numbers.begin(), [](uint8_t sample) { return float(sample) / 255; });
    cmsDoTransform(way, numbers.data(), numbers.data(), cmsUInt32Number(numbers.size() / 3));
    cmsDeleteTransform(way);
    return numbers;
}

// Makes a copy of the profile without its curves: the samples are the light itself.
std::shared_ptr<void> MakeLinear(cmsHPROFILE profile)
{
    std::shared_ptr<void> linear(cmsCreateProfilePlaceholder(nullptr), cmsCloseProfile);
    cmsSetProfileVersion(linear.get(), cmsGetProfileVersion(profile));
    cmsSetDeviceClass(linear.get(), cmsSigDisplayClass);
    cmsSetColorSpace(linear.get(), cmsSigRgbData);
    cmsSetPCS(linear.get(), cmsSigXYZData);
    for (const cmsTagSignature tag : matrixTags)
        cmsWriteTag(linear.get(), tag, cmsReadTag(profile, tag));
    const std::shared_ptr<cmsToneCurve> line(cmsBuildGamma(nullptr, 1), cmsFreeToneCurve);
    for (const cmsTagSignature tag : curveTags)
        cmsWriteTag(linear.get(), tag, line.get());
    return linear;
}

// All combinations of a few samples.
std::vector<uint8_t> MakeProbes()
{
    constexpr uint8_t levels[] = {0, 2, 9, 30, 70, 128, 190, 240, 255};
    std::vector<uint8_t> probes;
    for (const uint8_t red : levels)
        for (const uint8_t green : levels)
            for (const uint8_t blue : levels)
                probes.insert(probes.end(), {red, green, blue});
    return probes;
}

} // namespace

std::shared_ptr<const XpLightTables> XpLightTables::Make(const XpColorProfile& from, const XpColorProfile& to)
{
    if (!from || !to || !cmsIsMatrixShaper(to.GetHandle()))
        return nullptr;
    auto tables = std::make_shared<XpLightTables>();
    for (size_t channel = 0; channel < 3; ++channel) {
        const auto* const curve =
            static_cast<const cmsToneCurve*>(cmsReadTag(to.GetHandle(), curveTags[channel]));
        if (!curve)
            return nullptr;
        // Each light becomes the sample that comes nearest to it.
        std::array<float, 256> ends; // the largest light that becomes each sample
        for (size_t i = 0; i < ends.size(); ++i)
            ends[i] = cmsEvalToneCurveFloat(curve, (float(i) + 0.5f) / 255);
        size_t sample = 0;
        for (int place = 0; place < placeCount; ++place) {
            constexpr int32_t middle = 1 << (droppedBits - 1);
            const auto light = std::bit_cast<float>(((firstPlace + place) << droppedBits) + middle);
            while (sample < 255 && ends[sample] < light)
                ++sample;
            tables->m_samples[channel][size_t(place)] = uint8_t(sample);
        }
    }

    std::vector<uint8_t> single(size_t{3} * 3 * 256);
    for (size_t i = 0; i < size_t{3} * 256; ++i)
        single[i * 3 + i / 256] = uint8_t(i);
    const std::vector<float> lights =
        ConvertExactly(from.GetHandle(), MakeLinear(to.GetHandle()).get(), single);
    for (size_t i = 0; i < lights.size() / 3; ++i)
        tables->m_lights[i / 256][i % 256] = Light{lights[i * 3], lights[i * 3 + 1], lights[i * 3 + 2], 0};

    // Compares some colours with those of Little CMS. They differ where a profile has tables that differ from
    // its curves, or a black that isn't quite black.
    const std::vector<uint8_t> probes = MakeProbes();
    const std::vector<float> expected = ConvertExactly(from.GetHandle(), to.GetHandle(), probes);
    if (lights.empty() || expected.empty())
        return nullptr;
    for (size_t i = 0; i < probes.size(); i += 3) {
        const uint8_t source[4] = {probes[i], probes[i + 1], probes[i + 2], 0};
        uint8_t target[4] = {};
        tables->Convert(source, target, 1, 0);
        for (size_t k = 0; k < 3; ++k)
            if (std::abs(float(target[k]) - 255 * std::clamp(expected[i + k], 0.0f, 1.0f)) > 0.75f)
                return nullptr;
    }
    return tables;
}

void XpLightTables::Convert(const uint8_t* source, uint8_t* target, int count, int redPlace) const
{
    constexpr Light lowest = {darkest, darkest, darkest, darkest};
    constexpr Light highest = {1, 1, 1, 1};
    for (int x = 0; x < count; ++x, source += 4, target += 4) {
        Light light = m_lights[0][source[0]] + m_lights[1][source[1]] + m_lights[2][source[2]];
        light = light > lowest ? light : lowest;
        light = light < highest ? light : highest;
        const Places places = (std::bit_cast<Places>(light) >> droppedBits) - firstPlace;
        target[redPlace] = m_samples[0][size_t(places[0])];
        target[1] = m_samples[1][size_t(places[1])];
        target[2 - redPlace] = m_samples[2][size_t(places[2])];
    }
}
