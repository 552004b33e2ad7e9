#include "KVDParameter.h"

#include "Property.h"
#include "VmUserParameter.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

namespace {

VmUserParameter Choose(int mode, int ankle, int shoulder, int detail)
{
    VmUserParameter settings;
    settings.enableKVD = mode;
    settings.KVDAnkle = ankle;
    settings.KVDShoulder = shoulder;
    settings.KVDShadowDetail = detail;
    return settings;
}

} // namespace

TEST(KVDParameter, FollowsTheSlidersWithoutLevelsFromTheCamera)
{
    const struct
    {
        int ankle, shoulder, detail;
        double strength, slope, boost;
    } cases[] = {{0, 50, 50, 1, 1, 0}, {100, 0, 0, 0, 2.5, -2}, {40, 100, 100, 0.6, 0.01, 1.4}};
    for (const auto& c : cases) {
        const auto kvd = FillKVDParameter(Choose(2, c.ankle, c.shoulder, c.detail), Property());
        EXPECT_NEAR(kvd.strength, c.strength, 1e-9);
        EXPECT_NEAR(kvd.shoulderSlope, c.slope, 1e-9);
        EXPECT_NEAR(kvd.detailBoostEv, c.boost, 1e-9);
        EXPECT_EQ(kvd.gainCeiling, 0);
        EXPECT_EQ(kvd.rampLength, 3);
    }
}

TEST(KVDParameter, BlendsTheCamerasSevenLevels)
{
    Property camera;
    camera.m_dex7909[0] = 1024;
    camera.m_dex7909[17] = 256;
    for (int i = 0; i < 7; ++i) {
        camera.m_dex78F0[i] = int16_t(1024 * i);
        camera.m_dex78F2[i] = 512;
        camera.m_dex78F5[i] = uint8_t(16 * i);
        camera.m_dex78F6[i] = uint8_t(24 * i);
        for (int j = 0; j < 3; ++j)
            camera.m_dex78F3[7 * j + i] = uint16_t(100 * i + j);
    }
    const struct
    {
        int ankle;
        double level;
    } cases[] = {{0, 0}, {5, 0.5}, {10, 1}, {11, 1.05}, {30, 2}, {60, 3.5}, {90, 5}, {98, 5.8}, {100, 6}};
    for (const auto& c : cases) {
        const auto kvd = FillKVDParameter(Choose(2, c.ankle, 50, 50), camera);
        EXPECT_NEAR(kvd.strength, c.level, 1e-9) << c.ankle;
        EXPECT_NEAR(kvd.rampFloor, c.level / 8, 1e-9);
        EXPECT_EQ(kvd.lumaOffset, int(c.level * 3 + 1e-9));
        EXPECT_NEAR(kvd.kneeIn, 100 * c.level, 1);
        EXPECT_NEAR(kvd.kneeTop, 100 * c.level + 2, 1);
        EXPECT_EQ(kvd.detailBoostEv, 0.5);
        EXPECT_EQ(kvd.gainCeiling, 4);
    }
}

TEST(KVDParameter, TakesAutomaticValuesFromTheCamera)
{
    Property camera;
    camera.m_dex7909 = {512, 0, 0, 256, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 2048, 0};
    camera.m_dex791B = {9, 64, 20};
    camera.m_dex791E[2] = 320;

    auto kvd = FillKVDParameter(Choose(1, 0, 0, 0), camera);
    EXPECT_EQ(kvd.strength, 0.5);
    EXPECT_EQ(kvd.mix, 0.25);
    EXPECT_EQ(kvd.kneeIn, 1);
    EXPECT_EQ(kvd.detailBoostEv, 2);
    EXPECT_EQ(kvd.lumaOffset, 2);
    EXPECT_EQ(kvd.gainCeiling, 5);
    EXPECT_EQ(kvd.shoulderSlope, 1);

    camera.m_dex78EC[1] = 1;
    kvd = FillKVDParameter(Choose(1, 0, 0, 0), camera);
    EXPECT_EQ(kvd.strength, 1);
    EXPECT_EQ(kvd.kneeIn, 4);
    EXPECT_EQ(kvd.rampLength, 0);
}
