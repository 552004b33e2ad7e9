#include "XpFileTransfer.h"

#include "ChildProcess.h"
#include "Descriptor.h"
#include "DesktopVolume.h"
#include "FileServer.h"
#include "ScratchFolder.h"
#include "XpClaim.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpTempFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <grp.h>
#include <optional>
#include <sched.h>
#include <semaphore>
#include <sys/inotify.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

// Set by tests that watch the disk: called with each open file that is to be flushed, and returns 0 or the
// error that fsync shall give.
static std::function<int(int file)> flushObserver;

extern "C" int fsync(int file)
{
    errno = flushObserver ? flushObserver(file) : 0;
    return errno == 0 ? int(syscall(SYS_fsync, file)) : -1;
}

namespace {

struct stat StatusOf(const XpString& path)
{
    struct stat status = {};
    EXPECT_EQ(lstat(path, &status), 0) << path.c_str();
    return status;
}

mode_t PermissionsOf(const XpString& path)
{
    return StatusOf(path).st_mode & 0777;
}

// Does the work as another user, which only root can do.
int RunAs(uid_t user, gid_t group, gid_t otherGroup, const std::function<int()>& work)
{
    return ChildProcess(
               [&] { return setgroups(1, &otherGroup) || setgid(group) || setuid(user) ? -1 : work(); })
        .Wait();
}

int FindRights(const XpString& path)
{
    return (access(path, R_OK) == 0 ? R_OK : 0) | (access(path, W_OK) == 0 ? W_OK : 0);
}

// A folder on another volume than the usual ones, if this machine has one.
class OtherVolume : public testing::Test
{
protected:
    void SetUp() override
    {
        if (StatusOf(m_here.GetPath()).st_dev == StatusOf(m_there.GetPath()).st_dev)
            GTEST_SKIP() << "only one volume here";
    }

    ScratchFolder m_here;
    ScratchFolder m_there{"/dev/shm"};
};

} // namespace

TEST(XpReplaceFile, KeepsThePermissionsAndLinksOfTheTarget)
{
    const ScratchFolder folder;
    const XpString target = folder.Write("real/a.pnx", "old");
    ASSERT_EQ(chmod(target, 0664), 0);
    ASSERT_EQ(symlink("real/a.pnx", folder / "link.pnx"), 0);
    XpFile temporary(folder / "tmp");
    ASSERT_EQ(temporary.Open(XpOpenWrite | XpOpenOwn), XpOK);
    ASSERT_EQ(temporary.Close(), XpOK);
    EXPECT_EQ(PermissionsOf(temporary.GetPath()), 0600u);

    EXPECT_EQ(XpReplaceFile(temporary.GetPath(), folder / "link.pnx"), XpOK);
    EXPECT_EQ(folder.List(), "link.pnx real real/a.pnx ");
    EXPECT_TRUE(S_ISLNK(StatusOf(folder / "link.pnx").st_mode));
    EXPECT_EQ(ReadWholeFile(target), "");
    EXPECT_EQ(PermissionsOf(target), 0664u);
}

// The desktop attaches tags and ratings to files, and the system the rights of single users.
TEST(XpFileTransfer, KeepsWhatIsAttachedToAFile)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "old");
    // Everybody may read, and the owner and user 1234 may also write. Such a list begins with its version;
    // each entry has a kind, rights and the number of a user or group.
    constexpr int16_t rights[] = {2, 0,  1,  6,  -1, -1, 2,  6,  1234, 0,  4,
                                  4, -1, -1, 16, 6,  -1, -1, 32, 4,    -1, -1};
    if (setxattr(picture, "user.xdg.tags", "Sunset", 6, 0) != 0 ||
        setxattr(picture, "system.posix_acl_access", rights, sizeof(rights), 0) != 0)
        GTEST_SKIP() << "this volume keeps no attributes";
    const auto expectKept = [&](const XpString& path) {
        std::array<char, 100> value{};
        EXPECT_EQ(getxattr(path, "user.xdg.tags", value.data(), value.size()), 6) << path.c_str();
        EXPECT_STREQ(value.data(), "Sunset");
        ASSERT_EQ(getxattr(path, "system.posix_acl_access", value.data(), value.size()),
                  ssize_t(sizeof(rights)));
        EXPECT_EQ(std::memcmp(value.data(), rights, sizeof(rights)), 0);
        EXPECT_EQ(PermissionsOf(path), 0664u);
    };
    expectKept(picture);
    ASSERT_EQ(XpCopyPath(picture, folder / "b.jpg"), XpOK);
    expectKept(folder / "b.jpg");
    ASSERT_EQ(XpReplaceFile(folder.Write("new", "new"), picture), XpOK);
    expectKept(picture);
    EXPECT_EQ(ReadWholeFile(picture), "new");
}

// Families and studios share folders with lists of rights, which hold for all that is made there.
TEST(XpFileTransfer, GivesNewFilesTheRightsOfASharedFolder)
{
    const ScratchFolder folder;
    const ScratchFolder card;
    // The owner and user 1234 may do all, the group may only read, and others nothing.
    constexpr int16_t rights[] = {2, 0,  1,  7,  -1, -1, 2,  7,  1234, 0,  4,
                                  5, -1, -1, 16, 7,  -1, -1, 32, 0,    -1, -1};
    if (setxattr(folder.GetPath(), "system.posix_acl_default", rights, sizeof(rights), 0) != 0)
        GTEST_SKIP() << "this volume keeps no such lists";
    const auto rightsOf = [&](const char* name) {
        std::string list(100, '\0');
        EXPECT_GT(getxattr(folder / name, "system.posix_acl_access", list.data(), list.size()), 0) << name;
        return list;
    };
    // Compares the rights with those that the system itself gives to a new file.
    const auto expect = [&](const char* name, mode_t permissions) {
        ASSERT_EQ(close(open(folder / "other", O_WRONLY | O_CREAT | O_EXCL, permissions)), 0);
        EXPECT_TRUE(rightsOf(name) == rightsOf("other")) << name;
        ASSERT_EQ(unlink(folder / "other"), 0);
    };
    EXPECT_EQ(XpWriteWholeFile(folder / "labels.xml", "new"), XpOK);
    expect("labels.xml", 0666);
    EXPECT_EQ(XpMakeDirectory(folder / "developed"), XpOK);
    expect("developed", 0777);
    for (const auto& [name, permissions] : {std::pair("public.jpg", 0644), {"private.jpg", 0600}}) {
        ASSERT_EQ(chmod(card.Write(name, "picture"), mode_t(permissions)), 0);
        EXPECT_EQ(XpCopyPath(card / name, folder / name), XpOK);
        expect(name, mode_t(permissions));
    }
}

// The list of a shared folder may name only the others, and not the folder's owner.
TEST(XpFileTransfer, LetsTheOwnerOfASharedFolderUseWhatOthersPutThere)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make somebody else's file";
    constexpr uid_t anna = 1001, ben = 1002, stranger = 1003;
    struct Case
    {
        const char* name;
        std::vector<int16_t> list;
        int groupRights;
    };
    const Case cases[] = {
        {"Ben may do all", {2, 0, 1, 7, -1, -1, 2, 7, ben, 0, 4, 0, -1, -1, 16, 7, -1, -1, 32, 0, -1, -1}, 0},
        {"the group may only read", {2, 0, 1, 7, -1, -1, 4, 7, -1, -1, 16, 5, -1, -1, 32, 0, -1, -1}, R_OK},
        {"nobody is named", {2, 0, 1, 7, -1, -1, 4, 0, -1, -1, 32, 0, -1, -1}, 0}};
    for (const Case& c : cases) {
        const ScratchFolder folder;
        const ScratchFolder card;
        if (setxattr(folder.GetPath(), "system.posix_acl_default", c.list.data(), c.list.size() * 2, 0) != 0)
            GTEST_SKIP() << "this volume keeps no such lists";
        // A folder may hand on its group (set-group-ID) even if that has no rights: it has taken this over
        // from the folder above.
        ASSERT_EQ(chmod(folder.GetPath(), c.groupRights ? 0777 : 02777), 0);
        ASSERT_EQ(chown(folder.GetPath(), anna, anna), 0);
        for (const auto& [name, permissions] : {std::pair("public.jpg", 0644), {"private.jpg", 0600}}) {
            ASSERT_EQ(chmod(card.Write(name, "picture"), mode_t(permissions)), 0);
            ASSERT_EQ(chown(card / name, ben, ben), 0);
        }
        const auto work = [&] {
            return XpWriteWholeFile(folder / "labels.xml", "new") ||
                   XpMakeDirectories(folder / "developed/web") ||
                   XpWriteWholeFile(folder / "developed/web/a.jpg", "new") ||
                   XpCopyPath(card / "public.jpg", folder / "public.jpg") ||
                   XpCopyPath(card / "private.jpg", folder / "private.jpg");
        };
        ASSERT_EQ(RunAs(ben, ben, ben, work), 0);
        for (const auto& [name, rights] : {std::pair("labels.xml", R_OK | W_OK),
                                           {"developed/web/a.jpg", R_OK | W_OK},
                                           {"public.jpg", R_OK},
                                           {"private.jpg", 0}}) {
            SCOPED_TRACE(std::string(c.name) + ": " + name);
            const auto findRights = [&, name = name] { return FindRights(folder / name); };
            EXPECT_EQ(RunAs(anna, anna, anna, findRights), rights);
            EXPECT_EQ(RunAs(ben, ben, ben, findRights), R_OK | W_OK);
            EXPECT_EQ(RunAs(stranger, ben, ben, findRights), rights & c.groupRights);
            EXPECT_EQ(RunAs(stranger, stranger, stranger, findRights), 0);
        }
    }
}

// A sandbox knows only the user who has started it, and not the folder's owner.
TEST(XpFileTransfer, LetsNoStrangerIntoWhatASandboxPutsIntoASharedFolder)
{
    constexpr uid_t anna = 1001, ben = 1002, stranger = 1003;
    const auto enterSandbox = [] {
        (void)prctl(PR_SET_DUMPABLE, 1); // else a process that was root can't write uid_map
        const std::string user = std::to_string(geteuid());
        const bool isInside = unshare(CLONE_NEWUSER) == 0;
        std::ofstream users("/proc/self/uid_map");
        return isInside && users << user + " " + user + " 1\n" << std::flush ? 0 : -1;
    };
    if (geteuid() != 0 || RunAs(ben, ben, ben, enterSandbox) != 0)
        GTEST_SKIP() << "only root can make somebody else's file, and not everywhere a sandbox";
    const ScratchFolder folder;
    constexpr int16_t rights[] = {2, 0, 1, 7, -1, -1, 4, 0, -1, -1, 32, 0, -1, -1};
    if (setxattr(folder.GetPath(), "system.posix_acl_default", rights, sizeof(rights), 0) != 0)
        GTEST_SKIP() << "this volume keeps no such lists";
    ASSERT_EQ(chmod(folder.GetPath(), 0777), 0);
    ASSERT_EQ(chown(folder.GetPath(), anna, anna), 0);
    const auto work = [&] { return enterSandbox() || XpWriteWholeFile(folder / "a.jpg", "new"); };
    ASSERT_EQ(RunAs(ben, ben, ben, work), 0);
    EXPECT_EQ(RunAs(stranger, stranger, stranger, [&] { return FindRights(folder / "a.jpg"); }), 0);
}

// Somebody who isn't in the studio's group makes a folder there: what comes into it is still for the group.
TEST(XpMakeDirectory, HandsOnTheGroupOfASharedFolder)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make somebody else's folder";
    const ScratchFolder folder;
    constexpr int16_t rights[] = {2, 0, 1, 7, -1, -1, 4, 7, -1, -1, 32, 0, -1, -1};
    if (setxattr(folder.GetPath(), "system.posix_acl_default", rights, sizeof(rights), 0) != 0)
        GTEST_SKIP() << "this volume keeps no such lists";
    ASSERT_EQ(chown(folder.GetPath(), 1001, 1000), 0);
    ASSERT_EQ(chmod(folder.GetPath(), 02777), 0);
    ASSERT_EQ(RunAs(1002, 1002, 1002, [&] { return int(XpMakeDirectory(folder / "developed")); }), XpOK);
    EXPECT_EQ(StatusOf(folder / "developed").st_gid, 1000u);
    EXPECT_TRUE(StatusOf(folder / "developed").st_mode & S_ISGID);
}

// Phones and some servers show every file as one for this user alone.
TEST(XpFileTransfer, OpensOnlyCopiesOfPicturesThatAreNotReallyPrivate)
{
    const ScratchFolder folder;
    const mode_t usual = StatusOf(folder.Write("new", "")).st_mode & 0777;
    struct Case
    {
        const char* picture;
        mode_t shown;
        mode_t expected;
    };
    const Case cases[] = {{"disk/a.jpg", 0700, 0700},
                          {"gvfs/ftp:host=server/a.jpg", 0700, 0700},
                          {"gvfs/mtp:host=phone/a.jpg", 0600, usual},
                          {"gvfs/mtp:host=phone/protected.jpg", 0400, 0400},
                          {"gvfs/smb-share:server=home/a.jpg", 0700, usual}};
    for (const Case& c : cases) {
        const XpString picture = folder.Write(c.picture, "picture");
        ASSERT_EQ(chmod(picture, c.shown), 0);
        EXPECT_EQ(XpCopyPath(picture, folder / "copy.jpg"), XpOK) << c.picture;
        EXPECT_EQ(StatusOf(folder / "copy.jpg").st_mode & 0777, c.expected) << c.picture;
        ASSERT_EQ(unlink(folder / "copy.jpg"), 0);
    }
}

TEST(XpReplaceFile, LocksNobodyOutOfAPictureThatAnotherUserSaves)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make somebody else's file";
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "old");
    // Group 1000 may write, too, and others nothing.
    constexpr int16_t rights[] = {2, 0,    1, 6,  -1, -1, 4,  4,  -1, -1, 8,
                                  6, 1000, 0, 16, 6,  -1, -1, 32, 0,  -1, -1};
    if (setxattr(picture, "system.posix_acl_access", rights, sizeof(rights), 0) != 0)
        GTEST_SKIP() << "this volume keeps no such lists";
    ASSERT_EQ(chown(picture, 1001, 1001), 0);
    ASSERT_EQ(chmod(folder.GetPath(), 0777), 0);
    ASSERT_EQ(RunAs(1002, 1002, 1000, [&] { return int(XpWriteWholeFile(picture, "new")); }), XpOK);
    EXPECT_EQ(StatusOf(picture).st_uid, 1002u);
    struct Case
    {
        const char* name;
        uid_t user;
        gid_t group;
        int rights;
    };
    const Case cases[] = {{"former owner", 1001, 1009, R_OK | W_OK},
                          {"somebody of the family", 1003, 1000, R_OK | W_OK},
                          {"somebody of the former owner's group", 1003, 1001, R_OK},
                          {"somebody of the new owner's group", 1003, 1002, 0},
                          {"stranger", 1003, 1003, 0}};
    for (const Case& c : cases)
        EXPECT_EQ(RunAs(c.user, c.group, c.group, [&] { return FindRights(picture); }), c.rights) << c.name;
}

TEST(XpReplaceFile, GivesANewFileTheUsualPermissions)
{
    const ScratchFolder folder;
    const mode_t before = umask(002);
    EXPECT_EQ(XpWriteWholeFile(folder / "labels.xml", "new"), XpOK);
    umask(before);
    EXPECT_EQ(PermissionsOf(folder / "labels.xml"), 0664u);
}

TEST(XpReplaceFile, LosesNeitherFileWhenItFails)
{
    const ScratchFolder folder;
    const XpString target = folder.Write("locked/a.pnx", "old");
    const XpString temporary = folder.Write("locked/new", "new");
    ASSERT_EQ(chmod(temporary, 0666), 0);
    ASSERT_EQ(chmod(folder / "locked", 0555), 0);
    const int result = ChildProcess([&] {
                           ChildProcess::GiveUpRoot();
                           return int(XpReplaceFile(temporary, target));
                       }).Wait();
    ASSERT_EQ(chmod(folder / "locked", 0755), 0);
    EXPECT_EQ(result, XpErrFileAccessDenied);
    EXPECT_EQ(XpReplaceFile(folder / "missing", target), XpErrFileNotFound);
    EXPECT_EQ(XpReplaceFile(temporary, folder / "locked"), XpErrFileCopyMove);
    EXPECT_EQ(ReadWholeFile(target), "old");
    EXPECT_EQ(ReadWholeFile(temporary), "new");
}

TEST(XpReplaceFile, LeavesAWholeFileWhenTheProcessIsKilled)
{
    const ScratchFolder folder;
    const std::string contents[] = {std::string(300000, 'a'), std::string(200000, 'b')};
    const XpString target = folder.Write("a.pnx", contents[0]);
    for (int round = 0; round < 20; ++round) {
        ChildProcess saving([&] {
            for (int i = 0;; ++i)
                if (XpReplaceFile(folder.Write("new", contents[i % 2]), target) != XpOK)
                    return 1;
        });
        usleep(useconds_t(1000 + round * 500));
        saving.Kill();
        const std::string found = ReadWholeFile(target);
        EXPECT_TRUE(found == contents[0] || found == contents[1]) << found.size();
    }
}

// On memory cards and network volumes, every file has a name: there, the unfinished one stays.
TEST(XpTempFile, LeavesNothingWhenTheProcessIsKilled)
{
    const ScratchFolder folder;
    const XpString target = folder.Write("a.jpg", "old");
    XpTempFile probe;
    XpFile content;
    ASSERT_EQ(probe.Create(folder.GetPath(), content), XpOK);
    if (probe.GetPath().GetView().starts_with(folder.GetPath().GetView()))
        GTEST_SKIP() << "every file has a name on this volume";
    ChildProcess writing([&] {
        XpTempFile file;
        XpFile content;
        if (file.Create(folder.GetPath(), content) == XpOK && content.Write("half", 4) == XpOK &&
            content.Flush() == XpOK)
            folder.Write("begun", "");
        pause();
        return 0;
    });
    while (!XpIsFile(folder / "begun"))
        usleep(1000);
    writing.Kill();
    EXPECT_EQ(folder.List(), "a.jpg begun ");
    EXPECT_EQ(XpWriteWholeFile(target, "new"), XpOK);
    EXPECT_EQ(folder.List(), "a.jpg begun ");
    EXPECT_EQ(ReadWholeFile(target), "new");
}

// The computer slept while a picture was saved, and woke with another card at the same path.
TEST_F(OtherVolume, KeepsThePictureOfACardThatComesWhileAnotherIsSaved)
{
    const XpString card = m_here / "card";
    const XpString picture = m_there.Write("a.jpg", "other picture");
    ASSERT_EQ(symlink(m_here.GetPath(), card), 0);
    XpTempFile file;
    XpFile content;
    ASSERT_EQ(file.Create(card, content), XpOK);
    ASSERT_EQ(content.Close(), XpOK);
    ASSERT_EQ(remove(card), 0);
    ASSERT_EQ(symlink(m_there.GetPath(), card), 0);
    EXPECT_NE(file.Replace(card + "/a.jpg"), XpOK);
    EXPECT_EQ(ReadWholeFile(picture), "other picture");
    EXPECT_EQ(m_there.List(), "a.jpg ");
}

// Another program shows the picture while it is saved.
TEST(XpTempFile, LosesNoOpenFileOnAServer)
{
    using std::chrono::milliseconds;
    constexpr milliseconds forever{1000000};
    struct Case
    {
        const char* name;
        milliseconds isOpenFor;
        bool isKnown, forbidsRenaming, losesAnswers;
        XpResult expected;
        const char *left, *content, *kept;
        bool listsDeleted = true;
    };
    const Case cases[] = {
        {"open", forever, true, false, false, XpOK, "a.jpg ", "new", ""},
        {"locked", forever, true, true, false, XpErrFileAccessDenied, "a.jpg ", "old", ""},
        {"no answer", {}, true, false, true, XpOK, "a.jpg ", "new", ""},
        {"unknown server", milliseconds(200), false, false, false, XpOK, "a.jpg ", "new", ""},
        {"open for long", forever, false, false, false, XpErrFileAccessDenied, "a(1).jpg a.jpg ", "old",
         "a(1).jpg"},
        {"not listed", forever, false, false, false, XpErrFileAccessDenied, "a(1).jpg ", "", "a(1).jpg",
         false},
    };
    for (const Case& c : cases) {
        const ScratchFolder folder;
        const XpString picture = folder.Write("a.jpg", "old");
        FileServer server(folder.GetPath());
        server.isKnown = c.isKnown;
        server.forbidsRenaming = c.forbidsRenaming;
        server.losesAnswers = c.losesAnswers;
        server.listsDeleted = c.listsDeleted;
        XpString kept;
        XpTempFile::SetKeptFileObserver(
            [&](const XpString&, const XpString& path) { kept = XpGetFileName(path); });
        Descriptor viewer(open(picture, O_RDONLY | O_CLOEXEC));
        std::jthread closing;
        if (c.isOpenFor < forever)
            closing = std::jthread([&] {
                std::this_thread::sleep_for(c.isOpenFor);
                (void)viewer.Close();
            });
        if (c.isOpenFor == milliseconds())
            closing.join();
        EXPECT_EQ(XpTempFile(folder.Write("tmp_0.tmp", "new")).Replace(picture), c.expected) << c.name;
        EXPECT_EQ(ReadWholeFile(picture), c.content) << c.name;
        EXPECT_EQ(kept, c.kept) << c.name;
        EXPECT_TRUE(kept.IsEmpty() || ReadWholeFile(folder / kept) == "new") << c.name;
        XpTempFile::SetKeptFileObserver({});
        if (closing.joinable())
            closing.join();
        EXPECT_EQ(folder.List(), c.left) << c.name;
    }
}

TEST(XpTempFile, WaitsInPlasmasPlacesUntilThePictureIsRead)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("kio-fuse-AbCdEf/a.jpg", "old");
    FileServer server(folder.GetPath());
    server.isKnown = false;
    server.forbidsRenaming = true;
    server.refusal = EIO;
    Descriptor reader(open(picture, O_RDONLY | O_CLOEXEC));
    const std::jthread closing([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        (void)reader.Close();
    });
    EXPECT_EQ(XpTempFile(folder.Write("kio-fuse-AbCdEf/.tmp", "new")).Replace(picture), XpOK);
    EXPECT_EQ(ReadWholeFile(picture), "new");
}

// When the server goes during a save, it may have lost the old picture: the new one must stay.
TEST(XpTempFile, StaysWhenItsServerGoes)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("share/a.jpg", "old");
    {
        XpTempFile file(folder.Write("share/tmp_0.tmp", "new"));
        {
            FileServer server(folder / "share");
            server.vanishes = true;
            EXPECT_NE(file.Replace(picture), XpOK);
        }
        std::filesystem::rename((folder / "share away").c_str(), (folder / "share").c_str());
    }
    EXPECT_EQ(folder.List(), "share share/tmp_0.tmp ");
}

// The folder may be a whole memory card: a file beside it would be on another disk.
TEST(XpTempFile, LiesInTheFolderOfTheFileThatItReplaces)
{
    const ScratchFolder folder;
    XpTempFile file;
    XpFile content;
    ASSERT_EQ(file.Create(folder / "", content), XpOK);
    const std::filesystem::path path(file.GetPath().c_str());
    const std::filesystem::path place =
        std::filesystem::is_symlink(path) ? std::filesystem::read_symlink(path) : path;
    EXPECT_EQ(place.parent_path(), folder.GetPath().c_str());
}

// The desktop gives such names to its volumes. These folders are none, but its program renames files in them,
// too.
TEST(RenameOnDesktopVolume, NeitherReplacesNorLosesAnything)
{
    const ScratchFolder folder;
    const XpString outside = folder.Write("x.jpg", "outside");
    for (const char* name : {"gvfs/dav:host=cloud/", "gvfs/mtp:host=phone/"}) {
        const bool isPhone = name[5] == 'm';
        const XpString volume = folder / name;
        const XpString picture = folder.Write((XpString(name) + "a.jpg").c_str(), "picture");
        const XpString taken = folder.Write((XpString(name) + "other/b.jpg").c_str(), "taken");
        struct Case
        {
            XpString source, destination;
            std::optional<int> expected;
        };
        const std::optional<int> byCopying = isPhone ? std::optional(EXDEV) : std::nullopt;
        const Case refused[] = {
            {picture, taken, EEXIST},
            {picture, folder / "new.jpg", byCopying},
            {outside, volume + "new.jpg", byCopying},
            {picture, volume + "missing/a.jpg", byCopying},
            {picture, volume + "-a.jpg", isPhone ? std::optional(EIO) : std::nullopt},
            {volume + "missing", volume + "new", ENOENT},
        };
        const std::string before = folder.List();
        for (const Case& each : refused)
            EXPECT_EQ(RenameOnDesktopVolume(each.source, each.destination), each.expected)
                << each.source.c_str() << " to " << each.destination.c_str();
        EXPECT_EQ(folder.List(), before);
        EXPECT_EQ(ReadWholeFile(taken), "taken");

        const XpString odd = volume + "%41 \"a' \\ä.jpg";
        EXPECT_EQ(RenameOnDesktopVolume(picture, odd), 0);
        EXPECT_EQ(RenameOnDesktopVolume(odd, picture), 0);
        EXPECT_EQ(RenameOnDesktopVolume(picture, volume + "other/a.jpg"), 0);
        EXPECT_EQ(RenameOnDesktopVolume(volume + "other", volume + "new"), 0);
        EXPECT_EQ(ReadWholeFile(volume + "new/a.jpg"), "picture");
        EXPECT_FALSE(XpIsFile(picture));
    }
}

TEST(ReplaceOnWebDav, LeavesToTheSystemWhatTheServerCannotDo)
{
    const ScratchFolder folder;
    const XpString outside = folder.Write("x.jpg", "outside");
    const XpString server = folder / "gvfs/dav:host=cloud";
    const XpString picture = folder.Write("gvfs/dav:host=cloud/a.jpg", "picture");
    const XpString taken = folder.Write("gvfs/dav:host=cloud/other/b.jpg", "taken");
    const std::string before = folder.List();
    EXPECT_FALSE(ReplaceOnWebDav(picture, folder / "new.jpg"));
    EXPECT_FALSE(ReplaceOnWebDav(outside, server + "/new.jpg"));
    EXPECT_FALSE(ReplaceOnWebDav(server + "/other", server + "/new"));
    EXPECT_FALSE(ReplaceOnWebDav(picture, server + "/missing/a.jpg"));
    EXPECT_EQ(folder.List(), before);
    EXPECT_TRUE(ReplaceOnWebDav(picture, taken));
    EXPECT_EQ(ReadWholeFile(taken), "picture");
    EXPECT_FALSE(XpIsFile(picture));
}

// The cable comes out after some renamings, and is plugged in again later.
TEST(XpTempFile, LeavesAWholePictureOnAPhone)
{
    struct Case
    {
        bool hasGio; // the desktop's program
        int renamings;
        const char *picture, *aside, *temporary;
    };
    const Case cases[] = {
        {false, 0, "old", "", ""},
        {true, 0, "old", "", "new"},
        {true, 1, "", "old", "new"},
        {true, 2, "new", "", ""},
    };
    for (const Case& c : cases) {
        const ScratchFolder folder;
        const XpString picture = folder.Write("gvfs/mtp:host=phone/a.jpg", "old");
        const XpString temporary = folder.Write("gvfs/mtp:host=phone/.tmp", "new");
        folder.Write("left", std::to_string(c.renamings) + "\n");
        const XpString program = folder.Write("bin/gio", "#!/bin/sh\n"
                                                         "cd \"${0%/*}/..\" && read -r left < left\n"
                                                         "[ $left -gt 0 ] || mv gvfs away\n"
                                                         "echo $((left - 1)) > left\n"
                                                         "PATH=${PATH#*:} exec gio \"$@\"\n");
        ASSERT_EQ(chmod(program, 0755), 0);
        const int result = ChildProcess([&] {
                               FileServer phone(folder.GetPath());
                               phone.isKnown = false;
                               phone.isPhone = true;
                               const XpString path = (folder / "bin:") + std::getenv("PATH");
                               (void)setenv("PATH", c.hasGio ? path.c_str() : "/", 1);
                               return int(XpTempFile(temporary).Replace(picture));
                           }).Wait();
        (void)std::rename((folder / "away").c_str(), (folder / "gvfs").c_str());
        EXPECT_EQ(result == XpOK, c.renamings == 2);
        EXPECT_EQ(ReadWholeFile(picture), c.picture) << c.renamings;
        EXPECT_EQ(ReadWholeFile(folder / "gvfs/mtp:host=phone/a(1).jpg"), c.aside) << c.renamings;
        EXPECT_EQ(ReadWholeFile(temporary), c.temporary) << c.renamings;
    }
}

TEST(XpMovePath, NeverReplacesAnything)
{
    const ScratchFolder folder;
    const XpString first = folder.Write("a/x.jpg", "first");
    const XpString second = folder.Write("b/x.jpg", "second");
    const XpString cases[][2] = {
        {first, second},                      // taken
        {folder / "a", folder / "b"},         // taken by a folder
        {first, first},                       // onto itself
        {first, folder / "missing/x.jpg"},    // no such folder
        {folder / "a", folder / "a/inner"},   // into itself
        {folder / "missing", folder / "new"}, // nothing to move
    };
    for (const auto& [source, destination] : cases) {
        EXPECT_EQ(XpMovePath(source, destination), XpErrFileCopyMove) << destination.c_str();
        EXPECT_EQ(XpCopyPath(source, destination), XpErrFileCopyMove) << destination.c_str();
    }
    EXPECT_EQ(folder.List(), "a a/x.jpg b b/x.jpg ");
    EXPECT_EQ(ReadWholeFile(first), "first");
    EXPECT_EQ(ReadWholeFile(second), "second");

    EXPECT_EQ(XpMovePath(first, folder / "b/y.jpg"), XpOK);
    EXPECT_EQ(folder.List(), "a b b/x.jpg b/y.jpg ");
}

TEST(XpMovePath, LetsALinkLeadToTheSameFile)
{
    const ScratchFolder folder;
    folder.Write("originals/x.jpg", "picture");
    folder.Write("a/b/other.jpg", "");
    ASSERT_EQ(symlink("originals/x.jpg", folder / "x.jpg"), 0);
    for (const auto& [from, to] : {std::pair("x.jpg", "a/b/x.jpg"), {"a/b/x.jpg", "originals/y.jpg"}}) {
        EXPECT_EQ(XpMovePath(folder / from, folder / to), XpOK);
        EXPECT_EQ(ReadWholeFile(folder / to), "picture") << to;
    }
    ASSERT_EQ(symlink("x.jpg", folder / "originals/z.jpg"), 0);
    EXPECT_EQ(XpMovePath(folder / "originals/z.jpg", folder / "a/b/other.jpg"), XpErrFileCopyMove);
    EXPECT_EQ(folder.List(),
              "a a/b a/b/other.jpg originals originals/x.jpg originals/y.jpg originals/z.jpg ");
}

// On many cards, img.jpg and IMG.JPG are two names for one entry. Here, a linked folder has the same effect.
TEST(XpMovePath, GivesAnEntryAnotherSpelling)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a/img.jpg", "picture");
    ASSERT_EQ(symlink("a", folder / "b"), 0);
    EXPECT_EQ(XpMovePath(picture, folder / "b/img.jpg"), XpOK);
    EXPECT_EQ(folder.List(), "a a/img.jpg b ");
    // Two entries, though of one file.
    ASSERT_EQ(link(picture, folder / "a/IMG.JPG"), 0);
    EXPECT_EQ(XpMovePath(picture, folder / "a/IMG.JPG"), XpErrFileCopyMove);
    EXPECT_EQ(folder.List(), "a a/IMG.JPG a/img.jpg b ");
}

TEST(XpCopyPath, KeepsContentTimesAndPermissions)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a/sub/x.jpg", "picture");
    ASSERT_EQ(symlink("sub/x.jpg", folder / "a/link.jpg"), 0);
    const timespec times[] = {{1000, 0}, {123456789, 500}};
    ASSERT_EQ(chmod(picture, 0640), 0);
    for (const char* name : {"a/sub/x.jpg", "a/sub"})
        ASSERT_EQ(utimensat(AT_FDCWD, folder / name, times, 0), 0);

    ASSERT_EQ(XpCopyPath(folder / "a", folder / "b"), XpOK);
    EXPECT_EQ(folder.List(), "a a/link.jpg a/sub a/sub/x.jpg b b/link.jpg b/sub b/sub/x.jpg ");
    EXPECT_EQ(ReadWholeFile(folder / "b/link.jpg"), "picture");
    EXPECT_EQ(PermissionsOf(folder / "b/sub/x.jpg"), 0640u);
    EXPECT_EQ(StatusOf(folder / "b/sub/x.jpg").st_mtim.tv_sec, 123456789);
    EXPECT_EQ(StatusOf(folder / "b/sub").st_mtim.tv_sec, 123456789);

    // A link alone is copied as the picture: elsewhere it would lead to nothing.
    ASSERT_EQ(XpCopyPath(folder / "a/link.jpg", folder / "card.jpg"), XpOK);
    EXPECT_TRUE(S_ISREG(StatusOf(folder / "card.jpg").st_mode));
}

// Users often erase a memory card as soon as it is copied.
TEST(XpCopyPath, IsDoneWhenTheDiskHasThePictureAndItsName)
{
    // Some servers flush nothing (EINVAL), and a few only files that are open for writing (else EBADF).
    for (const int error : {0, EINVAL, EBADF, EIO}) {
        for (int failing = 1; failing <= 3; ++failing) {
            const bool isLost = error == EIO || (error == EBADF && failing == 1);
            const ScratchFolder folder;
            const XpString picture = folder.Write("a.jpg", "picture");
            int count = 0;
            flushObserver = [&](int file) {
                struct stat status = {};
                EXPECT_EQ(fstat(file, &status), 0);
                EXPECT_EQ(XpIsFile(folder / "b.jpg"), ++count > 1) << "first the content, then the name";
                EXPECT_EQ(S_ISDIR(status.st_mode), count == 3);
                EXPECT_TRUE(count == 3 || status.st_size == 7);
                return count == failing ? error : 0;
            };
            const XpResult result = XpCopyPath(picture, folder / "b.jpg");
            flushObserver = nullptr;
            EXPECT_EQ(result, isLost ? XpErrFileCopyMove : XpOK);
            EXPECT_EQ(count, isLost ? failing : 3);
            EXPECT_EQ(folder.List(), isLost ? "a.jpg " : "a.jpg b.jpg ");
        }
    }
}

// Users often pull out a memory card as soon as pictures are saved onto it.
TEST(XpPlaceFile, IsDoneWhenTheDiskHasTheName)
{
    // A disk that has failed can often still be read.
    for (const auto& [error, isLost] : {std::pair(0, false), {EINVAL, false}, {EIO, true}, {EROFS, true}}) {
        const ScratchFolder folder;
        bool isFolderFlushed = false;
        flushObserver = [&, error = error](int file) {
            struct stat status = {};
            EXPECT_EQ(fstat(file, &status), 0);
            isFolderFlushed |= S_ISDIR(status.st_mode) && XpIsFile(folder / "a.jpg");
            return error;
        };
        const XpResult result = XpPlaceFile(folder.Write(".new", "picture"), folder / "a.jpg");
        flushObserver = nullptr;
        EXPECT_EQ(result, isLost ? XpErrFileCopyMove : XpOK);
        EXPECT_EQ(isFolderFlushed, !isLost);
        EXPECT_EQ(folder.List(), isLost ? "" : "a.jpg ");
    }
}

TEST(XpCopyPath, LeavesNothingHalfOnAFullDisk)
{
    const ScratchFolder folder;
    folder.Write("a/first.jpg", "fits");
    folder.Write("a/second.jpg", std::string(100000, 'x'));
    const int result = ChildProcess([&] {
                           ChildProcess::LimitFileSize(50000);
                           return int(XpCopyPath(folder / "a", folder / "b"));
                       }).Wait();
    EXPECT_EQ(result, XpErrFileCopyMove);
    EXPECT_EQ(folder.List(), "a a/first.jpg a/second.jpg ");
}

TEST_F(OtherVolume, TakesFilesFoldersAndReplacements)
{
    const XpString picture = m_here.Write("a/x.jpg", "picture");
    EXPECT_EQ(XpMovePath(m_here / "a", m_there / "b"), XpOK);
    EXPECT_EQ(XpMovePath(m_there / "b/x.jpg", picture), XpErrFileCopyMove); // its folder has been moved away
    EXPECT_EQ(XpMovePath(m_there / "b/x.jpg", m_here / "x.jpg"), XpOK);
    EXPECT_EQ(m_here.List(), "x.jpg ");
    EXPECT_EQ(m_there.List(), "b ");
    EXPECT_EQ(XpReplaceFile(m_there.Write("new", "newer"), m_here / "x.jpg"), XpOK);
    EXPECT_EQ(m_there.List(), "b ");
    EXPECT_EQ(ReadWholeFile(m_here / "x.jpg"), "newer");
}

// On a FAT card, a file that got a new name is empty until it is flushed again.
TEST_F(OtherVolume, HoldsWhatHasComeWhenItIsPulledOut)
{
    for (const char* name : {"moved", "replaced"}) {
        const XpString source = m_here.Write(name, "picture");
        std::vector<std::filesystem::path> flushed;
        flushObserver = [&](int file) {
            std::error_code hasNone;
            flushed.push_back(
                std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), hasNone));
            return 0;
        };
        EXPECT_EQ(name == std::string("moved") ? XpMovePath(source, m_there / name)
                                               : XpReplaceFile(source, m_there.Write(name, "old")),
                  XpOK);
        flushObserver = nullptr;
        EXPECT_TRUE(std::ranges::count(flushed, (m_there / name).c_str())) << name;
    }
}

// A disk that has failed can often only be read from then on.
TEST_F(OtherVolume, TakesNoPictureWhenItFailsMeanwhile)
{
    const XpString source = m_here.Write("a.jpg", "picture");
    flushObserver = [&](int) { return XpIsFile(m_there / "a.jpg") ? EROFS : 0; };
    EXPECT_EQ(XpMovePath(source, m_there / "a.jpg"), XpErrFileCopyMove);
    flushObserver = nullptr;
    EXPECT_EQ(ReadWholeFile(source), "picture");
}

// Memory cards hold files of the same names, and appear at the same path.
TEST_F(OtherVolume, GetsAllFromOneCardAndTakesNothingFromTheNext)
{
    struct Case
    {
        const char* moved;
        std::vector<const char*> files;
    };
    const Case cases[] = {{"1.jpg", {"1.jpg"}}, {"DCIM", {"DCIM/1.jpg", "DCIM/2.jpg"}}};
    for (const auto& [moved, files] : cases)
        for (const bool viaFinder : {false, true}) {
            const ScratchFolder cards;
            for (const char* card : {"card", "other card"})
                for (const char* file : files)
                    cards.Write(XpJoinPath(card, file), card[0] == 'c' ? "first" : "other");
            const std::string before = cards.List();
            bool isSwapped = false;
            flushObserver = [&](int) { // the cards are exchanged while the first file is flushed
                if (!std::exchange(isSwapped, true))
                    cards.SwapFolders("card", "other card");
                return 0;
            };
            const XpString source = XpJoinPath(cards / "card", moved);
            EXPECT_EQ(viaFinder ? XpFinderMoveFiles({source}, m_there.GetPath())
                                : XpMovePath(source, m_there / moved),
                      XpOK);
            flushObserver = nullptr;
            EXPECT_EQ(cards.List(), before.substr(0, before.find("other card/")));
            EXPECT_EQ(ReadWholeFile(m_there / files.back()), "first");
            std::filesystem::remove_all((m_there / moved).c_str());
        }
}

// Another program may delete the original, or a server does so when asked, and its answer gets lost.
TEST_F(OtherVolume, KeepsAPictureWhoseOriginalIsDeletedMeanwhile)
{
    const XpString source = m_here.Write("a.jpg", "picture");
    flushObserver = [&](int) {
        (void)unlink(source);
        return 0;
    };
    EXPECT_EQ(XpMovePath(source, m_there / "a.jpg"), XpOK);
    flushObserver = nullptr;
    EXPECT_EQ(ReadWholeFile(m_there / "a.jpg"), "picture");
}

TEST_F(OtherVolume, GetsNoHalfPictureWhileItIsScanned)
{
    const XpString picture = m_here.Write("a.tif", "half");
    const Descriptor viewer(open(picture, O_RDONLY | O_CLOEXEC)); // readers don't prevent the move
    Descriptor scanner(open(picture, O_WRONLY | O_APPEND | O_CLOEXEC));
    EXPECT_EQ(XpMovePath(picture, m_there / "a.tif"), XpErrFileAlreadyOpen);
    EXPECT_EQ(m_there.List(), "");
    EXPECT_EQ(XpMovePath(picture, m_here / "b.tif"), XpOK); // the scanner goes on writing there
    EXPECT_EQ(write(scanner, " rest", 5), 5);
    EXPECT_TRUE(scanner.Close());
    EXPECT_EQ(XpMovePath(m_here / "b.tif", m_there / "b.tif"), XpOK);
    EXPECT_EQ(ReadWholeFile(m_there / "b.tif"), "half rest");
    EXPECT_EQ(m_here.List(), "");
}

TEST_F(OtherVolume, GetsAPictureThatHasJustBeenRated)
{
    const XpString picture = m_here.Write("a.jpg", "picture");
    std::binary_semaphore hasBegun(0);
    const std::jthread rating([&] {
        const XpClaim claim(XpGetFileNumber(picture));
        const Descriptor file(open(picture, O_RDWR | O_CLOEXEC));
        hasBegun.release();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    });
    hasBegun.acquire();
    EXPECT_EQ(XpMovePath(picture, m_there / "a.jpg"), XpOK);
}

// Such servers may give no lease for any file, as the system does here for one that is open for writing.
TEST_F(OtherVolume, GetsPicturesFromServersThatGiveNoLeases)
{
    const XpString picture = m_here.Write("a.jpg", "picture");
    const FileServer server(m_here.GetPath());
    const Descriptor writer(open(picture, O_WRONLY | O_CLOEXEC));
    EXPECT_EQ(XpMovePath(picture, m_there / "a.jpg"), XpOK);
}

// A camera sends the whole file each time it is opened.
TEST_F(OtherVolume, GetsEachPictureOfACameraOnce)
{
    const XpString picture = m_here.Write("gvfs/gphoto2:host=camera/a.jpg", "picture");
    const Descriptor events(inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
    ASSERT_GE(inotify_add_watch(events, picture, IN_OPEN | IN_CLOSE), 0);
    EXPECT_EQ(XpMovePath(picture, m_there / "a.jpg"), XpOK);
    std::array<inotify_event, 10> found{};
    ASSERT_GT(read(events, found.data(), sizeof(found)), 0);
    EXPECT_EQ(std::ranges::count(found, uint32_t(IN_OPEN), &inotify_event::mask), 1);
}

TEST_F(OtherVolume, KeepsTheOriginalWhenItIsFull)
{
    const XpString original = m_here.Write("x.jpg", std::string(100000, 'x'));
    const XpString target = m_there.Write("y.jpg", "old");
    const int moved = ChildProcess([&] {
                          ChildProcess::LimitFileSize(50000);
                          return int(XpMovePath(original, m_there / "x.jpg"));
                      }).Wait();
    const int replaced = ChildProcess([&] {
                             ChildProcess::LimitFileSize(50000);
                             return int(XpReplaceFile(original, target));
                         }).Wait();
    EXPECT_EQ(moved, XpErrFileCopyMove);
    EXPECT_EQ(replaced, XpErrFileCopyMove);
    EXPECT_EQ(StatusOf(original).st_size, 100000);
    EXPECT_EQ(m_there.List(), "y.jpg ");
    EXPECT_EQ(ReadWholeFile(target), "old");
}

TEST(XpFinderTransfer, ReplacesOnlyItemsOfTheSameName)
{
    const ScratchFolder folder;
    const XpString moved = folder.Write("a/x.jpg", "new");
    folder.Write("b/x.jpg", "old");
    folder.Write("b/z/inner.jpg", "old");
    folder.Write("a/z/outer.jpg", "new");

    EXPECT_EQ(XpCopyFile(moved, folder / "b/y.jpg", true), XpOK);
    EXPECT_EQ(ReadWholeFile(folder / "b/x.jpg"), "old");       // a copy with another name leaves it alone
    EXPECT_EQ(XpFinderMoveFiles({moved}, folder / "a"), XpOK); // into the folder where it is
    EXPECT_EQ(ReadWholeFile(moved), "new");
    EXPECT_EQ(XpCopyFile(moved, folder / "b/x.jpg", true), XpOK);
    EXPECT_EQ(ReadWholeFile(folder / "b/x.jpg"), "new");
    EXPECT_EQ(XpFinderMoveFiles({moved, folder / "a/z"}, folder / "b"), XpOK);
    EXPECT_EQ(folder.List(), "a b b/x.jpg b/y.jpg b/z b/z/outer.jpg ");
    EXPECT_EQ(XpFinderMoveFiles({folder / "b/x.jpg"}, folder / "b/x.jpg"), XpErrFileFinderMove);
    EXPECT_EQ(XpFinderCopyFiles({folder / "missing"}, folder / "b"), XpErrFileCopyMove);
    EXPECT_EQ(XpFinderMoveFiles({folder / "missing"}, folder / "b"), XpErrFileFinderMove);
}
