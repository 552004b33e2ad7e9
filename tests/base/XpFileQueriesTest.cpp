#include "XpFileQueries.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpFileRemoval.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

TEST(XpFileQueries, TellFilesFromFoldersThroughLinks)
{
    const ScratchFolder folder;
    folder.Write("sub/a.jpg", "");
    ASSERT_EQ(symlink("sub", folder / "link"), 0);
    ASSERT_EQ(symlink("nothing", folder / "lost"), 0);
    const struct
    {
        const char* name;
        bool isFile;
        bool isDirectory;
    } cases[] = {{"sub/a.jpg", true, false},  {"sub", false, true},   {"link", false, true},
                 {"link/a.jpg", true, false}, {"lost", false, false}, {"missing", false, false}};
    for (const auto& row : cases) {
        EXPECT_EQ(XpIsFile(folder / row.name), row.isFile) << row.name;
        EXPECT_EQ(XpIsDirectory(folder / row.name), row.isDirectory) << row.name;
    }
    EXPECT_FALSE(XpIsFile(""));
    EXPECT_TRUE(XpIsSamePath(folder / "sub/a.jpg", folder / "link/a.jpg"));
    EXPECT_FALSE(XpIsSamePath(folder / "sub", folder / "missing"));
    EXPECT_FALSE(XpIsFatVolume(folder.GetPath()));
}

TEST(XpFileQueries, AnswerForTheUserWhoAsks)
{
    const ScratchFolder folder;
    const struct
    {
        const char* name;
        mode_t permissions;
        bool readOnly;
        bool readable;
        bool canUpdate;
    } cases[] = {{"open", 0666, false, true, true},
                 {"shown", 0444, true, true, false},
                 {"private", 0000, false, false, false}};
    for (const auto& row : cases) {
        const XpString path = folder.Write(row.name, "content");
        ASSERT_EQ(chmod(path, row.permissions), 0);
        const int answers = ChildProcess([&] {
                                ChildProcess::GiveUpRoot();
                                return XpIsPathReadOnly(path) | XpIsFileReadable(path) << 1 |
                                       XpCanUpdateFile(path) << 2 | XpIsFileWritable(path) << 3;
                            }).Wait();
        EXPECT_EQ(answers, row.readOnly | row.readable << 1 | row.canUpdate << 2 | row.canUpdate << 3)
            << row.name;
        EXPECT_TRUE(!row.readOnly || (XpIsPathReadOnly(path) && !XpCanUpdateFile(path))) << "as root";
    }
}

TEST(XpIsDirectoryWritable, LeavesTheFolderAsItIs)
{
    const ScratchFolder folder;
    const timespec times[] = {{1000, 0}, {1000, 0}};
    ASSERT_EQ(utimensat(-1, folder.GetPath(), times, 0), 0);
    EXPECT_TRUE(XpIsDirectoryWritable(folder.GetPath()));
    EXPECT_TRUE(XpIsFileWritable(folder / "new"));
    struct stat status;
    ASSERT_EQ(stat(folder.GetPath(), &status), 0);
    EXPECT_EQ(status.st_mtim.tv_sec, 1000);
    EXPECT_EQ(folder.List(), "");
    EXPECT_FALSE(XpIsDirectoryWritable(folder / "missing"));
    ASSERT_EQ(chmod(folder.GetPath(), 0555), 0);
    const int locked = ChildProcess([&] {
                           ChildProcess::GiveUpRoot();
                           return int(XpIsDirectoryWritable(folder.GetPath()));
                       }).Wait();
    EXPECT_EQ(locked, 0);
}

TEST(XpMakeDirectories, MakesWhatIsMissing)
{
    const ScratchFolder folder;
    EXPECT_EQ(XpMakeDirectories(folder / "a/b/c"), XpOK);
    EXPECT_EQ(XpMakeDirectories(folder / "a/b/c"), XpErrFileExists);
    EXPECT_EQ(XpMakeDirectories(folder / "x/"), XpErrFileExists); // although it was made just now
    EXPECT_EQ(XpMakeDirectories("rel/dir"), XpErrFileMakeDir);
    EXPECT_EQ(XpMakeDirectory(folder / "no/d"), XpErrFilePathNotFound);
    const XpString file = folder.Write("file", "kept");
    EXPECT_EQ(XpMakeDirectories(folder / "file/d"), XpErrFilePathNotFound);
    EXPECT_EQ(XpCreateEmptyFile(file), XpErrFileExists);
    EXPECT_EQ(ReadWholeFile(file), "kept");
    EXPECT_EQ(folder.List(), "a a/b a/b/c file x ");
}
