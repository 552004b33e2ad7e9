#include "VmParameter.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "VmTransaction.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <thread>

using namespace quor_velmic;

namespace {

// A raw picture whose camera gives plausible curves, and a request to develop it.
class PreparedTables : public testing::Test
{
protected:
    PreparedTables()
    {
        m_image.m_width = 600;
        m_image.m_height = 400;
        Property& property = m_image.m_baseProperty.emplace();
        property.ApplyFormat3200Defaults();
        property.m_colorMatrix = {1024, 0, 0, 0, 1024, 0, 0, 0, 1024};
        property.m_tag7801 = {19, 38, 7};
        property.m_lut7842 = {-167, -346, -167, -346, 512, 512, 512, 512};
        for (int i = 0; i < 512; i++) {
            property.m_toneCurve1[i] = int16_t(2 * i);
            property.m_toneCurve2[i] = int16_t(std::min(4 * i, 1023));
        }
        m_settings.ColorModeByNum = 1;
        m_request.image = &m_image;
        m_request.parameter = &m_settings;
    }

    Property& GetCamera() { return *m_image.m_baseProperty; }

    VmParameter Prepare()
    {
        VmParameter parameter;
        EXPECT_EQ(parameter.Setup(m_request), VmErrorNone);
        EXPECT_EQ(parameter.Prepare(m_request), VmErrorNone);
        return parameter;
    }

    VmPNX m_image;
    VmUserParameter m_settings;
    VmRenderRequest m_request;
};

using PreparedTablesThreads = PreparedTables;

} // namespace

TEST_F(PreparedTables, NeedSettingsAndTheirCamera)
{
    VmParameter parameter;
    m_settings.ColorModeByNum = 9;
    EXPECT_EQ(parameter.Setup(m_request), VmErrorFailed);
    m_request.parameter = nullptr;
    EXPECT_EQ(parameter.Setup(m_request), VmErrorFailed);
}

TEST_F(PreparedTables, EndWithTheRequest)
{
    VmParameter parameter;
    ASSERT_EQ(parameter.Setup(m_request), VmErrorNone);
    VmTransaction transaction(m_request, 1);
    EXPECT_EQ(parameter.Prepare(m_request, &transaction), VmErrorNone);
    transaction.Cancel();
    EXPECT_EQ(parameter.Prepare(m_request, &transaction), VmErrorCancelled);
}

// An opened raw file starts a request for each of its versions at once, while its window waits. Each may have
// the whole sensor as its grey area.
TEST_F(PreparedTables, MeasureTheGreyAreaOnlyWhenTheEngineBegins)
{
    m_settings.WhiteBalanceMode = 3;
    GetCamera().m_modelId = 320;
    GetCamera().m_cfaPattern = {1, 0, 2, 1};
    GetCamera().m_cameraGains = {1024, 2048, 1536, 1024};
    VmParameter parameter;
    ASSERT_EQ(parameter.Setup(m_request), VmErrorNone);
    EXPECT_EQ(parameter.pickedGainR, 1);
    ASSERT_EQ(parameter.Prepare(m_request), VmErrorNone);
    EXPECT_EQ(parameter.pickedGainR, 2);
}

TEST_F(PreparedTables, ScaleTheExposureInStops)
{
    const struct
    {
        int exposure;
        int gain;
    } cases[] = {{0, 64}, {300, 128}, {-600, 16}, {600, 256}, {9000, 32767}, {-9000, 1}};
    for (const auto& c : cases) {
        m_settings.Exposure = c.exposure;
        EXPECT_EQ(Prepare().exposureGain, c.gain) << c.exposure;
    }
}

TEST_F(PreparedTables, AreMadeAnewOnlyWhereASettingTouchesThem)
{
    const VmParameter first = Prepare();
    EXPECT_EQ(Prepare().mainLut, first.mainLut);

    struct Case
    {
        const char* name;
        int VmUserParameter::*setting;
        int value;
        bool keepsMainGamma, keepsYGamma, keepsColours;
    };
    const Case cases[] = {
        {"brighter", &VmUserParameter::Exposure, 200, true, true, true},
        {"darker", &VmUserParameter::Exposure, -200, true, true, false},
        {"contrast", &VmUserParameter::Contrast, 30, true, false, true},
        {"saturation", &VmUserParameter::Saturation, 10, true, true, false},
        {"hue", &VmUserParameter::Hue, 10, true, true, false},
        {"noise reduction", &VmUserParameter::nrGain, 10, true, true, true},
        {"standard colour", &VmUserParameter::FlagHueTurnBlock, 0, false, false, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const int before = m_settings.*c.setting;
        m_settings.*c.setting = c.value;
        const VmParameter second = Prepare();
        m_settings.*c.setting = before;
        EXPECT_EQ(second.mainGammaTable == first.mainGammaTable, c.keepsMainGamma);
        EXPECT_EQ(second.yGammaTable == first.yGammaTable, c.keepsYGamma);
        EXPECT_EQ(second.mainLut == first.mainLut, c.keepsColours);
    }

    // Another camera's picture must not get this one's colours.
    GetCamera().m_lut7844[4] = 100;
    EXPECT_NE(Prepare().mainLut, first.mainLut);
    GetCamera().m_toneCurve1[3]++;
    EXPECT_NE(Prepare().mainGammaTable, first.mainGammaTable);
}

TEST_F(PreparedTables, DependOnTheColourSpace)
{
    const VmLut3D* tables[3];
    std::vector<VmParameter> kept;
    for (const int space : {-1, 0, 1}) {
        GetCamera().m_styleValue = space;
        tables[space + 1] = kept.emplace_back(Prepare()).mainLut.get();
    }
    EXPECT_EQ(tables[0]->GetNode(9, 29, 16), tables[1]->GetNode(9, 29, 16));
    EXPECT_NE(tables[0]->GetNode(9, 29, 16), tables[2]->GetNode(9, 29, 16));
}

TEST_F(PreparedTables, SetTheNoiseReduction)
{
    GetCamera().m_rawNrParam[23] = 1000; // the threshold pair of red
    GetCamera().m_rawNrParam[19] = 5096;
    const struct
    {
        int gain, edge;
        int level, detailGain, detailLimit;
        int weightAt3048;
    } cases[] = {
        {0, 0, 74, 179, 1000, 512}, // the camera's level, 70, moved by 4 % towards 192
        {100, 100, 74, 0, 1000, 512},
        {-50, -50, 35, 217, 4592, 1024}, // half of the thresholds: 500 and 2548
        {-100, -100, 0, 256, 8184, 1024},
    };
    for (const auto& c : cases) {
        m_settings.nrGain = c.gain;
        m_settings.nrEdge = c.edge;
        const VmRawNrTables tables = Prepare().rawNrTables;
        EXPECT_EQ(tables.noiseLevel[0], c.level) << c.gain;
        EXPECT_EQ(tables.detailGain[0], c.detailGain) << c.edge;
        EXPECT_EQ(tables.detailLimit[0], c.detailLimit) << c.edge;
        EXPECT_EQ(tables.meanWeight[0][3048], c.weightAt3048) << c.gain;
    }

    // Without thresholds from the camera, the lower one is 8184, and the upper one 0 or also 8184.
    m_settings.nrGain = 0;
    EXPECT_EQ(Prepare().rawNrTables.meanWeight[1][8183], 0);
    EXPECT_EQ(Prepare().rawNrTables.meanWeight[1][8184], 1024);
    GetCamera().m_rawNrParam[18] = 8184;
    EXPECT_EQ(Prepare().rawNrTables.meanWeight[1][8184], 0);
    EXPECT_EQ(Prepare().rawNrTables.meanWeight[1][8185], 1024);
}

TEST_F(PreparedTables, KeepACorrectedPictureInItsFrame)
{
    const auto setLens = [this](std::vector<int16_t> green, int16_t red) {
        GetCamera().m_distortionCount = int(green.size());
        GetCamera().m_distortionB.assign(green.size(), red);
        GetCamera().m_distortionC.assign(green.size(), 0);
        GetCamera().m_distortionA = std::move(green);
    };
    EXPECT_EQ(Prepare().distortion.Count(), 0);

    // The factors are the same everywhere. The scale takes back the largest one of the three colours.
    setLens({1638, 1638, 1638}, 0);
    VmDistortionTable table = Prepare().distortion;
    ASSERT_EQ(table.Count(), 3);
    EXPECT_NEAR(table.green[1], 1.1, 1e-4);
    EXPECT_NEAR(table.fillScale, 1 / 1.1, 1e-4);
    setLens({0, 0, 0}, 20972);
    table = Prepare().distortion;
    EXPECT_NEAR(table.red[1], 1.01, 1e-6);
    EXPECT_NEAR(table.fillScale, 1 / 1.01, 1e-6);

    // Growing from 1 to 1.1 at the corner, 360.56 from the centre: the corner itself decides.
    setLens({0, 1638}, 0);
    EXPECT_NEAR(Prepare().distortion.fillScale, 1 / 1.1, 1e-4);

    // No lens has such data: nothing is corrected.
    for (const auto& wild : {std::vector<int16_t>{5}, {-16384, -16384}, {-32768, -32768, -32768}}) {
        setLens(wild, 0);
        EXPECT_EQ(Prepare().distortion.Count(), 0);
    }
}

TEST_F(PreparedTablesThreads, AreSharedByRequestsAtTheSameTime)
{
    std::vector<VmParameter> parameters(6);
    std::vector<VmUserParameter> settings(parameters.size(), m_settings);
    std::vector<std::thread> threads;
    for (size_t i = 0; i < parameters.size(); i++) {
        settings[i].Saturation = int(i % 3) + 40;
        threads.emplace_back([&, i] {
            VmRenderRequest request = m_request;
            request.parameter = &settings[i];
            EXPECT_EQ(parameters[i].Setup(request), VmErrorNone);
            EXPECT_EQ(parameters[i].Prepare(request), VmErrorNone);
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    for (size_t i = 0; i < 3; i++)
        EXPECT_EQ(parameters[i].mainLut, parameters[i + 3].mainLut);
    EXPECT_NE(parameters[0].mainLut, parameters[1].mainLut);
}
