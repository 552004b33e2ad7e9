#include "XpMeasuredColors.h"

#include <cmath>
#include <lcms2_plugin.h>

namespace {

constexpr size_t sampleCount = 65536;

float Evaluate(const cmsStage* curves, size_t colour, size_t sample)
{
    const auto* const data = static_cast<const _cmsStageToneCurvesData*>(cmsStageData(curves));
    const float value = cmsEvalToneCurveFloat(data->TheCurves[colour], float(sample) / 65535);
    return std::fmin(std::fmax(value, 0.0f), 1.0f); // damaged curves may give no number at all
}

// Returns the light for its cube root, with the straight line that Lab has in the shadows.
float GetLight(float root)
{
    return root > 24.0f / 116 ? root * root * root : (root - 16.0f / 116) * 108 / 841;
}

} // namespace

std::shared_ptr<const XpMeasuredColors> XpMeasuredColors::Make(const XpColorProfile& profile, int white)
{
    const cmsHPROFILE handle = profile.GetHandle();
    const cmsTagSignature tag = cmsIsTag(handle, cmsSigAToB1Tag) ? cmsSigAToB1Tag : cmsSigAToB0Tag;
    const auto* const way = static_cast<const cmsPipeline*>(cmsReadTag(handle, tag));
    const cmsStage *before, *table, *after;
    if (!way || cmsGetPCS(handle) != cmsSigLabData || cmsPipelineInputChannels(way) != 3 ||
        cmsPipelineOutputChannels(way) != 3 ||
        !cmsPipelineCheckAndRetreiveStages(way, 3, cmsSigCurveSetElemType, cmsSigCLutElemType,
                                           cmsSigCurveSetElemType, &before, &table, &after))
        return nullptr;

    auto colors = std::make_shared<XpMeasuredColors>();
    colors->m_profile = profile;
    colors->m_table = static_cast<const _cmsStageCLutData*>(cmsStageData(table))->Params;
    for (size_t colour = 0; colour < 3; ++colour)
        for (size_t i = 0; i < sampleCount; ++i) {
            colors->m_places[colour].push_back(uint16_t(Evaluate(before, colour, i) * 65535 + 0.5f));
            const float part = Evaluate(after, colour, i) * 65535 / float(white);
            colors->m_roots[colour].push_back(colour == 0   ? (part * 100 + 16) / 116
                                              : colour == 1 ? (part * 255 - 128) / 500
                                                            : (part * 255 - 128) / 200);
        }
    cmsCIEXYZ black;
    if (cmsDetectBlackPoint(&black, handle, INTENT_RELATIVE_COLORIMETRIC, 0))
        colors->m_black = {float(black.X / cmsD50_XYZ()->X), float(black.Y),
                           float(black.Z / cmsD50_XYZ()->Z)};
    return colors;
}

void XpMeasuredColors::FindLight(const uint16_t* pixels, int count, float* const* light) const
{
    for (int x = 0; x < count; ++x, pixels += 3) {
        const uint16_t place[] = {m_places[0][pixels[0]], m_places[1][pixels[1]], m_places[2][pixels[2]]};
        uint16_t lab[3];
        m_table->Interpolation.Lerp16(place, lab, m_table);
        const float root = m_roots[0][lab[0]];
        light[0][x] = root + m_roots[1][lab[1]];
        light[1][x] = root;
        light[2][x] = root - m_roots[2][lab[2]];
    }
    for (size_t i = 0; i < 3; ++i)
        for (int x = 0; x < count; ++x)
            light[i][x] = (GetLight(light[i][x]) - m_black[i]) / (1 - m_black[i]);
}
