#include "CameraRules.h"

#include <gmock/gmock.h>

using namespace quor_velmic;

TEST(CameraRules, KnowsFirmwareThatForgetsTheFlash)
{
    struct Case
    {
        int modelId;
        const char* software;
        bool isAffected;
    };
    const Case cases[] = {
        {295, "ZOR-3 v1.01", true},     {295, "ZOR-3 v1.03", false},     {295, "ZOR-3 v1", true},
        {295, "ZOR-3 v1.011", false},   {294, "ZOR-3 v1.01", false},     {290, "ZOR-7 v1.30", true},
        {290, "Luvara Ver. 4.0", true}, {290, "Luvara Ver. 4.2", false}, {290, "Luvara", false},
        {285, "ZOR-7 v1.30", false},    {312, "ZOR-7 v1.30", false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(IsFlashBalanceFirmware(c.modelId, c.software), c.isAffected) << c.modelId << c.software;
}

TEST(CameraRules, BalancesShotsWithFlash)
{
    constexpr int16_t flash = 1900;
    constexpr int16_t camera = 1;
    constexpr int16_t asShot = 2;
    struct Case
    {
        const char* name;
        int whiteBalance;
        bool hasVersions;
        int defaultMode;
        int16_t baseCamera, baseAsShot, styleCamera, styleAsShot;
    };
    const Case cases[] = {
        {"saved before", 0, true, 2, flash, flash, flash, flash},
        {"chosen balance", 3, false, 2, camera, flash, 5, flash},
        {"chosen balance, sunset", 3, false, 13, camera, asShot, 5, flash},
        {"automatic", 0, false, 2, camera, camera, camera, camera},
        {"automatic, sunset", 0, false, 13, camera, asShot, flash, flash},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        VmPNX image;
        image.m_defaultColorMode = c.defaultMode;
        Property& base = image.m_baseProperty.emplace();
        base.m_whiteBalancePresets[3] = {flash, 1024, 1500};
        base.m_cameraGains.fill(camera);
        base.m_asShotGains.fill(asShot);
        image.m_properties.resize(2);
        image.m_properties[0].m_colorMode = 13;
        image.m_properties[1].m_colorMode = 2;
        image.m_properties[1].m_cameraGains.fill(5);

        CorrectFlashBalance(c.whiteBalance, c.hasVersions, image);
        EXPECT_EQ(base.m_cameraGains[0], c.baseCamera);
        EXPECT_EQ(base.m_asShotGains[0], c.baseAsShot);
        EXPECT_EQ(image.m_properties[1].m_cameraGains[0], c.styleCamera);
        EXPECT_EQ(image.m_properties[1].m_asShotGains[0], c.styleAsShot);
        EXPECT_EQ(image.m_properties[0].m_asShotGains[0], 0) << "Sunset keeps its own";
    }
}

TEST(CameraRules, CorrectsTheChromaLevelOfSomeCameras)
{
    struct Case
    {
        int modelId;
        const char* cameraModel;
        int level;
        int corrected;
    };
    for (const Case& c : {Case{297, "", 8192, 512}, Case{297, "", 8191, 8191},
                          Case{290, "ZOR-8P II", 8192, 512}, Case{290, "ZOR-8", 8192, 8192}}) {
        Property record;
        record.m_modelId = c.modelId;
        record.m_chromaSuppressLevel[0] = static_cast<int16_t>(c.level);
        CorrectChromaLevel(c.cameraModel, record);
        EXPECT_EQ(record.m_chromaSuppressLevel[0], c.corrected) << c.cameraModel;
    }
}
