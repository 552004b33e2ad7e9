#include "CommandLine.h"

#include "ScratchFolder.h"
#include "Texts.h"

#include <filesystem>
#include <gtest/gtest.h>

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
