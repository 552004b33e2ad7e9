#include "XpFilePlace.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpFileQueries.h"

#include <gtest/gtest.h>

#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

// This disk makes a difference between letter cases. Hard links are files of their own, since a save replaces
// only one of them.
TEST(XpFilePlace, TellsFilesApartThatAreNotOne)
{
    const ScratchFolder folder;
    const XpString file = folder.Write("a/IMG.JPG", "");
    folder.Write("a/img.jpg", "");
    ASSERT_EQ(link(file, folder / "a/Img.jpg"), 0);
    ASSERT_EQ(symlink("a", folder / "link"), 0);
    const std::pair<const char*, bool> cases[] = {
        {"link/IMG.JPG", true}, {"a/img.jpg", false}, {"a/Img.jpg", false},
        {"a/IMG.jpg", false},   {"A/IMG.JPG", false},
    };
    for (const auto& [other, isSame] : cases)
        EXPECT_EQ(XpIsSamePlace(XpFilePlace(file), XpFilePlace(folder / other)), isSame) << other;
}

// Memory cards don't tell letter cases apart.
TEST(XpFilePlace, KnowsAFileByAllSpellingsThatItsDiskTakes)
{
    const ScratchFolder folder;
    const XpString file = folder.Write("Été/IMG.JPG", "");
    folder.Write("Été/IMG.TIF", "");
    const XpString other = folder / "ÉTÉ/img.jpg";
    EXPECT_EQ(XpIsSamePlace(XpFilePlace(file), XpFilePlace(other)), XpIsFile(other));
    EXPECT_EQ(XpIsSamePath(file, other), XpIsFile(other));
}

TEST(XpFilePlace, KnowsAFileInAFolderThatIsMountedTwice)
{
    const ScratchFolder folder;
    const XpString file = folder.Write("a/IMG.JPG", "");
    const XpString other = folder.Write("b/IMG.JPG", "");
    const XpString beside = folder.Write("a/other.JPG", "");
    constexpr int refused = 2; // the answer of systems where only root may mount
    ChildProcess child([&] {
        if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0 ||
            mount(folder / "a", folder / "b", nullptr, MS_BIND, nullptr) != 0)
            return refused;
        const XpFilePlace place(other);
        return int(XpIsSamePlace(XpFilePlace(file), place) && !XpIsSamePlace(XpFilePlace(beside), place));
    });
    const int result = child.Wait();
    if (result == refused)
        GTEST_SKIP() << "only root may mount folders here";
    EXPECT_EQ(result, 1);
}

TEST(XpFilePlace, TellsCardsApartThatWereExchanged)
{
    const ScratchFolder folder;
    XpFilePlace former(folder.Write("card/IMG.JPG", ""));
    const XpFilePlace present(folder.Write("other card/IMG.JPG", ""));
    former.folder = present.folder; // each card may give its folders the same numbers
    EXPECT_FALSE(XpIsSamePlace(former, present));
}
