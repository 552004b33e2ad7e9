#include "XpStandardFolders.h"

#include "ScratchFolder.h"
#include "XpLocale.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A home folder of its own, and a desktop that names no folders.
class StandardFolders : public testing::Test
{
protected:
    StandardFolders()
    {
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "LUVARA_RESOURCES"})
            unsetenv(name);
        setenv("HOME", m_home.GetPath(), 1);
    }

    ScratchFolder m_home;
};

} // namespace

TEST_F(StandardFolders, FollowTheDesktop)
{
    m_home.Write(".config/user-dirs.dirs", "# comment\n"
                                           "XDG_PICTURES_DIR=\"$HOME/Bilder \\\"neu\\\"\"\n"
                                           "XDG_MUSIC_DIR=\"/media/music/\"\n"
                                           "XDG_VIDEOS_DIR=\"relative\"\n");
    const XpString home = m_home.GetPath();
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderPictures, false), home + "/Bilder \"neu\"");
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderMusic, false), "/media/music");
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderMovies, false), home + "/Movies");
    EXPECT_EQ(XpGetSpecialFolder(7, false), home);
    EXPECT_EQ(XpGetPreferencePath(false), home + "/.config/Luvara");
    EXPECT_EQ(m_home.List(), ".config .config/user-dirs.dirs ");

    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderDesktop, true), home + "/Desktop");
    EXPECT_EQ(XpGetSettingsFolder(), home + "/Luvara/Settings");
    EXPECT_EQ(XpGetPreferencePath(true), home + "/.config/Luvara");
    EXPECT_EQ(m_home.List(), ".config .config/Luvara .config/user-dirs.dirs Desktop Luvara Luvara/Settings ");
    m_home.Write("Movies", "in the way");
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderMovies, true), "");
}

TEST_F(StandardFolders, AreWhereTypedPathsBegin)
{
    const std::pair<const char*, XpString> cases[] = {
        {"Web", "/pictures/Alps/Web"},
        {"./Web//small/", "/pictures/Alps/Web/small"},
        {"../Web", "/pictures/Web"},
        {"/Web", "/Web"},
        {"~/Web", m_home / "Web"},
        {"~", m_home.GetPath()},
        {"~Web", "/pictures/Alps/~Web"},
        {"/", "/"},
        {"", ""},
    };
    for (const auto& [typed, path] : cases)
        EXPECT_EQ(XpToFullPath(typed, "/pictures/Alps"), path) << typed;
}

TEST_F(StandardFolders, KeepTemporaryFilesFromOtherUsers)
{
    const XpString folder = XpGetSpecialFolder(XpSpecialFolderTemporary, false);
    EXPECT_EQ(folder, m_home / ".cache/luvara/tmp");
    ASSERT_EQ(chmod(folder, 0777), 0);
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderTemporary, true), folder);
    struct stat status;
    ASSERT_EQ(stat(folder, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);

    if (geteuid() != 0)
        GTEST_SKIP() << "only root can give a folder away";
    ASSERT_EQ(chown(folder, 1234, 1234), 0);
    EXPECT_EQ(XpGetSpecialFolder(XpSpecialFolderTemporary, true), "");
}

TEST_F(StandardFolders, FindResourcesInTheUsersLanguage)
{
    for (const char* name : {"resources/Strings.xml", "resources/de/Strings.xml", "resources/en/Help.html",
                             "resources/de/Help.html"})
        m_home.Write(name, "");
    setenv("LUVARA_RESOURCES", m_home / "resources", 1);
    const XpLocale before = XpGetLocale();
    XpLocale locale = before;
    locale.language = "de";
    XpSetLocale(locale);
    EXPECT_EQ(XpGetResourcePath("Help.html"), m_home / "resources/de/Help.html");
    EXPECT_EQ(XpGetResourcePath("Strings.xml"), m_home / "resources/de/Strings.xml");
    locale.language = "ja";
    XpSetLocale(locale);
    EXPECT_EQ(XpGetResourcePath("Help.html"), m_home / "resources/en/Help.html");
    EXPECT_EQ(XpGetResourcePath("Strings.xml"), m_home / "resources/Strings.xml");
    EXPECT_EQ(XpGetResourcePath("missing"), "");
    EXPECT_EQ(XpGetResourcePath(""), "");
    XpSetLocale(before);
}
