#include "VmDeXParam.h"

#include "IVmImage.h"
#include "NonLinearities.h"
#include "Property.h"
#include "VmRenderRequest.h"
#include "VmSaturate.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace quor_velmic {

namespace {

// High sensitivities leave less to be won from the shadows.
double GetGainCeiling(int iso)
{
    struct Step
    {
        double iso;
        double ceiling;
    };
    constexpr Step steps[] = {{200, 8}, {400, 4}, {800, 2}, {1600, 1}};
    if (iso < steps[0].iso)
        return steps[0].ceiling;
    for (size_t i = 1; i < std::size(steps); ++i) {
        const auto& [from, high] = steps[i - 1];
        const auto& [to, low] = steps[i];
        if (iso < to)
            return high + (iso - from) * (low - high) / (to - from);
    }
    return std::end(steps)[-1].ceiling;
}

KVDParameter Choose(const VmUserParameter& settings, const Property& property, const VmDeXState& state)
{
    KVDParameter kvd = FillKVDParameter(settings, property);
    if (!state.camera.recordsLight)
        return kvd;
    kvd.mix = state.automatic.mix;
    if (settings.enableKVD == 1) {
        kvd.strength = state.automatic.strength;
        kvd.kneeIn = state.automatic.kneeIn;
        kvd.kneeOut = state.automatic.kneeOut;
        kvd.kneeTop = state.automatic.kneeTop;
        kvd.gainCeiling = GetGainCeiling(property.m_exifIso);
    } else if (settings.enableKVD == 2) {
        kvd.gainCeiling = 10;
    }
    return kvd;
}

} // namespace

VmParameter::VmDeXParam::VmDeXParam(const VmUserParameter& settings, const Property& property,
                                    std::shared_ptr<const VmDeXState> light)
    : state(std::move(light)), curves(Choose(settings, property, *state), *state)
{
    const auto& shares = property.m_dex78F7;
    const int sum = std::accumulate(shares.begin(), shares.end(), 0);
    std::array<int, 3> colours{};
    for (size_t i = 0; i < shares.size(); ++i)
        colours[std::clamp(property.m_cfaPattern[i], 0, 2)] += shares[i];
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i] = int16_t(128 * colours[i] / std::max(sum, 1));

    const NonLinearities curve(state->camera.linearWhite);
    const double exposure = std::exp2(settings.Exposure / 300.0);
    luminanceTable.resize(32769);
    for (size_t i = 0; i < luminanceTable.size(); ++i)
        luminanceTable[i] = uint16_t(curve.Encode(Saturate16(double(i) / exposure)));
}

void VmParameter::PrepareDeX(const VmRenderRequest& request)
{
    dexParam = nullptr;
    if (userParameter->enableKVD == 0)
        return;
    // Not ended by a cancelled request: the next one would have to begin again.
    const auto state = request.image->dexStates.Get(
        property, [&](VmDeXState& light) { light.Analyse(*request.image, *property); });
    if (state->IsUsable())
        dexParam = std::make_shared<VmDeXParam>(*userParameter, *property, state);
}

} // namespace quor_velmic
