#include "XpColorWay.h"

#include "XpColorProfile.h"
#include "XpColorTransform.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <lcms2_plugin.h>
#include <new>

namespace {

constexpr size_t sampleCount = 65536;
constexpr double white = 65535;

// To the light that the profile's red, green and blue give. False when it doesn't say that.
bool ReadMatrix(const XpColorProfile& profile, cmsMAT3* matrix)
{
    const cmsTagSignature tags[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
    for (int i = 0; i < 3; ++i) {
        const auto* const colour = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile.GetHandle(), tags[i]));
        if (!colour)
            return false;
        matrix->v[0].n[i] = colour->X;
        matrix->v[1].n[i] = colour->Y;
        matrix->v[2].n[i] = colour->Z;
    }
    return true;
}

const cmsToneCurve* ReadCurve(const XpColorProfile& profile, size_t colour)
{
    const cmsTagSignature tags[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
    return static_cast<const cmsToneCurve*>(cmsReadTag(profile.GetHandle(), tags[colour]));
}

std::vector<float> MakeDecoding(const cmsToneCurve* curve)
{
    std::vector<float> lights(sampleCount);
    const uint16_t* const entries = cmsGetToneCurveEstimatedTable(curve);
    const uint32_t last = cmsGetToneCurveEstimatedTableEntries(curve) - 1;
    for (size_t i = 0; i < sampleCount; ++i) {
        const double sample = double(i) / white;
        if (cmsGetToneCurveParametricType(curve) != 0) {
            lights[i] = cmsEvalToneCurveFloat(curve, float(sample));
            continue;
        }
        // Between the entries of a table Little CMS gives whole numbers: steps in the shadows.
        const auto entry = uint32_t(sample * last);
        const double after = entries[std::min(entry + 1, last)];
        lights[i] = float(std::lerp(entries[entry], after, sample * last - entry) / white);
    }
    return lights;
}

std::vector<uint16_t> MakeEncoding(const cmsToneCurve* curve)
{
    const std::unique_ptr<cmsToneCurve, void (*)(cmsToneCurve*)> reversed(cmsReverseToneCurve(curve),
                                                                          cmsFreeToneCurve);
    if (!reversed)
        return {};
    std::vector<uint16_t> samples(sampleCount);
    for (size_t i = 0; i < sampleCount; ++i) {
        const double light = std::pow(double(i) / white, 2);
        const double sample = cmsEvalToneCurveFloat(reversed.get(), float(light));
        samples[i] = uint16_t(std::lround(std::clamp(sample, 0.0, 1.0) * white));
    }
    return samples;
}

// Profiles may have tables beside their curves, and black that isn't: then these colours differ.
bool IsRight(const XpColorWay& way, const XpColorProfile& from, XpColorSpace to)
{
    constexpr int tolerance = 64;
    constexpr size_t count = 64;
    std::array<uint16_t, 3 * count> mixed, expected;
    std::array<std::array<uint16_t, count>, 3> colours;
    for (size_t i = 0; i < mixed.size(); ++i)
        mixed[i] = colours[i % 3][i / 3] = uint16_t((i / 3 >> 2 * (i % 3) & 3) * 21845);
    const XpColorTransform transform(from, XpPixels::RGB16, XpColorProfile(to), XpPixels::RGB16);
    if (!transform)
        return false;
    transform.Convert(mixed.data(), expected.data(), count);
    uint16_t* const planes[] = {colours[0].data(), colours[1].data(), colours[2].data()};
    way.Convert(planes, count, planes);
    for (size_t i = 0; i < expected.size(); ++i)
        if (std::abs(colours[i % 3][i / 3] - expected[i]) > tolerance)
            return false;
    return true;
}

template <XpColorSpace from, XpColorSpace to>
const XpColorWay& Find()
{
    static const std::shared_ptr<const XpColorWay> way = [] {
        auto made = XpColorWay::Make(XpColorProfile(from), to);
        return made ? made : throw std::bad_alloc();
    }();
    return *way;
}

} // namespace

std::shared_ptr<const XpColorWay> XpColorWay::Make(const XpColorProfile& from, XpColorSpace to)
{
    const XpColorProfile target(to);
    cmsMAT3 toLight, targetToLight, fromLight, matrix;
    if (!from || !target || !ReadMatrix(from, &toLight) || !ReadMatrix(target, &targetToLight) ||
        !_cmsMAT3inverse(&targetToLight, &fromLight))
        return nullptr;
    _cmsMAT3per(&matrix, &fromLight, &toLight);

    auto way = std::make_shared<XpColorWay>();
    for (size_t i = 0; i < 3; ++i) {
        const cmsToneCurve* const curve = ReadCurve(from, i);
        if (!curve)
            return nullptr;
        const bool isOfRed = i > 0 && curve == ReadCurve(from, 0);
        if (!isOfRed)
            way->m_decode[i] = MakeDecoding(curve);
        way->m_steps.decode[i] = way->m_decode[isOfRed ? 0 : i].data();
        for (size_t k = 0; k < 2; ++k)
            way->m_steps.exchange[i][k] = float(matrix.v[i].n[(i + 1 + k) % 3]);
    }
    way->m_encode = MakeEncoding(ReadCurve(target, 0));
    way->m_steps.encode = way->m_encode.data();
    return !way->m_encode.empty() && IsRight(*way, from, to) ? way : nullptr;
}

const XpColorWay& XpColorWay::ToWorkingSpace(XpColorSpace from)
{
    constexpr XpColorSpace working = XpColorSpaceWideGamutD65;
    return from == XpColorSpaceSrgb        ? Find<XpColorSpaceSrgb, working>()
           : from == XpColorSpaceWideGamut ? Find<XpColorSpaceWideGamut, working>()
                                           : Find<XpColorSpaceAdobeRgb, working>();
}

const XpColorWay& XpColorWay::FromWorkingSpace(XpColorSpace to)
{
    constexpr XpColorSpace working = XpColorSpaceWideGamutD65;
    return to == XpColorSpaceAdobeRgb    ? Find<working, XpColorSpaceAdobeRgb>()
           : to == XpColorSpaceWideGamut ? Find<working, XpColorSpaceWideGamut>()
                                         : Find<working, XpColorSpaceSrgb>();
}
