#include "VmTaskChromaSuppres.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmSaturate.h"
#include "VmTilePixels.h"

#include <algorithm>

namespace quor_velmic {

namespace {

// How fast lights lose their colour, and from which luminance on.
struct Lights
{
    int slope;
    int threshold;
};

// What a camera wants at 0, -1 and -2 stops. Most models say it in their files; for these it is fixed.
struct CameraLights
{
    int modelId;
    int slope; // 0: the file's own
    Lights oneStopDarker;
    Lights twoStopsDarker;
};

// clang-format off
constexpr CameraLights cameras[] = {
    {256, 512, {109, 15360}, {109, 14080}},
    {257,   0, {112, 15360}, {128, 15360}},
    {258, 512, {128, 15360}, {144, 15360}},
    {259, 512, { 89, 15360}, {106, 15360}},
    {260, 512, { 80, 15360}, { 92, 15360}},
    {261, 512, { 89, 15360}, {106, 15360}},
    {262,   0, {112, 15360}, {128, 15360}},
    {263,   0, { 80, 15360}, { 92, 15360}},
    {264,   0, { 89, 15360}, {106, 15360}},
    {265,   0, { 89, 15360}, {106, 15360}},
    {266,   0, { 80, 15360}, { 92, 15360}},
    {269,   0, {112, 15360}, {128, 15360}},
    {270,   0, {112, 15360}, {128, 15360}},
    {273,   0, {112, 15360}, {128, 15360}},
    {274,   0, {112, 15360}, {128, 15360}},
    {275,   0, {112, 15360}, {128, 15360}},
    {277,   0, {109, 15360}, {109, 15360}},
};
// clang-format on

Lights Mix(const Lights& darker, const Lights& lighter, double part)
{
    const auto mix = [part](int a, int b) { return int((b - a) * part + a); };
    return {mix(darker.slope, lighter.slope), mix(darker.threshold, lighter.threshold)};
}

Lights GetLights(const Property& property, double stops)
{
    const auto& slopes = property.m_chromaSuppressLevel;
    const auto& thresholds = property.m_chromaSuppressGain;
    if (stops < -2 || stops >= 0)
        return {slopes[0], thresholds[0]};
    CameraLights lights{0, 0, {slopes[1], thresholds[1]}, {slopes[2], thresholds[2]}};
    const auto* camera = std::ranges::find(cameras, property.m_modelId, &CameraLights::modelId);
    if (camera != std::end(cameras))
        lights = *camera;
    if (stops < -1)
        return Mix(lights.twoStopsDarker, lights.oneStopDarker, stops + 2);
    return Mix(lights.oneStopDarker, {lights.slope ? lights.slope : slopes[0], thresholds[0]}, stops + 1);
}

// At the steepest slope, no colour is left one level beyond the threshold.
int LimitSlope(double slope)
{
    return int(std::clamp(slope, 0.0, 255.0 * 4096));
}

} // namespace

error VmTaskChromaSuppres::Prepare(const VmRenderRequest&, const VmParameter* parameter)
{
    if (!parameter || !parameter->property)
        return VmErrorFailed;
    const Property& property = *parameter->property;
    const double stops = parameter->exposure / 300.0;
    const double exposure = parameter->exposureGain / 64.0;
    const Lights lights = GetLights(property, stops);

    // The threshold is for the picture as the camera exposed it, so it moves with the exposure setting.
    const VmGammaTable& encode = *parameter->mainGammaTable;
    const VmGammaTable& decode = *parameter->inverseMainGammaTable;
    const auto expose = [&](int level) { return encode[Saturate16(decode[level] * exposure)]; };
    const int seen = std::clamp(lights.threshold, 0, 0x3FFF);
    int high = (*parameter->yGammaTable)[expose((*parameter->inverseYGammaTable)[seen])];
    // Contrast must not lower the threshold in darker pictures, or bright colours would turn grey.
    if (stops < 0)
        high = std::max<int>(high, expose(seen));
    const int low = lights.threshold ? property.m_chromaSuppress7881 * high / lights.threshold : 0;

    // Pictures that are made up to two stops darker lose more colour in the lights, most of all at one stop.
    const double boost = std::max(stops < -1 ? stops + 2 : -stops, 0.0);
    const double more = stops < 0 ? boost : 0;
    m_fade.low = Saturate16(low);
    m_fade.high = Saturate16(high + int(-1200 * more));
    m_fade.lowSlope = LimitSlope(property.m_chromaSuppress7880 / exposure);
    m_fade.highSlope = LimitSlope(int(150 * more) + int(lights.slope / exposure));
    return VmErrorNone;
}

void VmTaskChromaSuppres::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmFadeChroma)(GetPixels(tile, y), m_fade);
}

} // namespace quor_velmic
