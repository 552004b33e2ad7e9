#include "XpFileRemoval.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpDateTime.h"
#include "XpDir.h"
#include "XpFileQueries.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A new user, whose desktop hasn't made a Trash yet.
class TrashTest : public testing::Test
{
protected:
    TrashTest() { setenv("XDG_DATA_HOME", m_home.GetPath(), 1); }
    ~TrashTest() override { unsetenv("XDG_DATA_HOME"); }

    ScratchFolder m_home;
};

std::string NamesIn(const XpString& path, int32_t flags, const char* pattern)
{
    XpDir folder(path);
    std::string names;
    if (folder.BeginEnum(flags, pattern) != XpOK)
        return "unreadable";
    while (const auto entry = folder.GetNextEntry())
        names +=
            std::string(entry->GetFullPath().c_str() + path.GetLength() + 1) + (entry->IsDir() ? "/ " : " ");
    return names;
}

} // namespace

TEST(XpDir, ListsOneLevelByNameAndFilter)
{
    const ScratchFolder folder;
    for (const char* name : {"b.jpg", "C.jpg", "a.jpg", ".hidden", "sub/x.jpg"})
        folder.Write(name, "12345");
    ASSERT_EQ(symlink("sub", folder / "link"), 0);
    const struct
    {
        int32_t flags;
        const char* pattern;
        const char* expected;
    } cases[] = {
        {XpDirEnumDirectories | XpDirEnumFiles, "", ".hidden a.jpg b.jpg C.jpg sub/ "},
        {XpDirEnumDirectories, "", "sub/ "},
        {XpDirEnumFiles | XpDirEnumBegin, "a.", "a.jpg "},
        {XpDirEnumFiles | XpDirEnumEnd, "b.jpg", "b.jpg "},
        {XpDirEnumFiles | XpDirEnumEqual, "a.jp", ""},
    };
    for (const auto& row : cases)
        EXPECT_EQ(NamesIn(folder.GetPath(), row.flags, row.pattern), row.expected);

    ASSERT_EQ(unlink(folder / "link"), 0);
    XpDir dir(folder.GetPath());
    EXPECT_EQ(dir.GetSize(), 25);
    EXPECT_EQ(dir.GetEntryCount(false), 5);
    EXPECT_EQ(dir.GetEntryCount(true), 6);
    EXPECT_TRUE(dir.GetModificationTime() > XpDateTime(0));
    EXPECT_EQ(dir.EndEnum(), XpErrFileNotOpen);
    EXPECT_EQ(XpDir(folder / "missing").BeginEnum(3, ""), XpErrNoMemory);
    EXPECT_EQ(XpDir(folder / "missing").GetSize(), -1);
}

TEST(XpRemoveDirectory, DeletesLinksAndNotWhatTheyLeadTo)
{
    const ScratchFolder folder;
    folder.Write("pictures/a.jpg", "");
    folder.Write("cache/.deep/er/x", "");
    ASSERT_EQ(symlink("../pictures", folder / "cache/link"), 0);
    ASSERT_EQ(symlink("pictures", folder / "link"), 0);

    EXPECT_EQ(XpRemoveDirectory(folder / "cache", false), XpErrFileDirNotEmpty);
    EXPECT_EQ(XpRemoveDirectory(folder / "cache", true), XpOK);
    EXPECT_EQ(XpRemoveDirectory(folder / "link//", true), XpOK);
    EXPECT_EQ(folder.List(), "pictures pictures/a.jpg ");
    EXPECT_EQ(XpRemoveDirectory(folder / "missing", true), XpErrNoMemory);
    EXPECT_EQ(XpRemoveDirectory(folder / "pictures/a.jpg", true), XpErrNoMemory);
}

TEST(XpRemoveFiles, StopsAtTheFirstThatStays)
{
    const ScratchFolder folder;
    const std::vector<XpString> paths = {folder.Write("a", ""), folder / "missing", folder.Write("c", "")};
    EXPECT_EQ(XpRemoveFiles(paths, false), XpErrFileNotFound);
    EXPECT_EQ(folder.List(), "c ");
    EXPECT_EQ(XpRemoveFile(folder.GetPath(), false), XpErrFileDeleteFailed);
    EXPECT_EQ(XpRemoveFiles({}, true), XpOK);
}

TEST_F(TrashTest, KeepsEveryFileUnderAFreeNameWithItsOrigin)
{
    const ScratchFolder folder;
    const char* const names[] = {"one/a b.jpg", "two/a b.jpg", "a b.jpg"};
    std::vector<XpString> paths;
    for (const char* name : names)
        paths.push_back(folder.Write(name, name));
    EXPECT_EQ(XpRemoveFiles(paths, true), XpOK);
    EXPECT_EQ(XpRemoveFile(folder / "one", true), XpOK);
    EXPECT_EQ(XpRemoveFile(folder / "missing", true), XpErrFileDeleteFailed);

    EXPECT_EQ(folder.List(), "two ");
    EXPECT_EQ(m_home.List(), "Trash Trash/files Trash/files/a b(1).jpg Trash/files/a b(2).jpg "
                             "Trash/files/a b.jpg Trash/files/one Trash/info "
                             "Trash/info/a b(1).jpg.trashinfo Trash/info/a b(2).jpg.trashinfo "
                             "Trash/info/a b.jpg.trashinfo Trash/info/one.trashinfo ");
    EXPECT_EQ(ReadWholeFile(m_home / "Trash/files/a b(1).jpg"), names[1]);
    const std::string record = ReadWholeFile(m_home / "Trash/info/a b(1).jpg.trashinfo");
    EXPECT_TRUE(record.starts_with("[Trash Info]\nPath=" + std::string(folder.GetPath()) +
                                   "/two/a%20b.jpg\nDeletionDate=20"))
        << record;
}

TEST_F(TrashTest, LeavesFilesThatItCannotMove)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "picture");
    ASSERT_EQ(chmod(m_home.GetPath(), 0777), 0);
    ASSERT_EQ(chmod(folder.GetPath(), 0555), 0);
    const int result = ChildProcess([&] {
                           ChildProcess::GiveUpRoot();
                           return int(XpRemoveFile(picture, true));
                       }).Wait();
    EXPECT_EQ(result, XpErrFileDeleteFailed);
    EXPECT_EQ(ReadWholeFile(picture), "picture");
    EXPECT_EQ(m_home.List(), "Trash Trash/files Trash/info ");
    EXPECT_TRUE(XpHasTrash(folder.GetPath()));
    EXPECT_FALSE(XpHasTrash("/proc"));
}

TEST_F(TrashTest, TakesNamesOfAnyLength)
{
    const ScratchFolder folder;
    const std::string names[] = {
        std::string(251, 'a') + ".jpg",
        std::string(242, 'a') + ".jpg",                     // differs in what is cut off
        "\xc3\xa9" + std::string(250, 'b') + ".a",          // cut at an odd place
        "x" + std::string(82, '.') + std::string(160, 'c'), // no extension to keep
        [] {
            std::string accents;
            for (int i = 0; i < 127; ++i)
                accents += "\xc3\xa9";
            return accents;
        }(),
    };
    for (const std::string& name : names) {
        EXPECT_EQ(XpRemoveFile(folder.Write(name.c_str(), name), true), XpOK) << name;
        EXPECT_FALSE(XpIsFile(folder / name.c_str()));
    }
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator((m_home / "Trash/files").c_str())) {
        const std::string name = entry.path().filename();
        const std::string record = ReadWholeFile(m_home / ("Trash/info/" + name + ".trashinfo").c_str());
        // The record tells the whole name, and the file has a valid one.
        EXPECT_GT(record.size(), ReadWholeFile(entry.path().c_str()).size()) << name;
        EXPECT_NE(name.back() & 0xC0, 0xC0) << name;
        ++count;
    }
    EXPECT_EQ(count, std::ssize(names));
}

TEST_F(TrashTest, MayBeALinkToAnotherPlace)
{
    const ScratchFolder folder;
    const ScratchFolder place;
    ASSERT_EQ(symlink(place.GetPath(), m_home / "Trash"), 0);
    EXPECT_EQ(XpRemoveFile(folder.Write("a.jpg", "picture"), true), XpOK);
    EXPECT_EQ(ReadWholeFile(place / "files/a.jpg"), "picture");
}

TEST_F(TrashTest, UsesThatOfTheVolume)
{
    const ScratchFolder card("/dev/shm");
    struct stat home;
    struct stat other;
    struct stat above;
    ASSERT_EQ(stat(m_home.GetPath(), &home), 0);
    ASSERT_EQ(stat(card.GetPath(), &other), 0);
    ASSERT_EQ(stat("/dev", &above), 0);
    if (home.st_dev == other.st_dev || above.st_dev == other.st_dev)
        GTEST_SKIP() << "/dev/shm is no volume of its own here";
    const XpString trash = "/dev/shm/.Trash-" + XpString(std::to_string(geteuid()).c_str());
    const bool wasThere = XpIsDirectory(trash);
    const XpString name = XpString(card.GetPath().c_str() + std::string("/dev/shm/").size()) + ".jpg";
    const XpString picture = card.Write("x", "picture");
    const XpString unique = "/dev/shm/" + name;
    ASSERT_EQ(rename(picture, unique), 0);

    EXPECT_EQ(XpRemoveFile(unique, true), XpOK);
    EXPECT_EQ(ReadWholeFile(trash + "/files/" + name), "picture");
    EXPECT_TRUE(ReadWholeFile(trash + "/info/" + name + ".trashinfo")
                    .starts_with("[Trash Info]\nPath=" + std::string(name) + "\n"));
    if (wasThere) {
        unlink(trash + "/files/" + name);
        unlink(trash + "/info/" + name + ".trashinfo");
    } else {
        EXPECT_EQ(XpRemoveDirectory(trash, true), XpOK);
    }
}
