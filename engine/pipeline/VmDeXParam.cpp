#include "VmDeXParam.h"

#include "IVmImage.h"
#include "NonLinearities.h"
#include "Property.h"
#include "VmDevelopmentCache.h"
#include "VmRenderRequest.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace quor_velmic {

namespace {

// The higher the ISO, the less shadows may be brightened, as they hold more noise.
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

    MakeLuminanceTable(std::exp2(settings.Exposure / 300.0));
    MakeResponses();
    MakeGains();
}

void VmParameter::VmDeXParam::MakeLuminanceTable(double exposure)
{
    const NonLinearities curve(state->camera.linearWhite);
    luminanceTable.resize(32768);
    for (size_t i = 0; i < luminanceTable.size(); ++i)
        luminanceTable[i] = uint16_t(curve.Encode(std::min(32767.0, double(i) / exposure)));
}

// Interpolates between the entries of the curves' tables; all higher levels get the last entry.
void VmParameter::VmDeXParam::MakeResponses()
{
    responses.resize(32768);
    const auto blend = [](const std::array<uint16_t, 256>& table, size_t level) {
        const size_t i = level / 64;
        return i < 255 ? uint16_t(table[i] + ((table[i + 1] - table[i]) * int(level % 64) >> 6)) : table[255];
    };
    for (size_t level = 0; level < responses.size(); ++level)
        responses[level] =
            blend(curves.baseLevelTable, level) | uint32_t{blend(curves.detailGainTable, level)} << 16;
}

void VmParameter::VmDeXParam::MakeGains()
{
    gains.resize(32768);
    for (int i = 0; i < 16384; ++i) {
        gains[i] = NonLinearities::Linearize(i);
        gains[16384 + i] = std::min(gains[i], curves.darkGainLimit);
    }
}

void VmParameter::PrepareDeX(const VmRenderRequest& request)
{
    dexParam = nullptr;
    if (userParameter->enableKVD == 0)
        return;
    // This isn't ended when the request is cancelled: the next one would have to begin again.
    const auto state = request.image->GetCache().dexStates.Get(
        property, [&](VmDeXState& light) { light.Analyse(*request.image, *property); });
    // Without the camera's own values there is no automatic adjustment.
    const bool isStored =
        userParameter->enableKVD != 1 || state->camera.recordsLight || property->m_dex78EC[1] != 0;
    if (state->IsUsable() && isStored)
        dexParam = std::make_shared<VmDeXParam>(*userParameter, *property, state);
}

} // namespace quor_velmic
