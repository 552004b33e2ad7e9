#include "VmCfaGains.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <cmath>
#include <cstdlib>
#include <limits>

namespace quor_velmic {

namespace {

using Triple = std::array<int16_t, 3>; // R, G, B

// Limits a gain to 16 bits: one that wraps would take a colour out of the picture.
int16_t ToGain(double value)
{
    constexpr double lowest = std::numeric_limits<int16_t>::min();
    constexpr double highest = std::numeric_limits<int16_t>::max();
    if (std::isnan(value))
        return 0;
    return static_cast<int16_t>(value < lowest ? lowest : value > highest ? highest : value);
}

// The camera's gains at five colour temperatures, with straight lines between them.
class TemperatureTable
{
public:
    explicit TemperatureTable(const Property& property) : m_presets(property.m_whiteBalancePresets) {}

    Triple GetTriple(double kelvin) const
    {
        const int segment = FindSegment(kelvin);
        const bool isBeyond = kelvin >= kelvins[4];
        const Triple& start = GetPoint(isBeyond ? 4 : segment);
        const double distance = kelvin - kelvins[isBeyond ? 4 : segment];
        Triple triple;
        for (int c = 0; c < 3; ++c)
            triple[c] = ToGain(GetSlope(segment, c) * distance + start[c]);
        return triple;
    }

    // Shifts the gains by a number of kelvins. Their red value tells at which temperature they start.
    void Adjust(Triple& triple, int kelvin) const
    {
        const int segment = FindSegment(EstimateKelvin(triple[0]));
        for (int c = 0; c < 3; ++c)
            triple[c] = ToGain(triple[c] + std::trunc(GetSlope(segment, c) * kelvin));
    }

private:
    static constexpr std::array<int, 5> kelvins{2500, 3200, 4500, 6000, 8500};
    static constexpr std::array<int, 5> slots{9, 10, 11, 13, 15};

    const Triple& GetPoint(int point) const { return m_presets[slots[point]]; }

    double GetSlope(int segment, int colour) const
    {
        const int length = kelvins[segment + 1] - kelvins[segment];
        return (GetPoint(segment + 1)[colour] - GetPoint(segment)[colour]) * (1.0 / length);
    }

    static int FindSegment(double kelvin)
    {
        int segment = 0;
        while (segment < 3 && kelvin >= kelvins[segment + 1])
            ++segment;
        return segment;
    }

    int EstimateKelvin(int red) const
    {
        int segment = 0;
        const bool isBefore = red < GetPoint(0)[0];
        while (!isBefore && segment < 3 && red >= GetPoint(segment + 1)[0])
            ++segment;
        const int from = GetPoint(segment)[0];
        const int to = GetPoint(segment + 1)[0];
        if (from == to)
            return isBefore ? kelvins[0] : kelvins[segment + 1];
        const double kelvinPerStep = double(kelvins[segment + 1] - kelvins[segment]) / (to - from);
        if (isBefore)
            return kelvins[0] - static_cast<int>((from - red) * kelvinPerStep);
        if (segment == 3 && red >= to)
            return static_cast<int>((red - to) * kelvinPerStep) + kelvins[4];
        return static_cast<int>((red - from) * kelvinPerStep) + kelvins[segment];
    }

    const std::array<Triple, 16>& m_presets;
};

struct Balance
{
    Triple triple;
    bool isAdjustable; // by TemperatureAdjust
};

Balance GetBalance(const VmParameter& parameter, const VmUserParameter& settings, const Property& property)
{
    const auto fromCell = [&](const std::array<int16_t, 4>& gains) {
        const auto positions = VmGetColourPositions(property);
        return Triple{gains[positions[0]], gains[positions[1]], gains[positions[2]]};
    };
    constexpr std::array<int, 9> presetSlots{0, 1, 4, 5, 7, 6, 8, 2, 3}; // of the modes 4 to 12
    const int mode = settings.WhiteBalanceMode;
    if (mode == 1)
        return {fromCell(property.m_cameraGains), true};
    if (mode == 2)
        return {TemperatureTable(property).GetTriple(settings.ColorTemperature), false};
    if (mode == 3)
        return {{ToGain(1024.0F * parameter.pickedGainR), 1024, ToGain(1024.0F * parameter.pickedGainB)},
                false};
    if (mode >= 4 && mode <= 12)
        return {property.m_whiteBalancePresets[presetSlots[mode - 4]], true};
    if (mode == 13)
        return {fromCell(property.m_asShotGains), true};
    return {{1024, 1024, 1024}, true};
}

} // namespace

std::array<int, 3> VmGetColourPositions(const Property& property)
{
    constexpr std::array<int32_t, 4> redFirst{0, 1, 1, 2};
    return property.m_cfaPattern == redFirst ? std::array{0, 1, 3} : std::array{1, 0, 2};
}

VmCfaGains::VmCfaGains(const VmParameter& parameter, const VmUserParameter& settings,
                       const Property& property)
    : m_black(property.m_levels7310), m_scale(property.m_level7311),
      m_positions(VmGetColourPositions(property))
{
    auto balance = GetBalance(parameter, settings, property);
    if (balance.isAdjustable)
        TemperatureTable(property).Adjust(balance.triple, settings.TemperatureAdjust);

    gains.fill(balance.triple[1]);
    gains[m_positions[0]] = balance.triple[0];
    gains[m_positions[2]] = balance.triple[2];

    const double exposure = std::pow(2.0, settings.Exposure * (1.0 / 300));
    for (auto& gain : gains)
        gain = ToGain(gain * exposure);

    // From 0.4 at -100 to 1.6 at 100.
    double rendering = std::pow(1.6, std::abs(settings.ColorRendering * 0.01));
    if (settings.ColorRendering < 0)
        rendering = 2 - rendering;
    for (const int colour : {0, 2}) {
        auto& gain = gains[m_positions[colour]];
        gain = ToGain(gain * rendering);
    }
}

VmRowGain VmCfaGains::GetMosaicRow(int x, int y) const
{
    const int first = 2 * (y & 1) + (x & 1);
    const int second = first ^ 1;
    return {{gains[first], gains[second]}, {m_black[first], m_black[second]}, m_scale, -32768, 32767};
}

VmRowGain VmCfaGains::GetColourRow(int colour) const
{
    const int position = m_positions[colour];
    return {{gains[position], gains[position]}, {m_black[position], m_black[position]}, m_scale, 0, 8191};
}

} // namespace quor_velmic
