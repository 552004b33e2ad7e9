#include "XpFolderWatch.h"

#include "ScratchFolder.h"
#include "XpTempFile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

namespace {

namespace fs = std::filesystem;

std::string Join(const std::optional<XpFolderWatch::Changes>& changes)
{
    std::string names;
    for (const XpString& name : changes ? changes->names : std::set<XpString>())
        names += name + " ";
    return names;
}

} // namespace

TEST(XpFolderWatch, TellsWhatHasChanged)
{
    const ScratchFolder home;
    for (const char* name : {"folder/a", "folder/b", "folder/c", "folder/h", "folder/inner/d", "e"})
        home.Write(name, "");
    const std::stop_source stop;
    const fs::path folder = (home / "folder").c_str();
    XpFolderWatch watch(folder.c_str());
    (void)home.Write("folder/a", "more");
    fs::rename(folder / "b", folder / "f");
    fs::remove(folder / "c");
    fs::rename((home / "e").c_str(), folder / "e");
    fs::permissions(folder / "h", fs::perms::owner_read);
    fs::create_symlink("a", folder / "i");
    fs::create_hard_link(folder / "a", folder / "j");
    const std::ofstream unfinished(folder / "k");
    fs::permissions(folder, fs::perms::owner_all);
    (void)home.Write("folder/inner/d", "more");
    EXPECT_EQ(Join(watch.Wait(stop.get_token())), "a b c e f h i j ");
    // XpWriteWholeFile must not link a finished file into the folder: it would pass for one that is still
    // being written.
    EXPECT_EQ(XpWriteWholeFile(home / "folder/g", "new"), XpOK);
    const auto written = watch.Wait(stop.get_token());
    EXPECT_TRUE(written && written->names.contains("g"));

    EXPECT_FALSE(written->mustReadAgain);
}

TEST(XpFolderWatch, TellsWhenTheFolderGoesAndComes)
{
    const ScratchFolder home;
    home.Write("a/b/c/file", "");
    home.Write("a/b/other/file", "");
    const fs::path root = home.GetPath().c_str();
    struct Case
    {
        const char* name;
        std::vector<std::pair<const char*, const char*>> moves;
    };
    const Case cases[] = {
        {"goes", {{"a/b/c", "d"}}},
        {"comes", {{"d", "a/b/c"}}},
        {"goes with another above it", {{"a", "e"}}},
        {"comes step by step", {{"e/b/c", "d"}, {"e", "a"}, {"d", "a/b/c"}}},
        {"is exchanged", {{"a/b/c", "d"}, {"a/b/other", "a/b/c"}}},
    };
    for (const Case& each : cases) {
        const std::stop_source stop;
        XpFolderWatch watch(home / "a/b/c");
        for (const auto& [from, to] : each.moves)
            fs::rename(root / from, root / to);
        const auto changes = watch.Wait(stop.get_token());
        EXPECT_TRUE(changes && changes->mustReadAgain) << each.name;
        EXPECT_FALSE(watch.Wait(stop.get_token())) << each.name;
    }
}

TEST(XpFolderWatchThreads, EndsWhenItIsTold)
{
    const ScratchFolder folder;
    std::jthread watcher([&](const std::stop_token& stop) {
        XpFolderWatch watch(folder.GetPath());
        EXPECT_FALSE(watch.Wait(stop));
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(10)); // it may wait already
}
