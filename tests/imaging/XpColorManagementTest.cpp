#include "XpColorManagement.h"
#include "ScratchFolder.h"
#include "XpFile.h"
#include "XpIccProfile.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(ColorProfiles, OfTheProgramHaveTheNamesThatReadersKnow)
{
    const std::pair<const char*, const char*> profiles[] = {
        {"WideGamutRGB.icc", "Wide Gamut RGB"},
        {"Quor_AdobeRGB_1998.icc", "Adobe RGB 1998 (Quor Corporation)"},
        {"Quor_sRGB.icc", "sRGB IEC61966-2.1"},
        {"Quor_PLV_Internal.icc", "Quor Internal"},
    };
    for (const auto& [name, description] : profiles) {
        XpFile file(XpString(LUVARA_RESOURCES "/") + name);
        icc_profile profile;
        ASSERT_EQ(file.Open(XpOpenRead), XpOK) << name;
        ASSERT_EQ(profile.Read(&file), XpOK) << name;
        EXPECT_STREQ(profile.GetDescription(), description);
        EXPECT_EQ(profile.GetHeader().profileSize, file.GetSize()) << name;
    }
}

TEST(ColorProfiles, AreFoundWhereTheDesktopInstallsThem)
{
    const ScratchFolder scratch;
    const XpString own = scratch.Write("data/color/icc/monitors/own.icc", "x");
    const XpString system = scratch.Write("system/color/icc/print.ICM", "x");
    scratch.Write("system/color/icc/readme.txt", "x");
    setenv("XDG_DATA_HOME", scratch / "data", 1);
    setenv("XDG_DATA_DIRS", scratch / "system", 1);
    setenv("HOME", scratch.GetPath(), 1);
    std::vector<XpString> paths{"old"};
    GetColorSyncProfileList(paths);
    EXPECT_EQ(paths, (std::vector<XpString>{own, system}));
}

TEST(BcDisplayColorMatcher, TakesTheChosenProfileOrStandardRGB)
{
    setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1);
    XpString chosen;
    BcDisplayColorMatcher matcher([&] { return chosen; });
    EXPECT_FALSE(matcher.IsReady());
    EXPECT_TRUE(matcher.Initialize());
    EXPECT_STREQ(matcher.GetMonitorProfile(), LUVARA_RESOURCES "/Quor_sRGB.icc");
    chosen = "/profiles/monitor.icc";
    EXPECT_TRUE(matcher.Initialize());
    EXPECT_STREQ(matcher.GetMonitorProfile(), chosen);
}
