#include "VmPNX.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

TEST(VmPNX, OffersTheStylesOfItsFile)
{
    struct Case
    {
        int formatVersion;
        int modelId;
        bool hasRecord;
        bool isOffered;
    };
    const Case cases[] = {
        {0x3200, 262, true, false}, {0x3200, 260, true, true},  {0x3210, 256, false, false},
        {0x3210, 2, false, false},  {0x3230, 320, true, true},  {0x3230, -1, true, true},
        {0x3100, 320, true, false}, {0x3FFF, 320, true, false},
    };
    for (const Case& c : cases) {
        VmPNX image;
        image.m_baseProperty.emplace();
        image.m_formatVersion = c.formatVersion;
        image.m_modelId = c.modelId;
        EXPECT_EQ(image.GetProperty(1) != nullptr, c.hasRecord) << c.formatVersion << " " << c.modelId;
        EXPECT_EQ(image.IsColorModeAvailable(1), c.isOffered) << c.formatVersion << " " << c.modelId;
        EXPECT_FALSE(image.IsColorModeAvailable(9));
    }
}

TEST(VmPNX, GivesAddedVersionsTheDistortionCorrectionOfTheFirst)
{
    struct Case
    {
        int first;
        int added;
        int kept;
    };
    for (const Case& c : {Case{2, 1, 1}, Case{1, 2, 2}, Case{0, 1, 0}, Case{-1, 2, -1}, Case{2, -1, 2}}) {
        VmPNX image;
        VmUserParameter version;
        version.DistortionCorrection = c.first;
        ASSERT_EQ(image.AddVersion(version), 0);
        version.DistortionCorrection = c.added;
        ASSERT_EQ(image.AddVersion(version), 0);
        EXPECT_EQ(image.GetVersion(0)->DistortionCorrection, c.first);
        EXPECT_EQ(image.GetVersion(1)->DistortionCorrection, c.kept) << c.first << " " << c.added;
    }
}

TEST(VmPNX, KeepsTheCurrentVersionWhenAnotherGoes)
{
    struct Case
    {
        int current;
        int removed;
        int then;
        int count;
    };
    for (const Case& c : {Case{2, 2, 1, 2}, Case{2, 0, 1, 2}, Case{0, 0, 0, 2}, Case{1, 2, 1, 2},
                          Case{-1, 0, -1, 2}, Case{1, 3, 1, 3}, Case{1, -1, 1, 3}}) {
        VmPNX image;
        for (int i = 0; i < 3; ++i)
            ASSERT_EQ(image.AddVersion({}), 0);
        EXPECT_EQ(image.SetCurrentVersion(c.current), -1);
        image.RemoveVersion(c.removed);
        EXPECT_EQ(image.GetCurrentVersion(), c.then) << c.current << " " << c.removed;
        EXPECT_EQ(image.GetVersionCount(), c.count);
        EXPECT_EQ(image.GetVersion(c.count), nullptr);
    }
}
