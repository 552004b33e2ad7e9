#include "VmCfaGains.h"

#include "Property.h"
#include "StagePixels.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

Property MakeCamera(const std::array<int32_t, 4>& pattern)
{
    Property property;
    property.m_cfaPattern = pattern;
    property.m_levels7310 = {512, 512, 512, 512};
    property.m_level7311 = 512;
    property.m_cameraGains = {2000, 1024, 1025, 1500};
    property.m_asShotGains = {1024, 1900, 1600, 1025};
    for (int16_t slot = 0; slot < 9; ++slot)
        property.m_whiteBalancePresets[slot] = {int16_t(1100 + slot), 1024, int16_t(1200 + slot)};
    property.m_whiteBalancePresets[9] = {1000, 1024, 3000};
    property.m_whiteBalancePresets[10] = {1350, 1024, 2300};
    property.m_whiteBalancePresets[11] = {1610, 1024, 1780};
    property.m_whiteBalancePresets[13] = {1910, 1024, 1480};
    property.m_whiteBalancePresets[15] = {2160, 1024, 1230};
    return property;
}

} // namespace

TEST(VmCfaGains, FollowsTheSettings)
{
    constexpr std::array<int32_t, 4> redFirst{0, 1, 1, 2};
    constexpr std::array<int32_t, 4> greenFirst{1, 0, 2, 1};
    using Gains = std::array<int16_t, 4>;
    struct Case
    {
        const char* name;
        std::array<int32_t, 4> pattern;
        int mode;
        int kelvin = 6000;
        int adjust = 0;
        int exposure = 0;
        int rendering = 0;
        Gains expected;
    };
    const Case cases[] = {
        {.name = "camera", .pattern = redFirst, .mode = 1, .expected = {2000, 1024, 1024, 1500}},
        {.name = "as shot", .pattern = greenFirst, .mode = 13, .expected = {1024, 1900, 1600, 1024}},
        {.name = "first preset", .pattern = redFirst, .mode = 4, .expected = {1100, 1024, 1024, 1200}},
        {.name = "presets out of order",
         .pattern = redFirst,
         .mode = 8,
         .expected = {1107, 1024, 1024, 1207}},
        {.name = "last preset", .pattern = redFirst, .mode = 12, .expected = {1103, 1024, 1024, 1203}},
        {.name = "none", .pattern = redFirst, .mode = 14, .expected = {1024, 1024, 1024, 1024}},
        {.name = "grey point", .pattern = greenFirst, .mode = 3, .expected = {1024, 1536, 2560, 1024}},
        {.name = "on the table",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 4500,
         .expected = {1610, 1024, 1024, 1780}},
        {.name = "between",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 3850,
         .expected = {1480, 1024, 1024, 2040}},
        {.name = "below the table",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 2000,
         .expected = {750, 1024, 1024, 3500}},
        {.name = "above the table",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 10000,
         .expected = {2310, 1024, 1024, 1080}},
        // The camera's red of 2000 stands at 6900 K, where a kelvin is worth a tenth of a step.
        {.name = "warmer",
         .pattern = redFirst,
         .mode = 1,
         .adjust = 500,
         .expected = {2050, 1024, 1024, 1450}},
        {.name = "a temperature is not adjusted",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 4500,
         .adjust = 500,
         .expected = {1610, 1024, 1024, 1780}},
        {.name = "brighter",
         .pattern = redFirst,
         .mode = 1,
         .exposure = 300,
         .expected = {4000, 2048, 2048, 3000}},
        {.name = "darker",
         .pattern = redFirst,
         .mode = 1,
         .exposure = -300,
         .expected = {1000, 512, 512, 750}},
        {.name = "pale",
         .pattern = greenFirst,
         .mode = 13,
         .rendering = -100,
         .expected = {1024, 759, 639, 1024}},
        {.name = "rich",
         .pattern = redFirst,
         .mode = 1,
         .rendering = 100,
         .expected = {3200, 1024, 1024, 2400}},
        // Blue must not wrap to a negative gain.
        {.name = "at the limit",
         .pattern = redFirst,
         .mode = 2,
         .kelvin = 2000,
         .exposure = 900,
         .rendering = 100,
         .expected = {9600, 8192, 8192, 32767}},
    };
    for (const auto& c : cases) {
        VmParameter parameter;
        parameter.pickedGainR = 1.5F;
        parameter.pickedGainB = 2.5F;
        VmUserParameter settings;
        settings.WhiteBalanceMode = c.mode;
        settings.ColorTemperature = c.kelvin;
        settings.TemperatureAdjust = c.adjust;
        settings.Exposure = c.exposure;
        settings.ColorRendering = c.rendering;
        const VmCfaGains gains(parameter, settings, MakeCamera(c.pattern));
        EXPECT_EQ(gains.gains, c.expected) << c.name;
    }
}

TEST(VmCfaGains, SurvivesATableWithoutSlope)
{
    auto camera = MakeCamera({0, 1, 1, 2});
    for (const int slot : {9, 10, 11, 13, 15})
        camera.m_whiteBalancePresets[slot] = {2000, 1024, 1500};
    VmUserParameter settings;
    settings.WhiteBalanceMode = 1;
    settings.TemperatureAdjust = 2'000'000'000;
    settings.Exposure = 2'000'000'000;
    const VmCfaGains gains(VmParameter{}, settings, camera);
    EXPECT_EQ(gains.gains, (std::array<int16_t, 4>{32767, 32767, 32767, 32767}));
}

TEST(VmApplyGain, EqualsThePlainFormulaInEveryInstructionSet)
{
    const VmRowGain gains[] = {
        {{1024, 1024}, {0, 64}, 512, -32768, 32767},
        {{2345, 1777}, {512, 511}, 256, -32768, 32767},
        {{32767, -32768}, {65535, 0}, 65535, -32768, 32767},
        {{1500, 1500}, {512, 512}, 700, 0, 8191},
    };
    std::mt19937 random(3);
    for (const auto& gain : gains) {
        std::vector<uint16_t> raw(517);
        for (auto& sample : raw)
            sample = random();
        raw[0] = 0;
        raw[1] = 65535;
        WithEveryKernelSet([&] {
            auto row = raw;
            row.push_back(4711);
            VM_KERNEL(VmApplyGain)(row.data(), int(raw.size()), gain);
            EXPECT_EQ(row.back(), 4711);
            for (size_t x = 0; x < raw.size(); ++x) {
                const int odd = x & 1;
                const double value = gain.scale * std::pow(2.0, -15) * gain.gain[odd] *
                                     (gain.black[odd] * -0.0625 + raw[x] * 0.0625);
                ASSERT_EQ(int16_t(row[x]), int16_t(std::clamp<double>(value, gain.lowest, gain.highest)))
                    << "at " << x;
            }
        });
    }
}
