#include "XpColorWay.h"

#include "XpColorProfile.h"

#include <algorithm>
#include <cmath>
#include <lcms2_plugin.h>
#include <new>

namespace {

constexpr size_t sampleCount = 65536;
constexpr double white = 65535;

// Reads the profile's matrix, which turns red, green and blue into light (X, Y and Z). False when it has
// none.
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
            const float light = cmsEvalToneCurveFloat(curve, float(sample));
            lights[i] = std::fmin(std::fmax(light, 0.0f), 1.0f); // damaged curves may give no number at all
            continue;
        }
        // Between the entries of a table, Little CMS would round to whole numbers: that makes steps in the
        // shadows.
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

// Makes the second half of the way: the matrix, and the curve from light to samples.
bool ReadTarget(const cmsMAT3& toLight, XpColorSpace to, VmLightSteps* steps, std::vector<uint16_t>* encode)
{
    const XpColorProfile target(to);
    cmsMAT3 targetToLight, fromLight, matrix;
    if (!target || !ReadMatrix(target, &targetToLight) || !_cmsMAT3inverse(&targetToLight, &fromLight))
        return false;
    _cmsMAT3per(&matrix, &fromLight, &toLight);
    for (size_t i = 0; i < 3; ++i)
        for (size_t k = 0; k < 2; ++k)
            steps->exchange[i][k] = float(matrix.v[i].n[(i + 1 + k) % 3]);
    *encode = MakeEncoding(ReadCurve(target, 0));
    steps->encode = encode->data();
    return !encode->empty();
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
    cmsMAT3 toLight;
    auto way = std::make_shared<XpColorWay>();
    if (!from || !ReadMatrix(from, &toLight) || !ReadTarget(toLight, to, &way->m_steps, &way->m_encode))
        return nullptr;
    for (size_t i = 0; i < 3; ++i) {
        const cmsToneCurve* const curve = ReadCurve(from, i);
        if (!curve)
            return nullptr;
        const bool isOfRed = i > 0 && curve == ReadCurve(from, 0);
        if (!isOfRed)
            way->m_decode[i] = MakeDecoding(curve);
        way->m_steps.decode[i] = way->m_decode[isOfRed ? 0 : i].data();
    }
    return way;
}

std::shared_ptr<const XpColorWay> XpColorWay::MakeFromLight(XpColorSpace to)
{
    const cmsCIEXYZ& whitest = *cmsD50_XYZ();
    const cmsMAT3 toLight = {{{{whitest.X, 0, 0}}, {{0, whitest.Y, 0}}, {{0, 0, whitest.Z}}}};
    auto way = std::make_shared<XpColorWay>();
    return ReadTarget(toLight, to, &way->m_steps, &way->m_encode) ? way : nullptr;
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
