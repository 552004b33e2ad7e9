#include "XpFilePlace.h"

#include "ScratchFolder.h"
#include "XpFileQueries.h"

#include <gtest/gtest.h>

#include <unistd.h>

// Here the disk tells letter cases apart, and a save puts a new file into the place of one link only.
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
        EXPECT_EQ(XpIsSamePlace(XpFollowLinks(file), XpFollowLinks(folder / other)), isSame) << other;
}

// Memory cards don't tell letter cases apart.
TEST(XpFilePlace, KnowsAFileByAllSpellingsThatItsDiskTakes)
{
    const ScratchFolder folder;
    const XpString file = folder.Write("Été/IMG.JPG", "");
    folder.Write("Été/IMG.TIF", "");
    const XpString other = folder / "ÉTÉ/img.jpg";
    EXPECT_EQ(XpIsSamePlace(XpFollowLinks(file), XpFollowLinks(other)), XpIsFile(other));
    EXPECT_EQ(XpIsSamePath(file, other), XpIsFile(other));
}
