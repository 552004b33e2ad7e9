#include "XpFileQueries.h"

#include "AccessList.h"
#include "Descriptor.h"
#include "NamelessFile.h"
#include "XpFilePlace.h"
#include "XpPathText.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <linux/magic.h>
#include <linux/msdos_fs.h>
#include <sstream>
#include <string>
#include <string_view>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

constexpr uint32_t fuseMagic = 0x65735546;

bool Stat(const XpString& path, struct stat* status)
{
    return stat(path, status) == 0;
}

bool MayAccess(const XpString& path, int how)
{
    return faccessat(AT_FDCWD, path, how, AT_EACCESS) == 0;
}

// The whole character, also when it takes several bytes.
XpString WithoutFirstCharacter(const XpString& text)
{
    xpint32 length = 1;
    while ((text[length] & 0xC0) == 0x80)
        ++length;
    return text.Right(text.GetLength() - length);
}

// The number that a memory card or an XFS disk got when it was formatted; 0 where the volume doesn't tell.
uint64_t GetSerialNumber(const XpString& folder)
{
    struct // as the kernel describes XFS
    {
        uint32_t sizes[8];
        uint64_t counts[4];
        uint64_t id[2];
        uint32_t others[7];
    } disk{};
    uint32_t number = 0;
    const int descriptor = open(folder, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return 0;
    if (ioctl(descriptor, FAT_IOCTL_GET_VOLUME_ID, &number) < 0)
        (void)ioctl(descriptor, _IOR('X', 100, disk), &disk);
    close(descriptor);
    return number ? number : disk.id[0] ^ disk.id[1];
}

// The same number as udev has read it, for volumes where the kernel doesn't tell; empty where udev has none.
XpString ReadSerialNumber(dev_t device)
{
    XpString path;
    path.Format("/run/udev/data/b%u:%u", major(device), minor(device));
    std::ifstream facts(path);
    for (std::string fact; std::getline(facts, fact);)
        if (fact.starts_with("E:ID_FS_UUID="))
            return XpString(fact.substr(fact.find('=')));
    return "";
}

bool IsFat(uint32_t volumeType)
{
    return volumeType == MSDOS_SUPER_MAGIC || volumeType == EXFAT_SUPER_MAGIC;
}

bool KeepsFileNumbers(uint32_t volumeType)
{
    return volumeType != 0 && !IsFat(volumeType) && volumeType != fuseMagic;
}

bool KeepsFolderNumbers(uint32_t volumeType)
{
    return KeepsFileNumbers(volumeType) && volumeType != OVERLAYFS_SUPER_MAGIC;
}

// Whether a program provides the volume (FUSE) without a disk, as for servers that were opened in the
// desktop's file manager.
bool IsFuse(dev_t device)
{
    if (major(device) != 0)
        return false; // a disk
    XpString number;
    number.Format(" %u:%u ", major(device), minor(device));
    std::ifstream mounts("/proc/self/mountinfo");
    for (std::string mount; std::getline(mounts, mount);)
        if (mount.find(number) != std::string::npos)
            return mount.find(" - fuse") != std::string::npos;
    return false;
}

// Like statfs, but for a FUSE volume that isn't on a disk, it doesn't ask the program behind the volume: that
// would take longer than anything else, and only tell how full the server is.
bool StatVolume(const XpString& path, dev_t device, struct statfs* volume)
{
    *volume = {};
    volume->f_type = fuseMagic;
    return IsFuse(device) || statfs(path, volume) == 0;
}

XpString DescribeVolume(const XpString& path, const struct statfs& volume, dev_t device)
{
    // For some volumes, the system's ID is only the number of the device, which may be another one after the
    // computer has slept. Then the serial number counts, and the size helps where cameras give all cards the
    // same one.
    const auto id = std::bit_cast<uint64_t>(volume.f_fsid);
    const bool isDevice = id == device;
    const uint64_t number = isDevice ? GetSerialNumber(path) : id;
    XpString mark;
    mark.Format("%lx-%lx%s", number, isDevice ? volume.f_blocks : 0,
                number ? "" : ReadSerialNumber(device).c_str());
    return mark;
}

XpString DescribeFolder(const XpString& path, bool withChanges)
{
    constexpr unsigned wanted = STATX_INO | STATX_BTIME | STATX_MTIME;
    struct statx status;
    struct statfs volume; // asked for once, as servers may need long for it
    if (statx(AT_FDCWD, path, 0, wanted, &status) != 0)
        return "";
    const dev_t device = makedev(status.stx_dev_major, status.stx_dev_minor);
    if (!StatVolume(path, device, &volume))
        return "";
    const XpString mark = DescribeVolume(path, volume, device);
    // Memory cards number their folders anew each time they are mounted, and store the time of birth less
    // exactly than the system remembers it at first. For their uppermost folder, it's 0 or the time of
    // mounting. On exFAT, renaming a file gives its folder a new time of birth; on live systems, a folder
    // gets another number and birth once something is written in it.
    const auto volumeType = uint32_t(volume.f_type);
    const bool isOverlay = volumeType == OVERLAYFS_SUPER_MAGIC;
    const bool hasNumbers = KeepsFolderNumbers(volumeType);
    const bool hasBirth = (status.stx_mask & STATX_BTIME) && !isOverlay && volumeType != EXFAT_SUPER_MAGIC &&
                          (hasNumbers || !(status.stx_attributes & STATX_ATTR_MOUNT_ROOT));
    XpString text;
    text.Format("%llx-%llx.%x@%s", static_cast<unsigned long long>(hasNumbers ? status.stx_ino : 0),
                static_cast<unsigned long long>(hasBirth ? status.stx_btime.tv_sec : 0),
                hasBirth && hasNumbers ? status.stx_btime.tv_nsec : 0, mark.c_str());
    if (withChanges && !hasBirth)
        text.AppendFormat("+%llx.%x", static_cast<unsigned long long>(status.stx_mtime.tv_sec),
                          status.stx_mtime.tv_nsec);
    return text;
}

} // namespace

bool XpIsFile(const XpString& path)
{
    struct stat status;
    return Stat(path, &status) && !S_ISDIR(status.st_mode);
}

bool XpIsDirectory(const XpString& path)
{
    struct stat status;
    return Stat(path, &status) && S_ISDIR(status.st_mode);
}

bool XpIsRegularFile(const XpString& path)
{
    struct stat status;
    return Stat(path, &status) && S_ISREG(status.st_mode);
}

bool XpIsPipeOrDevice(const XpString& path)
{
    struct stat status;
    return Stat(path, &status) && !S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode);
}

bool XpIsLink(const XpString& path)
{
    struct stat status;
    return lstat(path, &status) == 0 && S_ISLNK(status.st_mode);
}

bool XpIsHiddenName(const XpString& path)
{
    return XpGetFileName(path).GetView().starts_with('.');
}

bool XpIsPathReadOnly(const XpString& path)
{
    // Root may write everything, but what nobody has the right to write counts as protected all the same.
    constexpr mode_t anybodyWrites = S_IWUSR | S_IWGRP | S_IWOTH;
    struct stat status;
    return MayAccess(path, R_OK) &&
           (!MayAccess(path, W_OK) || (Stat(path, &status) && !(status.st_mode & anybodyWrites)));
}

bool XpIsReadablePath(const XpString& path)
{
    return MayAccess(path, R_OK);
}

bool XpIsImmutable(const XpString& path)
{
    struct statx status;
    return statx(AT_FDCWD, path, AT_SYMLINK_NOFOLLOW, STATX_TYPE, &status) == 0 &&
           (status.stx_attributes & STATX_ATTR_IMMUTABLE);
}

bool XpIsFileReadable(const XpString& path)
{
    return XpIsFile(path) && XpIsReadablePath(path);
}

XpString XpFindProgram(const XpString& name)
{
    const auto isProgram = [](const XpString& path) { return XpIsFile(path) && MayAccess(path, X_OK); };
    if (name.Find('/') >= 0)
        return isProgram(name) ? name : XpString();
    const char* folders = std::getenv("PATH");
    std::istringstream list(folders ? folders : "");
    for (std::string folder; !name.IsEmpty() && std::getline(list, folder, ':');) {
        const XpString path = XpJoinPath(folder.c_str(), name);
        if (folder.starts_with('/') && isProgram(path))
            return path;
    }
    return "";
}

bool XpIsSamePath(const XpString& a, const XpString& b)
{
    if (a == b)
        return true;
    const auto number = XpGetFileNumber(a);
    const auto other = XpGetFileNumber(b);
    // Some volumes give a file another number for each spelling of its name.
    return number && other && (number == other || XpIsSamePlace(XpFilePlace(a), XpFilePlace(b)));
}

std::optional<std::pair<uint64_t, uint64_t>> XpGetFileNumber(const XpString& path)
{
    struct stat status;
    return Stat(path, &status) ? std::optional(std::pair<uint64_t, uint64_t>(status.st_dev, status.st_ino))
                               : std::nullopt;
}

std::optional<XpFileFacts> XpGetFileFacts(const XpString& path)
{
    constexpr unsigned wanted = STATX_TYPE | STATX_INO | STATX_SIZE | STATX_MTIME | STATX_CTIME | STATX_BTIME;
    struct statx status;
    if (statx(AT_FDCWD, path, 0, wanted, &status) != 0 || !S_ISREG(status.stx_mode))
        return {};
    const auto toTime = [](const statx_timestamp& time) {
        return time.tv_sec * 1'000'000'000 + time.tv_nsec;
    };
    const int64_t written = toTime(status.stx_mtime);
    const int64_t born = status.stx_mask & STATX_BTIME ? toTime(status.stx_btime) : 0;
    const int64_t changed = XpIsInPlasmasPlaces(path) ? written : toTime(status.stx_ctime);
    return XpFileFacts{int64_t(status.stx_size), written, status.stx_ino, born,
                       born ? born : changed,    changed};
}

bool XpKeepsFileNumbers(const XpString& path)
{
    return KeepsFileNumbers(XpGetVolumeType(path));
}

bool XpKeepsFolderNumbers(const XpString& path)
{
    return KeepsFolderNumbers(XpGetVolumeType(path));
}

XpString XpGetFileState(const XpString& path)
{
    struct statx status;
    XpString state;
    if (statx(AT_FDCWD, path, 0, STATX_INO | STATX_SIZE | STATX_MTIME, &status) == 0)
        state.Format("%llx-%llx-%llx.%x", static_cast<unsigned long long>(status.stx_ino),
                     static_cast<unsigned long long>(status.stx_size),
                     static_cast<unsigned long long>(status.stx_mtime.tv_sec), status.stx_mtime.tv_nsec);
    return state;
}

XpString XpGetVolumeMark(const XpString& path)
{
    struct stat status;
    struct statfs volume;
    return Stat(path, &status) && StatVolume(path, status.st_dev, &volume)
               ? DescribeVolume(path, volume, status.st_dev)
               : "";
}

XpString XpGetFolderMark(const XpString& path)
{
    return DescribeFolder(path, false);
}

XpString XpGetFolderIdentity(const XpString& path)
{
    return DescribeFolder(path, true);
}

XpString XpFollowLinks(const XpString& path)
{
    std::array<char, PATH_MAX> place;
    return realpath(path, place.data()) ? XpString(place.data()) : path;
}

XpString XpFindFreePath(const XpString& wanted)
{
    XpString folder, title, extension;
    XpSplitPath(wanted, &folder, &title, &extension);
    for (int number = 0;; ++number) {
        XpString name = title + extension;
        if (number > 0)
            name.Format("%s(%d)%s", title.c_str(), number, extension.c_str());
        XpString path = folder + name;
        if (name.GetLength() > XpLongestFileName) {
            title = WithoutFirstCharacter(title);
            if (title.IsEmpty())
                return path;
            number = -1;
        } else if (!XpIsFile(path)) {
            return path;
        }
    }
}

XpString XpAddFreeEnding(const XpString& path, const char* ending)
{
    XpString free = path + ending;
    struct stat status;
    for (int number = 2; lstat(free, &status) == 0; ++number)
        free.Format("%s%s%d", path.c_str(), ending, number);
    return free;
}

bool XpCanHoldName(const XpString& path)
{
    const XpString name = XpGetFileName(path);
    const XpString folder = XpGetDirectory(path);
    const auto isPlain = [](char character) {
        return character >= ' ' && character <= '~' &&
               std::string_view("\"*:<>?\\|").find(character) == std::string_view::npos;
    };
    // Disks that know files without a name take any character in a name.
    if (std::ranges::all_of(name.GetView(), isPlain) || Descriptor(OpenNamelessFile(folder)).IsOpen())
        return true;
    const XpString probe = XpJoinPath(folder, "." + name); // nobody takes it for a new picture
    const XpResult result = XpCreateEmptyFile(probe);
    if (result == XpOK)
        (void)unlink(probe);
    return result != XpErrFileInvalidArg;
}

uint32_t XpGetVolumeType(const XpString& path)
{
    struct stat status;
    struct statfs volume;
    return Stat(path, &status) && StatVolume(path, status.st_dev, &volume) ? uint32_t(volume.f_type) : 0;
}

bool XpIsFatVolume(const XpString& path)
{
    return IsFat(XpGetVolumeType(path));
}

bool XpIsOnSmbServer(const XpString& path)
{
    const uint32_t type = XpGetVolumeType(path);
    return type == SMB2_SUPER_MAGIC || type == CIFS_SUPER_MAGIC;
}

bool XpIsInPlasmasPlaces(const XpString& path)
{
    return path.Find("/kio-fuse-") >= 0;
}

bool XpMayHaveMovedAside(const XpString& path)
{
    return path.Find("/gvfs/") >= 0 || XpIsInPlasmasPlaces(path) || XpIsOnSmbServer(path);
}

XpResult XpMakeDirectory(const XpString& path)
{
    // Whoever is on the access list of a shared folder may use the new folder in it, too.
    const AccessList list(XpGetDirectory(path), 0777);
    if (mkdir(path, list.IsEmpty() ? 0755 : 0777) == 0) {
        list.GiveToFolder(path);
        return XpOK;
    }
    switch (errno) {
    case EEXIST:
        return XpErrFileExists;
    case ENOENT:
        return XpErrFilePathNotFound;
    case EROFS:
    case EACCES:
        return XpErrFileAccessDenied;
    case EINVAL:
        return XpErrFileInvalidArg; // the name, on a memory card
    default:
        return XpIsDirectory(XpGetDirectory(path)) ? XpErrFileMakeDir : XpErrFilePathNotFound;
    }
}

XpResult XpMakeDirectories(const XpString& path)
{
    if (!path.GetView().starts_with('/'))
        return XpErrFileMakeDir;
    for (xpint32 slash = path.Find('/', 1); slash >= 0; slash = path.Find('/', slash + 1)) {
        const XpResult result = XpMakeDirectory(path.Left(slash));
        if (result != XpOK && result != XpErrFileExists)
            return result;
    }
    return XpMakeDirectory(path);
}

XpResult XpCreateEmptyFile(const XpString& path)
{
    const int descriptor = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor >= 0) {
        close(descriptor);
        return XpOK;
    }
    switch (errno) {
    case EACCES:
        return XpErrFileAccessDenied;
    case EEXIST:
        return XpErrFileExists;
    case EINVAL:
        return XpErrFileInvalidArg;
    case EMFILE:
        return XpErrFileTooManyOpen;
    case ENOSPC:
        return XpErrFileDiskFull;
    default:
        return XpErrFile;
    }
}
