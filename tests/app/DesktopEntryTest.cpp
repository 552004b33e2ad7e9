#include "DesktopEntry.h"

#include "BfConfiguration.h"
#include "ScratchFolder.h"
#include "XpFileQueries.h"

#include <gmock/gmock.h>

#include <cstdlib>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A desktop with the user's applications in one folder and the system's in another.
class Desktop : public testing::Test
{
protected:
    Desktop()
    {
        setenv("HOME", m_folder.GetPath(), 1);
        setenv("XDG_CONFIG_HOME", m_folder / "config", 1);
        setenv("XDG_DATA_HOME", m_folder / "user", 1);
        setenv("XDG_DATA_DIRS", m_folder / "system", 1);
    }

    XpString Install(const char* name, const std::string& lines) const
    {
        return m_folder.Write(name, "[Desktop Entry]\nType=Application\n" + lines +
                                        "\n[Desktop Action new]\nName=New window\nExec=false\n");
    }

    ScratchFolder m_folder;
};

std::string MakeEditor(const char* name)
{
    return std::string("Name=") + name +
           "\nExec=true %F\nCategories=Graphics;RasterGraphics;\nMimeType=image/png;image/tiff;\n";
}

std::vector<std::string> ToTexts(const std::vector<XpString>& words)
{
    return {words.begin(), words.end()};
}

std::vector<std::string> GetNames(const std::vector<DesktopEntry>& entries)
{
    std::vector<std::string> names;
    for (const DesktopEntry& entry : entries)
        names.emplace_back(entry.name);
    return names;
}

} // namespace

TEST_F(Desktop, StartsApplicationsAsTheyAskForIt)
{
    struct Case
    {
        const char* exec;
        std::vector<std::string> command;
    };
    const char* const file = "/a/100% \"new\"; ls.tif";
    const Case cases[] = {
        {"true %F", {"true", file}},
        {"true  --open=%f --", {"true", std::string("--open=") + file, "--"}},
        {"true %u", {"true", "file:///a/100%25%20%22new%22%3B%20ls.tif"}},
        {"true", {"true", file}},
        {R"("true" "two words" "a \\"quote\\"" %f)", {"true", "two words", "a \"quote\"", file}},
        {"true %i %c %m %% %f", {"true", "--icon", "paint", "Paint", "%", file}},
        {R"(sh -c "a %f '%f' \\"$(b \\"%f\\")\\"")",
         {"sh", "-c",
          std::string("a '") + file + "' '" + file + "' \"$(b \"/a/100% \\\"new\\\"; ls.tif\")\""}},
        {R"(sh -c "a \\"\\`b %f\\`\\"")", {"sh", "-c", std::string("a \"`b '") + file + "'`\""}},
    };
    for (const Case& c : cases) {
        const XpString entry =
            Install("paint.desktop", std::string("Name=Paint\nIcon=paint\nExec=") + c.exec);
        EXPECT_EQ(ToTexts(MakeStartCommands(entry, {file}).at(0)), c.command) << c.exec;
    }
}

TEST_F(Desktop, StartsApplicationsOnceForAllFilesIfTheyTakeThem)
{
    const std::pair<const char*, const char*> cases[] = {
        {"true %F", "true /a.tif /b.tif;"},
        {"true %U", "true file:///a.tif file:///b.tif;"},
        {"true %f", "true /a.tif;true /b.tif;"},
        {"true", "true /a.tif;true /b.tif;"},
    };
    for (const auto& [exec, expected] : cases) {
        const XpString entry = Install("paint.desktop", std::string("Name=Paint\nExec=") + exec);
        std::string started;
        for (const std::vector<XpString>& command : MakeStartCommands(entry, {"/a.tif", "/b.tif"})) {
            for (const XpString& word : command)
                started += (started.empty() || started.back() == ';' ? "" : " ") + std::string(word);
            started += ';';
        }
        EXPECT_EQ(started, expected);
    }
}

TEST_F(Desktop, StartsNothingElse)
{
    const XpString script = m_folder.Write("script", "#!/bin/sh\n");
    const XpString cases[] = {
        Install("gone.desktop", "Name=Gone\nExec=/no/such/program %f"),
        Install("shell.desktop", "Name=Terminal\nExec=true %f\nTerminal=true"),
        Install("hidden.desktop", "Name=Removed\nExec=true %f\nHidden=true"),
        m_folder / "missing.desktop",
        script, // not executable
        "true", // not a path
        m_folder.GetPath(),
        "",
    };
    for (const XpString& program : cases)
        EXPECT_THAT(MakeStartCommands(program, {"/a.tif"}), IsEmpty()) << program.c_str();
    EXPECT_THAT(ToTexts(MakeStartCommands("/bin/true", {"/a.tif"}).at(0)),
                ElementsAre("/bin/true", "/a.tif"));
}

TEST_F(Desktop, ListsWhatOpensPictures)
{
    Install("system/applications/paint.desktop", MakeEditor("paint"));
    Install("system/applications/suite/photo.desktop", MakeEditor("Photo"));
    Install("system/applications/old.desktop", MakeEditor("Old"));
    Install("user/applications/old.desktop", MakeEditor("Old") + "Hidden=true");
    Install("user/applications/player.desktop", "Name=Player\nExec=true %F\nMimeType=video/mp4;");
    Install("user/applications/viewer.desktop", "Name=Viewer\nExec=true %F\nMimeType=image/jpeg;");
    Install("user/applications/helper.desktop", MakeEditor("Helper") + "NoDisplay=true");
    Install("user/applications/luvara.desktop", MakeEditor("Luvara"));
    EXPECT_THAT(GetNames(DesktopEntry::FindPictureApplications()), ElementsAre("paint", "Photo", "Viewer"));
}

TEST_F(Desktop, RegistersInstalledEditorsOnce)
{
    for (const char* name : {"A", "B", "C", "D"})
        Install(("system/applications/" + std::string(name) + ".desktop").c_str(), MakeEditor(name));
    Install("system/applications/0.desktop", "Name=0 Viewer\nExec=true %F\nMimeType=image/tiff;");
    BfConfiguration configuration;
    EXPECT_TRUE(RegisterInstalledEditors(configuration));
    ASSERT_EQ(configuration.GetRegisteredApplicationCount(), 3);
    EXPECT_EQ(configuration.GetRegisteredApplication(0)->GetName(), "A");
    EXPECT_TRUE(XpIsFile(configuration.GetRegisteredApplication(0)->GetPath()));

    configuration.ClearRegisteredApplications();
    EXPECT_FALSE(RegisterInstalledEditors(configuration));
    EXPECT_EQ(configuration.GetRegisteredApplicationCount(), 0);
}
