#include "XpColorManagement.h"
#include "ScratchFolder.h"
#include "XpFile.h"
#include "XpIccProfile.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sstream>
#include <string>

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

TEST(ColorProfiles, GiveOtherProgramsTheRightColours)
{
    // The lightness of a middle grey, which follows from the profile's curve. White must be 100, and both
    // without colour.
    const std::pair<const char*, double> profiles[] = {
        {"WideGamutRGB.icc", 54.0},
        {"Quor_AdobeRGB_1998.icc", 54.0},
        {"Quor_PLV_Internal.icc", 54.0},
        {"Quor_sRGB.icc", 53.6},
    };
    const ScratchFolder scratch;
    for (const auto& [name, grey] : profiles) {
        const XpString output = scratch / "lab";
        const std::string command =
            std::string("printf '255 255 255\n128 128 128\n' | transicc -n -t1 -o'*Lab' -i\"") +
            LUVARA_RESOURCES "/" + name + "\" > " + output.c_str() + " 2>/dev/null";
        ASSERT_EQ(std::system(command.c_str()), 0) << name;
        std::istringstream lab(ReadWholeFile(output));
        double white[3] = {}, middle[3] = {};
        lab >> white[0] >> white[1] >> white[2] >> middle[0] >> middle[1] >> middle[2];
        EXPECT_NEAR(white[0], 100, 0.01) << name;
        EXPECT_NEAR(middle[0], grey, 0.05) << name;
        for (const double colour : {white[1], white[2], middle[1], middle[2]})
            EXPECT_NEAR(colour, 0, 0.01) << name;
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
