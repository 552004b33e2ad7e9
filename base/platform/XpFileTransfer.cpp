#include "XpFileTransfer.h"

#include "AccessList.h"
#include "Descriptor.h"
#include "DesktopVolume.h"
#include "FileContent.h"
#include "FileError.h"
#include "FolderList.h"
#include "NamelessFile.h"
#include "WrittenFile.h"
#include "XpClaim.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpPathText.h"
#include "XpTempFile.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <linux/magic.h>
#include <memory>
#include <optional>
#include <string>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>

namespace {

// Waits until the disk has all of an open file. False when the file isn't worth keeping.
using Flush = std::function<bool(int file)>;

// Reads the umask from /proc: the function umask can't ask without changing it, also for other threads.
mode_t NewFilePermissions()
{
    constexpr std::string_view key = "Umask:";
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(key))
            return 0666 & ~mode_t(std::strtoul(line.c_str() + key.size(), nullptr, 8));
    return 0644;
}

std::vector<char> ReadAttribute(const XpString& path, const char* name)
{
    const ssize_t size = getxattr(path, name, nullptr, 0);
    std::vector<char> value(size_t(std::max<ssize_t>(size, 0)));
    const ssize_t read = getxattr(path, name, value.data(), value.size());
    value.resize(size_t(std::max<ssize_t>(read, 0)));
    return value;
}

// A group that is not the original's gets no more than everybody has. The same holds where a list of single
// rights cannot be kept, because the permissions of the group are then the most that anyone on it has.
void TakePermissions(int file, const AccessList& list, mode_t permissions, bool isSameGroup)
{
    if (list.GiveTo(file))
        return;
    if (!isSameGroup || !list.IsEmpty())
        permissions = (permissions & ~mode_t(070)) | ((permissions & 07) << 3);
    (void)fchmod(file, permissions);
}

// What programs attach to a file: the desktop keeps tags, ratings and comments there.
void TakeAttributes(int file, const XpString& original)
{
    const ssize_t size = listxattr(original, nullptr, 0);
    std::vector<char> names(size_t(std::max<ssize_t>(size, 0)) + 1); // each with its terminator
    const ssize_t length = listxattr(original, names.data(), names.size() - 1);
    for (ssize_t at = 0; at < length; at += ssize_t(std::strlen(&names[size_t(at)])) + 1) {
        const char* name = &names[size_t(at)];
        if (!std::string_view(name).starts_with("user."))
            continue;
        const std::vector<char> value = ReadAttribute(original, name);
        (void)fsetxattr(file, name, value.data(), value.size(), 0);
    }
}

void TakeNewPermissions(int file, const XpString& folder)
{
    if (!AccessList(folder, 0666).GiveTo(file))
        (void)fchmod(file, NewFilePermissions());
}

// Gives a file the owner, permissions and attributes of the target that it will replace. Errors don't count,
// because memory cards keep none of these.
void TakePlaceOf(int file, const XpString& target)
{
    struct stat old;
    struct stat now;
    if (stat(target, &old) != 0)
        return TakeNewPermissions(file, XpGetDirectory(target));
    // Some servers refuse to set the owner, even to the one that the file has. Then at least the group is
    // set.
    if (fchown(file, old.st_uid, old.st_gid) != 0)
        (void)fchown(file, uid_t(-1), old.st_gid);
    if (fstat(file, &now) != 0)
        return;
    TakeAttributes(file, target);
    AccessList list(target);
    list.KeepOwner(old, now);
    const bool keepsGroup = now.st_gid == old.st_gid || AccessList(XpGetDirectory(target), 0777).HidesNames();
    TakePermissions(file, list, old.st_mode & 0777, keepsGroup);
}

bool FlushFolder(const XpString& path, const Flush& flush = FlushToDisk)
{
    const Descriptor folder(open(path.IsEmpty() ? "." : path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    return !folder.IsOpen() || flush(folder); // some folders may be written but not read
}

// FAT keeps the size and the place of a file beside its name. A new name has neither until the file is
// flushed again: when the card is pulled out before, nothing is left of the picture.
bool FlushName(const XpString& path, const Flush& flush = FlushToDisk)
{
    const Descriptor item(open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    return (!item.IsOpen() || flush(item)) && FlushFolder(XpGetDirectory(path), flush);
}

// Returns false when the file only seems to be private: on volumes without permissions, the system may show
// each file as one for this user alone. On a disk, and on servers that keep permissions, it is private.
bool HasPermissions(const XpString& path, const struct stat& status)
{
    const bool isForUserAlone = S_ISREG(status.st_mode) && (status.st_mode & 0677) == 0600;
    return !isForUserAlone || (!XpIsFatVolume(path) && ShowsPermissions(XpFollowLinks(path)));
}

void MakeAlike(int copy, const XpString& destination, const XpString& original, const struct stat& status)
{
    const timespec times[] = {status.st_atim, status.st_mtim};
    const mode_t permissions = status.st_mode & 0777;
    TakeAttributes(copy, original);
    AccessList list(XpGetDirectory(destination), permissions);
    if (list.IsEmpty())
        list = AccessList(original);
    if (HasPermissions(original, status))
        TakePermissions(copy, list, permissions, true);
    else
        TakeNewPermissions(copy, XpGetDirectory(destination));
    (void)futimens(copy, times);
}

bool CopyFile(const XpString& source, const XpString& destination, const Flush& flush)
{
    const Descriptor from(open(source, O_RDONLY | O_CLOEXEC));
    const int nameless = OpenNamelessFile(XpGetDirectory(destination));
    Descriptor to(nameless >= 0 ? nameless
                                : open(destination, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!from.IsOpen() || !to.IsOpen() || !CopyContent(from, to))
        return false;
    struct stat original;
    struct stat copy;
    if (fstat(from, &original) != 0 || fstat(to, &copy) != 0 || original.st_size != copy.st_size)
        return false;
    MakeAlike(to, destination, source, original);
    if (!flush(to))
        return false;
    return (nameless < 0 || NameFile(GetNamelessPath(to), destination) == 0) && to.Close() &&
           CheckWrittenFile(destination, original.st_size) == XpOK;
}

bool CopyLink(const XpString& source, const XpString& destination)
{
    std::array<char, PATH_MAX> target{};
    const ssize_t length = readlink(source, target.data(), target.size() - 1);
    return length > 0 && symlink(target.data(), destination) == 0;
}

bool CopyEntry(const XpString& source, const XpString& destination, const Flush& flush);

bool CopyFolder(const XpString& source, const XpString& destination, const Flush& flush)
{
    const Descriptor from(open(source, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const auto entries = from.IsOpen() ? ListFolder(from) : std::nullopt;
    if (!entries || mkdir(destination, 0700) != 0)
        return false;
    for (const FolderEntry& entry : *entries)
        if (!CopyEntry(XpJoinPath(source, entry.name), XpJoinPath(destination, entry.name), flush))
            return false;
    const Descriptor to(open(destination, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    struct stat original;
    if (!to.IsOpen() || fstat(from, &original) != 0)
        return false;
    MakeAlike(to, destination, source, original);
    return flush(to);
}

// Creates the destination and never writes into what is there.
bool CopyEntry(const XpString& source, const XpString& destination, const Flush& flush)
{
    struct stat status;
    if (lstat(source, &status) != 0)
        return false;
    if (S_ISLNK(status.st_mode))
        return CopyLink(source, destination);
    if (S_ISDIR(status.st_mode))
        return CopyFolder(source, destination, flush);
    return S_ISREG(status.st_mode) && CopyFile(source, destination, flush);
}

bool Exists(const XpString& path)
{
    struct stat status;
    return lstat(path, &status) == 0;
}

// Renames within a volume. 0, or the error number: EEXIST when the destination is taken.
int RenameToFreePath(const XpString& source, const XpString& destination)
{
    if (const std::optional<int> error = RenameOnDesktopVolume(source, destination))
        return *error;
    if (renameat2(AT_FDCWD, source, AT_FDCWD, destination, RENAME_NOREPLACE) == 0)
        return 0;
    if (errno != EINVAL && errno != ENOSYS)
        return errno;
    // This volume can't rename without replacing. A second name for the file (a hard link) is refused when it
    // is taken, too; but folders, and files on memory cards, can have one name only.
    if (link(source, destination) == 0) {
        if (unlink(source) == 0)
            return 0;
        const int error = errno;
        (void)unlink(destination);
        return error;
    }
    if (errno == EEXIST || Exists(destination))
        return EEXIST;
    return rename(source, destination) == 0 ? 0 : errno;
}

// Whether a destination that exists may be the source itself. Many volumes make no difference between img.jpg
// and IMG.JPG; what an entry is really called, only the folder tells.
bool MayBeSameEntry(const XpString& source, const XpString& destination)
{
    const XpString parent = XpGetDirectory(destination);
    const XpString name = XpGetFileName(destination);
    if (source == destination || !XpIsSamePath(XpGetDirectory(source), parent))
        return false;
    if (name == XpGetFileName(source))
        return true; // the same item, reached through a link
    const Descriptor folder(
        open(parent.IsEmpty() ? "." : parent.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const auto entries = folder.IsOpen() ? ListFolder(folder) : std::nullopt;
    return entries && std::ranges::find(*entries, name, &FolderEntry::name) == entries->end();
}

// For a change of letter case only, where the system would take the new name for the old one and do nothing.
// If another entry has the new name after all, it's kept.
int RenameInTwoSteps(const XpString& source, const XpString& destination)
{
    const XpString between = MakeTempPath(XpGetDirectory(source));
    if (rename(source, between) != 0)
        return errno;
    const int error = RenameToFreePath(between, destination);
    if (error != 0)
        (void)rename(between, source);
    return error;
}

// What a relative link has to say in another folder to lead to the same place. Empty for all that can be
// moved as it is.
XpString FindNewTarget(const XpString& source, const XpString& destination)
{
    namespace fs = std::filesystem;
    std::error_code isNoLink;
    const fs::path target = fs::read_symlink(source.c_str(), isNoLink);
    const fs::path from = XpFollowLinks(XpGetDirectory(source)).c_str();
    const fs::path to = XpFollowLinks(XpGetDirectory(destination)).c_str();
    if (isNoLink || target.is_absolute() || from == to)
        return "";
    return (from / target).lexically_normal().lexically_relative(to).c_str();
}

bool MoveLink(const XpString& source, const XpString& destination, const XpString& target)
{
    if (symlink(target, destination) != 0)
        return false;
    if (unlink(source) == 0)
        return true;
    (void)unlink(destination);
    return false;
}

bool LiesIn(const XpString& path, const XpString& folder)
{
    const XpString inner = XpJoinPath(XpFollowLinks(path), "");
    return inner.GetView().starts_with(XpJoinPath(XpFollowLinks(folder), "").GetView());
}

void RemoveAnything(const XpString& path)
{
    if (unlink(path) != 0)
        (void)XpRemoveDirectory(path, true);
}

// A path that leads to an item on the same volume for as long as this lives. When a memory card is pulled
// out, the usual path may soon lead to the next one, which has the same names.
class HeldItem
{
public:
    explicit HeldItem(const XpString& path)
        : m_folder(open(XpJoinPath(XpGetDirectory(path), "."), O_PATH | O_DIRECTORY | O_CLOEXEC)),
          m_path(XpJoinPath(GetNamelessPath(m_folder), XpGetFileName(path)))
    {
    }
    operator const XpString&() const { return m_path; }

private:
    const Descriptor m_folder; // not the item: some servers go on listing what is deleted while it is open
    const XpString m_path;
};

// Copies beside the destination, so that no half copy ever has its name. Empty when it fails.
XpString CopyBeside(const XpString& source, const XpString& destination, const Flush& flush = FlushToDisk)
{
    const XpString folder = XpGetDirectory(destination);
    if (LiesIn(folder, source))
        return "";
    XpString copy = MakeTempPath(folder);
    if (CopyEntry(source, copy, flush))
        return copy;
    RemoveAnything(copy);
    return "";
}

// Deletes an original, up to the first file in it that the copy lacks or has in another size: that file came
// or was changed after the copying.
bool RemoveCopied(const XpString& original, const XpString& copy)
{
    struct stat first;
    struct stat second;
    if (lstat(original, &first) != 0 || lstat(copy, &second) != 0)
        return false;
    if (!S_ISDIR(first.st_mode))
        return first.st_size == second.st_size && unlink(original) == 0;
    const Descriptor folder(open(original, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const auto entries = folder.IsOpen() ? ListFolder(folder) : std::nullopt;
    if (!entries)
        return false;
    for (const FolderEntry& entry : *entries)
        if (!RemoveCopied(XpJoinPath(original, entry.name), XpJoinPath(copy, entry.name)))
            return false;
    return rmdir(original) == 0;
}

// Gives an item that was made beside the destination the destination's name, and waits until the disk has
// that. After a failure, the item is gone.
bool PlaceItem(const XpString& item, const XpString& destination, const Flush& flush = FlushToDisk)
{
    const bool isPlaced = RenameToFreePath(item, destination) == 0;
    if (isPlaced && FlushName(destination, flush))
        return true;
    RemoveAnything(isPlaced ? destination : item);
    return false;
}

// When this returns true, the disk has the copy and, unless the user has cancelled, its name. If the power
// fails before, no half copy has that name.
bool CopyToFreePath(const XpString& source, const XpString& destination, const Flush& flush = FlushToDisk)
{
    const XpString copy = CopyBeside(source, destination, flush);
    return !copy.IsEmpty() && PlaceItem(copy, destination, flush);
}

XpResult CopyPath(const XpString& source, const XpString& destination, const Flush& flush)
{
    if (Exists(destination))
        return XpErrFileCopyMove;
    // Whoever copies a picture wants the picture, also where only a link to it lies.
    const XpString original = XpIsFile(source) ? XpFollowLinks(source) : source;
    return CopyToFreePath(original, destination, flush) ? XpOK : XpErrFileCopyMove;
}

bool MoveToOtherVolume(const XpString& source, const XpString& destination)
{
    const HeldItem original(source);
    if (!CopyToFreePath(original, destination))
        return false;
    if (RemoveCopied(original, destination) || !Exists(original))
        return true;
    // If an original file couldn't be deleted, its copy is. The copy of a folder stays, because a part of the
    // original may be gone.
    (void)unlink(destination);
    return false;
}

// The system gives no lease while anybody else has the file open: for writing (F_RDLCK), or at all (F_WRLCK).
bool CanLease(int file, int type)
{
    (void)std::signal(SIGIO, SIG_IGN); // sent when anybody opens a leased file; it would end the program
    return fcntl(file, F_SETLEASE, type) == 0;
}

// Whether anybody may have the file open; on a server, that may be another computer.
bool IsOpenSomewhere(const XpString& path)
{
    const Descriptor file(open(path, O_RDONLY | O_CLOEXEC));
    return !file.IsOpen() || !CanLease(file, F_WRLCK);
}

// Replaces a file on volumes that can't do it in one step. The old file first gets another name, which the
// user would find if the program ended here. If it can't be renamed, it stays.
int ReplaceInSteps(const XpString& name, const XpString& place)
{
    const XpString aside = XpFindFreePath(place);
    const bool isAside = RenameToFreePath(place, aside) == 0;
    if (!isAside && Exists(place))
        return EACCES;
    const int error = RenameToFreePath(name, place);
    if (!isAside)
        return error;
    if (error != 0) {
        (void)RenameToFreePath(aside, place);
        return error;
    }
    // On SMB servers, a file that is deleted while anybody has it open stays listed until it is closed. So it
    // first gets a hidden name.
    const XpString hidden = MakeTempPath(XpGetDirectory(place));
    (void)unlink(XpIsOnSmbServer(place) && rename(aside, hidden) == 0 ? hidden : aside);
    return 0;
}

// SMB servers refuse to replace a file that anybody has open. The system then deletes it and tries again, in
// vain: the name stays taken until the file is closed. 0, or the error number.
int RenameOver(const XpString& name, const XpString& place)
{
    if ((DeletesToReplace(place) || (XpIsOnSmbServer(place) && IsOpenSomewhere(place))) &&
        !XpIsDirectory(place))
        return ReplaceInSteps(name, place);
    return ReplaceOnWebDav(name, place) || rename(name, place) == 0 ? 0 : errno;
}

// The destination's item gives way only when the new one is complete. Where the volume cannot exchange two
// items, a folder with content stays.
bool ReplaceItem(const XpString& item, const XpString& destination)
{
    if (!Exists(destination))
        return RenameToFreePath(item, destination) == 0;
    if (renameat2(AT_FDCWD, item, AT_FDCWD, destination, RENAME_EXCHANGE) != 0)
        return RenameOver(item, destination) == 0;
    RemoveAnything(item);
    return true;
}

bool TransferInto(const XpString& source, const XpString& folder, bool duplicate)
{
    const XpString destination = XpJoinPath(folder, XpGetFileName(source));
    if (!Exists(source) || !XpIsDirectory(folder))
        return false;
    if (XpIsSamePath(source, destination))
        return true;
    if (LiesIn(source, destination))
        return false; // it would go with the item that it replaces
    if (!duplicate && !LiesIn(folder, source) && ReplaceItem(source, destination))
        return true;
    const HeldItem original(source);
    const XpString copy = CopyBeside(original, destination);
    if (copy.IsEmpty())
        return false;
    if (!ReplaceItem(copy, destination)) {
        RemoveAnything(copy);
        return false;
    }
    return FlushName(destination) && (duplicate || RemoveCopied(original, destination));
}

bool HasName(const XpString& temporary)
{
    struct stat status;
    return stat(temporary, &status) != 0 || status.st_nlink > 0;
}

// A file without a name needs one to be renamed over another. 0, or the error number.
int PutInPlace(const XpString& temporary, const XpString& place)
{
    const bool hasName = HasName(temporary);
    const XpString name = hasName ? temporary : MakeTempPath(XpGetDirectory(place));
    if (const int error = hasName ? 0 : NameFile(temporary, name))
        return error;
    const int error = RenameOver(name, place);
    if (error != 0 && !hasName)
        (void)unlink(name);
    return error;
}

// Whether the written file has taken its place although the server has reported an error: its answer may get
// lost, or say that there is nothing to rename any more.
bool HasTakenPlace(const struct stat& written, const XpString& place)
{
    struct stat found;
    return stat(place, &found) == 0 && found.st_dev == written.st_dev && found.st_ino == written.st_ino &&
           found.st_size == written.st_size;
}

} // namespace

bool XpIsOpenForWriting(const XpString& path)
{
    if (IsOnCamera(path) || XpIsOnSmbServer(path) || XpGetVolumeType(path) == NFS_SUPER_MAGIC)
        return false;
    const XpClaim claim(XpGetFileNumber(path)); // waits while this program puts a star into it
    const Descriptor file(open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    return file.IsOpen() && !CanLease(file, F_RDLCK) && errno == EAGAIN;
}

XpResult XpReplaceFile(const XpString& temporary, const XpString& target)
{
    const XpString place = XpFollowLinks(target);
    Descriptor file(OpenWrittenFile(temporary));
    if (!file.IsOpen())
        return FileErrorResult(errno, XpErrFileNotFound, XpErrFileCopyMove);
    TakePlaceOf(file, place);
    struct stat written;
    if (!FlushToDisk(file) || fstat(file, &written) != 0 || !file.Close())
        return FileErrorResult(errno, XpErrFileNotFound, XpErrFileCopyMove);
    const int error = PutInPlace(temporary, place);
    if (error == 0 || HasTakenPlace(written, place))
        return FlushName(place) ? XpOK : XpErrFileCopyMove;
    // A file without a name was made on the target's volume: EXDEV then says that another disk has come to
    // its place since.
    if (error != EXDEV || !HasName(temporary))
        return FileErrorResult(error, XpErrFilePathNotFound,
                               error == EIO ? XpErrFileWrite : XpErrFileCopyMove);
    const XpString copy = MakeTempPath(XpGetDirectory(place));
    const XpResult result =
        CopyFile(temporary, copy, FlushToDisk) ? XpReplaceFile(copy, place) : XpResult(XpErrFileCopyMove);
    (void)unlink(result == XpOK ? temporary : copy);
    return result;
}

XpResult XpPlaceFile(const XpString& temporary, const XpString& target)
{
    return PlaceItem(temporary, target) ? XpOK : XpErrFileCopyMove;
}

XpResult XpCopyPath(const XpString& source, const XpString& destination)
{
    return CopyPath(source, destination, FlushToDisk);
}

std::future<XpResult> XpBeginCopy(const XpString& source, const XpString& destination,
                                  const std::stop_token& cancel)
{
    const auto isWritten = std::make_shared<std::atomic_flag>();
    const auto letNextBegin = [isWritten] {
        const bool hasBegun = isWritten->test_and_set();
        isWritten->notify_one();
        return hasBegun;
    };
    std::packaged_task<XpResult()> copy([=] {
        return CopyPath(source, destination, [&](int file) {
            const bool hasContent = letNextBegin(); // true at the second call: the disk only lacks the name
            return FlushUnlessStopped(file, cancel) || (hasContent && cancel.stop_requested());
        });
    });
    std::future<XpResult> result = copy.get_future();
    std::thread([=, copy = std::move(copy)]() mutable {
        copy();
        letNextBegin(); // when it has failed
    }).detach();
    isWritten->wait(false);
    return result;
}

XpResult XpMovePath(const XpString& source, const XpString& destination)
{
    if (const XpString target = FindNewTarget(source, destination); !target.IsEmpty())
        return MoveLink(source, destination, target) ? XpOK : XpErrFileCopyMove;
    int error = RenameToFreePath(source, destination);
    if (error == EEXIST && MayBeSameEntry(source, destination))
        error = RenameInTwoSteps(source, destination);
    if (error == EXDEV && XpIsOpenForWriting(source))
        return XpErrFileAlreadyOpen; // the copy would lack the rest
    const bool moved = error == EXDEV ? MoveToOtherVolume(source, destination) : error == 0;
    // On FAT, the old name could otherwise come back after a power cut, and lead to the same place on the
    // card as the new one.
    if (error == 0 && XpGetVolumeType(destination) == MSDOS_SUPER_MAGIC &&
        !(FlushName(destination) && FlushFolder(XpGetDirectory(source))))
        return XpErrFileCopyMove;
    return moved ? XpOK : XpErrFileCopyMove;
}

XpResult XpCopyFile(const XpString& source, const XpString& destination, bool viaFinder)
{
    if (viaFinder && XpGetFileName(source) == XpGetFileName(destination))
        return XpFinderCopyFiles({source}, XpGetDirectory(destination));
    return XpCopyPath(source, destination);
}

XpResult XpFinderMoveFiles(const std::vector<XpString>& sources, const XpString& folder)
{
    return XpFinderTransfer(sources, folder, false);
}

XpResult XpFinderCopyFiles(const std::vector<XpString>& sources, const XpString& folder)
{
    return XpFinderTransfer(sources, folder, true);
}

XpResult XpFinderTransfer(const std::vector<XpString>& sources, const XpString& folder, bool duplicate)
{
    for (const XpString& source : sources)
        if (!TransferInto(source, folder, duplicate))
            return duplicate ? XpErrFileCopyMove : XpErrFileFinderMove;
    return XpOK;
}
