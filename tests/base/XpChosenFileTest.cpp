#include "XpChosenFile.h"

#include "ScratchFolder.h"
#include "XpFileQueries.h"
#include "XpFileRevision.h"

#include <gtest/gtest.h>

#include <cstdio>

TEST(XpChosenFile, IsThereUntilAnotherFolderTakesItsPlace)
{
    const ScratchFolder folder;
    const XpString path = folder.Write("card/a.jpg", "picture");
    folder.Write("other card/a.jpg", "picture");
    const XpChosenFile file(path, XpGetFolderMark(folder / "card"));
    EXPECT_TRUE(file.IsThere());
    ASSERT_EQ(rename(folder.Write("card/new", "edited"), path), 0); // as many programs save
    EXPECT_TRUE(file.IsThere());

    const XpString revision = XpGetFileRevision(path);
    folder.SwapFolders("card", "other card");
    EXPECT_FALSE(file.IsThere());
    EXPECT_TRUE(XpChosenFile(path).IsThere()) << "whatever lies there";
    EXPECT_FALSE(XpIsOwnChange(revision, XpGetFileRevision(path)));
    folder.SwapFolders("card", "other card");
    EXPECT_TRUE(file.IsThere());
    remove(path);
    EXPECT_FALSE(file.IsThere());
}
