#include "VmDeXParam.h"

#include "NonLinearities.h"
#include "Property.h"
#include "PropertyTags.h"
#include "VmDevelopmentCache.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "VmTaskDex.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <type_traits>
#include <vector>

using namespace quor_velmic;

namespace {

// A picture whose left half lies in shadow, and a request to even it out.
class DynamicRange : public testing::Test
{
protected:
    DynamicRange()
    {
        image.m_width = 640;
        image.m_height = 480;
        image.m_cropRect = {0, 0, 639, 479};
        EXPECT_EQ(image.m_source.Allocate(640, 480), VmErrorNone);
        camera.m_level7311 = 256;
        camera.m_cameraGains = {1024, 1024, 1024, 1024};
        camera.m_cfaPattern = {1, 0, 2, 1};
        camera.m_dex7908 = 5;
        Fill(400, 9000);
        settings.enableKVD = 2;
        settings.KVDShadowDetail = 50;
        settings.ColorModeByNum = 1;
        request.image = &image;
        request.parameter = &settings;
    }

    void Fill(int left, int right)
    {
        for (int y = 0; y < 480; ++y)
            for (int x = 0; x < 640; ++x)
                image.m_source.GetRow(y)[x] = uint16_t(x < 320 ? left : right);
    }

    std::shared_ptr<const VmParameter::VmDeXParam> Prepare()
    {
        VmParameter parameter;
        EXPECT_EQ(parameter.Setup(request), VmErrorNone);
        EXPECT_EQ(parameter.Prepare(request), VmErrorNone);
        return parameter.dexParam;
    }

    // The gain that a smooth area of this level gets, as a factor of encoded levels.
    static double GetToneGain(const VmParameter::VmDeXParam& dex, int level)
    {
        return (dex.responses[level] & 0xFFFF) / (4.0 * level);
    }

    // Adjusts a rough picture whose rows all have these levels, and returns one of them without its ends.
    std::vector<uint16_t> Adjust(const std::vector<uint16_t>& levels)
    {
        VmParameter parameter;
        EXPECT_EQ(parameter.Setup(request), VmErrorNone);
        EXPECT_EQ(parameter.Prepare(request), VmErrorNone);
        const int width = int(levels.size());
        VmTile tile({0, 0, width - 1, 2}, nullptr, &parameter);
        auto set = std::make_unique<VmPlanarSet>();
        EXPECT_EQ(set->Create(VmPlanarFormatRGB, width, 3), VmErrorNone);
        for (int i = 0; i < 9; ++i)
            std::ranges::copy(levels, set->GetPlanar(i / 3)->GetRow(i % 3));
        tile.SetPlanarSet(std::move(set), nullptr);
        tile.workRect = {0, 0, width - 1, 2};
        EXPECT_EQ(VmTaskDexRough(nullptr).Execute(&tile, &request), VmErrorNone);
        const uint16_t* row = tile.planarSet->GetPlanar(1)->GetRow(1);
        return {row + 1, row + width - 1};
    }

    VmPNX image;
    VmRenderRequest request;
    Property& camera = image.m_baseProperty.emplace();
    VmUserParameter settings;
};

} // namespace

TEST_F(DynamicRange, BrightensShadowsAndSparesLights)
{
    settings.KVDAnkle = 100;
    const auto dex = Prepare();
    ASSERT_TRUE(dex);
    const NonLinearities curve(4095);
    const int dark = curve.Encode(200), bright = curve.Encode(4500);
    // The border between the halves belongs a little to both.
    EXPECT_NEAR(dex->state->lowMean, dark, 60);
    EXPECT_NEAR(dex->state->highMean, bright, 65);
    EXPECT_NEAR(dex->state->evLow, 2.2 * std::log2(1024.0 / dark), 0.25);

    const double shadows = GetToneGain(*dex, dark) / GetToneGain(*dex, bright);
    EXPECT_GT(shadows, 1.5);
    int before = 0;
    for (int level = 0; level < 4096; ++level) {
        const int tone = int(dex->responses[level] & 0xFFFF);
        EXPECT_GE(tone, before) << "light must stay brighter than shadow, level " << level;
        before = tone;
    }

    settings.KVDAnkle = 0;
    const auto none = Prepare();
    EXPECT_NEAR(GetToneGain(*none, dark), GetToneGain(*none, bright), 0.01);
}

TEST_F(DynamicRange, KeepsWhiteSpecksOutOfDarkAreas)
{
    settings.KVDAnkle = 100;
    settings.Exposure = 600;
    camera.m_dex7909[1] = 2560; // stops for the shadows, 1024 for each
    camera.m_dex7909[2] = 0;

    Fill(8, 9000);
    for (const int detail : {0, 25, 50}) {
        settings.KVDShadowDetail = detail;
        std::vector<uint16_t> noise(30, 16);
        noise[15] = 4;
        noise = Adjust(noise);
        EXPECT_LT(noise[14], noise[12]) << detail;
    }
}

TEST_F(DynamicRange, ShowsNoRingsInADarkSky)
{
    settings.KVDAnkle = 100;
    settings.KVDShadowDetail = 0;
    settings.Exposure = 600;
    camera.m_dex7909[1] = 2560;
    camera.m_dex7909[2] = 0;
    for (int y = 0; y < 480; ++y)
        for (int x = 0; x < 640; ++x)
            image.m_source.GetRow(y)[x] = uint16_t(x / 8);
    std::vector<uint16_t> sky(80);
    for (int x = 0; x < 80; ++x)
        sky[x] = uint16_t(2 * x);
    sky = Adjust(sky);
    for (int x = 1; x < 78; ++x)
        EXPECT_GT(sky[x], 0.95 * sky[x - 1]) << x;
}

TEST_F(DynamicRange, MakesNewMapsForNewPicturesOnly)
{
    const auto first = Prepare();
    settings.KVDAnkle = 70;
    settings.Exposure = 300;
    const auto second = Prepare();
    EXPECT_EQ(first->state, second->state);
    EXPECT_EQ(second->luminanceTable[2000], first->luminanceTable[1000]);
    settings.enableKVD = 0;
    EXPECT_FALSE(Prepare());
}

TEST_F(DynamicRange, FollowsTheLightThatOldCamerasRecord)
{
    camera.m_modelId = 260;
    const struct
    {
        int light, flash, iso;
        int kneeIn, kneeOut;
        double strength; // 0.69 for the contrast of this picture
        double ceiling;
    } cases[] = {
        {36000, 0, 50, 3072, 2879, 1, 8},    {35340, 0, 100, 2048, 2048, 1, 8},
        {32767, 1, 300, 1565, 2048, 1, 6},   {32767, 0, 600, 2048, 2048, 0.69, 3},
        {20000, 1, 1200, 975, 2048, 1, 1.5}, {32767, 0, 6400, 2048, 2048, 0.69, 1},
    };
    for (const auto& c : cases) {
        camera.m_tag78E1[10] = uint16_t(c.light);
        camera.m_exifFlash = int16_t(c.flash);
        VmDeXState light;
        light.Analyse(image, camera);
        EXPECT_EQ(light.automatic.kneeIn, c.kneeIn) << c.light;
        EXPECT_EQ(light.automatic.kneeOut, c.kneeOut) << c.light;
        EXPECT_NEAR(light.automatic.strength, c.strength, 0.01) << c.light;
        EXPECT_EQ(light.evHigh, 0);
        settings.enableKVD = 1;
        camera.m_exifIso = int16_t(c.iso);
        EXPECT_EQ(Prepare()->curves.darkGainLimit, 256 * c.ceiling) << c.iso;
        settings.enableKVD = 2;
        EXPECT_EQ(Prepare()->curves.darkGainLimit, 2560);
    }
}

TEST_F(DynamicRange, RepeatsOnlyAnAutomaticAdjustmentThatTheCameraHasStored)
{
    const struct
    {
        int model, stored, mode;
        bool isAdjusted;
    } cases[] = {{320, 0, 1, false}, {320, 1, 1, true}, {320, 0, 2, true}, {260, 0, 1, true}};
    for (const auto& c : cases) {
        image.GetCache().dexStates.Clear();
        camera.m_modelId = c.model;
        camera.m_dex78EC[1] = uint8_t(c.stored);
        settings.enableKVD = c.mode;
        EXPECT_EQ(Prepare() != nullptr, c.isAdjusted) << c.model << ", " << c.stored << ", " << c.mode;
    }
}

// Else a file with hundreds of versions would keep the engine busy for minutes.
TEST_F(DynamicRange, FindsTheLightOnceForEachPictureStyle)
{
    const std::array<Property, 16> styles;
    int found = 0;
    for (int i = 0; i < 2; ++i)
        for (const Property& style : styles)
            image.GetCache().dexStates.Get(&style, [&found](VmDeXState&) { ++found; });
    EXPECT_EQ(found, 16);
}

TEST_F(DynamicRange, SurvivesABlackPicture)
{
    Fill(0, 0);
    for (const int model : {320, 260}) {
        camera.m_modelId = model;
        image.GetCache().dexStates.Clear();
        settings.KVDAnkle = 100;
        const auto dex = Prepare();
        ASSERT_TRUE(dex);
        EXPECT_TRUE(std::isfinite(dex->state->evLow));
        EXPECT_EQ(dex->responses[0] & 0xFFFF, 0);
    }
}

// Under the sanitizers this finds divisions by zero and places outside the maps.
TEST_F(DynamicRange, SurvivesDamagedCameraData)
{
    std::mt19937 random(11);
    const Property undamaged = camera;
    const auto damage = [&](auto& values) {
        constexpr int extremes[] = {0, 1, -1, 255, 32767, -32768};
        for (auto& value : values)
            value = static_cast<std::remove_reference_t<decltype(value)>>(
                random() % 2 ? extremes[random() % 6] : random());
    };
    const auto damageSome = [&](auto&... members) { ((random() % 4 == 0 ? damage(members) : void()), ...); };
    VmTaskDexRough stage(nullptr);
    int adjusted = 0;
    for (int i = 0; i < 300; ++i) {
        camera = undamaged;
        std::array singles{&camera.m_dex78F8, &camera.m_dex78F9, &camera.m_dex78FE, &camera.m_dex7903};
        for (int16_t* single : singles) {
            std::array<int16_t, 1> value{*single};
            damageSome(value);
            *single = value[0];
        }
        std::array bytes{camera.m_dex78FA, camera.m_dex78FB, camera.m_dex7908};
        damageSome(bytes, camera.m_levels7310, camera.m_cameraGains, camera.m_cfaPattern, camera.m_dex78EC,
                   camera.m_dex78F0, camera.m_dex78F1, camera.m_dex78F2, camera.m_dex78F3, camera.m_dex78F4,
                   camera.m_dex78F5, camera.m_dex78F6, camera.m_dex78F7, camera.m_dexGridSize,
                   camera.m_dexGrid, camera.m_dex7901, camera.m_dex7909, camera.m_dex791B, camera.m_dex791E);
        camera.m_dex78FA = bytes[0];
        camera.m_dex78FB = bytes[1];
        camera.m_dex7908 = bytes[2];
        LimitProperties(camera);
        settings.enableKVD = 1 + int(random() % 2);
        settings.KVDAnkle = int(random() % 120) - 10;
        settings.Exposure = i % 10 ? 0 : int(random());
        image.GetCache().dexStates.Clear();

        VmParameter parameter;
        ASSERT_EQ(parameter.Setup(request), VmErrorNone);
        ASSERT_EQ(parameter.Prepare(request), VmErrorNone);
        adjusted += parameter.dexParam != nullptr;
        VmTile tile({0, 0, 79, 59}, nullptr, &parameter);
        auto set = std::make_unique<VmPlanarSet>();
        ASSERT_EQ(set->Create(VmPlanarFormatRGB, 90, 70), VmErrorNone);
        for (int x = 0; x < 90; ++x)
            set->GetPlanar(x % 3)->GetRow(x % 70)[x] = uint16_t(random() % 32768);
        tile.SetPlanarSet(std::move(set), nullptr);
        tile.workRect = {1, 1, 88, 68};
        const error result = stage.Execute(&tile, &request);
        EXPECT_EQ(tile.workRect.left, result == VmErrorNone ? 2 : 1);
    }
    EXPECT_GT(adjusted, 50);
}
