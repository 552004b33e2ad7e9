#include "VmDeXCurves.h"

#include "KVDParameter.h"
#include "VmDeXState.h"

#include <array>
#include <gtest/gtest.h>

using namespace quor_velmic;

// Stored pictures look as they did only while these tables stay the same. The numbers come from a second,
// plain implementation of the curves.
TEST(VmDeXCurves, KeepTheLookOfStoredPictures)
{
    constexpr double notGiven = 32767 / 1024.0;
    struct Case
    {
        const char* name;
        double strength, mix, boost, shoulder;
        int kneeIn, kneeOut;
        double ceiling;
        double midLevel, lowShare, highShare;
        std::array<int, 5> base;   // for every 64th level: 1, 8, 16, 32 and 48
        std::array<int, 5> detail; // 0, 1, 8, 16 and 32
    };
    const Case cases[] = {
        {"usual",
         0.4,
         0.5,
         0,
         1,
         2048,
         2048,
         8,
         0.5,
         0.25,
         0.25,
         {304, 2832, 4022, 5515, 7685},
         {644, 608, 708, 502, 344}},
        {"every slider",
         0.2,
         0.3,
         1,
         2,
         1500,
         2000,
         0,
         0.5,
         0.25,
         0.25,
         {364, 3228, 4127, 5350, 7273},
         {1546, 1067, 963, 515, 334}},
        {"details with a curve of their own",
         0.6,
         0.5,
         0,
         1,
         2048,
         2048,
         4,
         0.6,
         0.4,
         0.1,
         {277, 2380, 4004, 5871, 7731},
         {512, 554, 590, 500, 350}},
        {"automatic without values from the camera",
         notGiven,
         notGiven,
         0,
         1,
         2048,
         2048,
         8,
         0.5,
         0.25,
         0.25,
         {439, 4255, 4708, 5822, 7719},
         {512, 878, 1063, 588, 363}},
    };
    for (const auto& c : cases) {
        VmDeXState light;
        light.highMean = 1900;
        light.lowMean = 500;
        light.evHigh = -1.5;
        light.evLow = 2.5;
        light.camera.midLevel = c.midLevel;
        light.camera.lowShare = c.lowShare;
        light.camera.highShare = c.highShare;
        KVDParameter kvd;
        kvd.strength = c.strength;
        kvd.mix = c.mix;
        kvd.detailBoostEv = c.boost;
        kvd.shoulderSlope = c.shoulder;
        kvd.kneeIn = c.kneeIn;
        kvd.kneeOut = c.kneeOut;
        kvd.gainCeiling = c.ceiling;
        kvd.rampLength = 3;
        kvd.rampFloor = 0.5;
        const VmDeXCurves curves(kvd, light);
        constexpr int baseLevels[] = {1, 8, 16, 32, 48}, detailLevels[] = {0, 1, 8, 16, 32};
        for (size_t i = 0; i < c.base.size(); ++i) {
            EXPECT_NEAR(curves.baseLevelTable[baseLevels[i]], c.base[i], 1) << c.name;
            EXPECT_NEAR(curves.detailGainTable[detailLevels[i]], c.detail[i], 1) << c.name;
        }
    }
}
