#include "FirstGenerationReader.h"
#include "KTDevParam.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace quor_velmic;

namespace {

using Words = std::vector<int>;

// A picture without any adjustment, in daylight.
QLBImageParam Neutral()
{
    QLBImageParam source;
    source.wbScale = 2;
    source.wbGain = {512, 256, 256, 384};
    source.isoCode = 48;
    source.presetGain = {300, 700, 420, 360, 440, 350, 410, 600, 400, 380,
                         520, 330, 430, 370, 500, 340, 450, 320, 460, 310};
    return source;
}

// The first words of a tag's value.
Words Setting(const KTDevSettings& settings, uint16_t tag, size_t count)
{
    const KTDevParam& param = tag < 0x7600 ? settings.main : settings.modeDependent;
    const auto entry = std::ranges::find(param.entries, tag, &IfdEntry::tag);
    Words words;
    for (size_t i = 0; i < count; ++i)
        words.push_back(entry->value[2 * i] | entry->value[2 * i + 1] << 8);
    return words;
}

} // namespace

// The colours and tones of every converted picture follow from these numbers.
TEST(ImageParamConvert, TranslatesWhatTheCameraHasStored)
{
    struct Case
    {
        const char* name;
        void (*change)(QLBImageParam&);
        uint16_t tag;
        Words expected;
    };
    const Case cases[] = {
        {"colours", [](auto&) {}, 0x7600, {1248, 32700, 32612, 0, 32696, 1248, 32616, 0, 0, 32712, 1080, 0}},
        {"colours of shade", [](auto& s) { s.wbMode = 2; }, 0x7600, {1236, 32591}},
        {"colours of a mode that counts with its flag only",
         [](auto& s) { s.wbMode = 5; },
         0x7600,
         {1248, 32700}},
        {"the same with the flag", [](auto& s) { s.wbMode = 0x85; }, 0x7600, {1241, 32603}},
        {"saturation", [](auto&) {}, 0x7308, {240, 208, 240, 208, 76, 76, 76, 76}},
        {"highest saturation",
         [](auto& s) { s.saturation = 2; },
         0x7308,
         {240, 208, 240, 208, 95, 95, 95, 95}},
        {"monochrome", [](auto& s) { s.colorMode = 6; }, 0x7308, {0, 0, 0, 0, 0, 0, 0, 0}},
        {"tones", [](auto&) {}, 0x7631, {8, 16, 28}},
        {"softest tones",
         [](auto& s) {
             s.contrast = -2;
             s.colorMode = 5;
         },
         0x7632,
         {19, 40, 60}},
        {"hardest tones",
         [](auto& s) {
             s.contrast = 2;
             s.colorMode = 1;
         },
         0x7631,
         {4, 8, 12, 16, 20, 28}},
        {"high key",
         [](auto& s) {
             s.contrast = 2;
             s.zone = 1;
         },
         0x7631,
         {16, 36, 56}},
        {"low key", [](auto& s) { s.zone = 2; }, 0x7631, {12, 32, 48}},
        {"least sharpness", [](auto& s) { s.sharpness = -2; }, 0x7323, {18}},
        {"most sharpness", [](auto& s) { s.sharpness = 2; }, 0x7323, {55}},
        {"sharpness of a vivid mode",
         [](auto& s) {
             s.sharpness = -2;
             s.colorMode = 3;
         },
         0x7323,
         {42}},
        {"white balance", [](auto&) {}, 0x7303, {256, 512, 384, 256}},
        {"white balance in 1/64",
         [](auto& s) {
             s.wbScale = 0;
             s.wbGain = {96, 64, 64, 80};
         },
         0x7303,
         {256, 384, 320, 256}},
        {"different greens",
         [](auto& s) {
             s.wbGain = {500, 300, 301, 400};
         },
         0x7303,
         {256, 256, 256, 256}},
        {"preset", [](auto&) {}, 0x7480, {420, 256, 360}},
        {"preset without gain", [](auto& s) { s.presetGain[2] = 0; }, 0x7480, {256, 256, 360}},
        {"equal lamps give one colour temperature",
         [](auto& s) {
             s.presetGain[10] = s.presetGain[0] = 512;
             s.presetGain[11] = s.presetGain[1] = 1024;
         },
         0x748A,
         {512, 256, 1024}},
        {"colour space", [](auto& s) { s.colorMode = 7; }, 0x7771, {1}},
        {"noise at a sensitivity out of range", [](auto& s) { s.isoCode = 100; }, 0x7749, {1}},
        {"noise at high sensitivity", [](auto& s) { s.isoCode = 75; }, 0x7740, {6}},
        {"noise at the highest sensitivity", [](auto& s) { s.isoCode = 88; }, 0x7687, {31}},
    };
    for (const Case& each : cases) {
        QLBImageParam source = Neutral();
        each.change(source);
        KTDevSettings settings = DefaultKTDevSettings(0);
        ImageParamConvert(source, settings);
        EXPECT_EQ(Setting(settings, each.tag, each.expected.size()), each.expected) << each.name;
    }
}

// Between the presets for 2800 K and 6700 K, red rises from 300 to 520, and blue falls from 700 to 330.
TEST(ImageParamConvert, DrawsColourTemperaturesThroughThePresets)
{
    QLBImageParam source = Neutral();
    KTDevSettings settings = DefaultKTDevSettings(0);
    ImageParamConvert(source, settings);
    const Words warm = Setting(settings, 0x748C, 3);   // 3200 K
    const Words middle = Setting(settings, 0x7484, 3); // 4500 K
    const Words cold = Setting(settings, 0x748B, 3);   // 6000 K
    EXPECT_TRUE(300 < warm[0] && warm[0] < middle[0] && middle[0] < cold[0] && cold[0] < 520);
    EXPECT_TRUE(700 > warm[2] && warm[2] > middle[2] && middle[2] > cold[2] && cold[2] > 330);
    EXPECT_EQ(middle[1], 256);
}

TEST(ImageParamConvert, KeepsExtremePresetsInRange)
{
    QLBImageParam source = Neutral();
    source.presetGain = {1, 65535, 1, 1, 1, 1, 1, 1, 1, 1, 2, 1};
    KTDevSettings settings = DefaultKTDevSettings(0);
    ImageParamConvert(source, settings);
    for (const uint16_t tag : {0x7484, 0x748A, 0x748B, 0x748C, 0x748D})
        for (const int gain : Setting(settings, tag, 3))
            EXPECT_TRUE(gain >= 16 && gain <= 2047) << tag << ": " << gain;
}

TEST(ImageParamConvert, ReducesNoiseBySensitivity)
{
    struct Case
    {
        int code, on, green, difference;
    };
    for (const auto& [code, on, green, difference] :
         {Case{71, 0, 0, 0}, {72, 1, 175, 1000}, {80, 1, 400, 1000}, {88, 1, 600, 5000}, {-56, 0, 0, 0}}) {
        QLBImageParam source = Neutral();
        source.isoCode = code;
        KTDevSettings settings = DefaultKTDevSettings(0);
        ImageParamConvert(source, settings);
        const VarGCNrParam& noise = settings.noiseReduction;
        EXPECT_EQ(noise.nrOn, on) << code;
        EXPECT_EQ(noise.greenNrLevel, green) << code;
        EXPECT_EQ(noise.chromaNrParam[1], difference) << code;
    }
}
