#include "CommandLine.h"

#include "ScratchFolder.h"
#include "Texts.h"

#include <filesystem>
#include <gmock/gmock.h>

TEST(CommandLine, NamesFilesAsShellsAndDesktopsDo)
{
    const ScratchFolder folder;
    const XpString here = folder / "caf\xE9";
    std::filesystem::create_directory(here.c_str());
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(here.c_str());
    struct Case
    {
        const char* argument;
        XpString path;
    };
    const Case cases[] = {
        {"a.jpg", here + "/a.jpg"},
        {"../\xE9.jpg", folder / "\xE9.jpg"},
        {"/b/./50%25.jpg", "/b/50%25.jpg"},
        {"/b/caf\xE9.jpg", "/b/caf\xE9.jpg"},
        {"file:///b/caf%E9%20\xC3\xA9.jpg", "/b/caf\xE9 \xC3\xA9.jpg"},
        {"file://localhost/b/c.jpg", "/b/c.jpg"},
    };
    for (const Case& c : cases) {
        const char* const arguments[] = {"luvara", c.argument};
        const QStringList paths = GetPaths(2, arguments);
        ASSERT_EQ(paths.size(), 1);
        EXPECT_EQ(ToXpString(paths.front()), c.path);
    }
    std::filesystem::current_path(former);
}

TEST(CommandLine, PrefersX11WhereTheUserWantsNothingElse)
{
    const ScratchFolder folder;
    folder.Write("-style", "");
    const std::filesystem::path formerFolder = std::filesystem::current_path();
    std::filesystem::current_path(folder.GetPath().c_str());
    const char* const names[] = {"DISPLAY", "QT_QPA_PLATFORM"};
    const QByteArray former[] = {qgetenv(names[0]), qgetenv(names[1])};
    const struct
    {
        const char* display;
        const char* wanted;
        std::vector<std::string> expected;
    } cases[] = {
        {":0", "", {"luvara", "-platform", "xcb;wayland", "-platform", "wayland", "./-style"}},
        {"", "", {"luvara", "-platform", "wayland", "./-style"}},
        {":0", "wayland", {"luvara", "-platform", "wayland", "./-style"}},
    };
    std::string own[] = {"luvara", "-platform", "wayland", "-style"};
    char* arguments[] = {own[0].data(), own[1].data(), own[2].data(), own[3].data(), nullptr};
    for (const auto& each : cases) {
        qputenv(names[0], each.display);
        qputenv(names[1], each.wanted);
        std::vector<char*> all = PreferX11(4, arguments);
        EXPECT_EQ(all.back(), nullptr);
        all.pop_back();
        EXPECT_THAT(all, testing::ElementsAreArray(each.expected)) << each.display << each.wanted;
    }
    for (int i = 0; i < 2; ++i)
        qputenv(names[i], former[i]);
    std::filesystem::current_path(formerFolder);
}
