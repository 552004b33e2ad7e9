#include "BcLbFileWatch.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

using Change = BcLbFileWatch::Change;

TEST(BcLbFileWatch, TellsOfAChangeWhenTheFileIsWhole)
{
    const ScratchFolder folder;
    const XpString path = folder.Write("a.JPG", "1");
    BcLbFileWatch watch;
    watch.Start(path);
    EXPECT_EQ(watch.Look(), Change::None);
    for (const char* part : {"12", "123", "1234"}) {
        folder.Write("a.JPG", part);
        EXPECT_EQ(watch.Look(), Change::None) << part;
    }
    EXPECT_EQ(watch.Look(), Change::Outside);
    EXPECT_EQ(watch.Look(), Change::None);

    // A card that was pulled out for a moment.
    std::filesystem::rename(path.c_str(), (folder / "b").c_str());
    EXPECT_EQ(watch.Look(), Change::None);
    EXPECT_EQ(watch.Look(), Change::None);
    std::filesystem::rename((folder / "b").c_str(), path.c_str());
    EXPECT_EQ(watch.Look(), Change::None);
    EXPECT_EQ(watch.Look(), Change::None);
}

TEST(BcLbFileWatch, KnowsTheProgramsOwnWritesForAWhile)
{
    const ScratchFolder folder;
    BcLbFileWatch watch;
    watch.Start(folder.Write("a.JPG", "1"));
    watch.ExpectOwnWrite();
    folder.Write("a.JPG", "12");
    EXPECT_EQ(watch.Look(), Change::None);
    EXPECT_EQ(watch.Look(), Change::OwnWrite);
    folder.Write("a.JPG", "123");
    EXPECT_EQ(watch.Look(), Change::None);
    EXPECT_EQ(watch.Look(), Change::Outside);

    watch.ExpectOwnWrite(); // that leaves no trace
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(watch.Look(), Change::None);
    folder.Write("a.JPG", "1234");
    EXPECT_EQ(watch.Look(), Change::None);
    EXPECT_EQ(watch.Look(), Change::Outside);
}
