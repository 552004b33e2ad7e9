#include "Trash.h"

#include "Descriptor.h"
#include "WrittenFile.h"
#include "XpFileQueries.h"
#include "XpFileTransfer.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <array>
#include <cerrno>
#include <climits>
#include <ctime>
#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct TrashFolder
{
    XpString path;
    XpString volume; // paths in records begin here; empty in the user's own Trash
};

bool FindDevice(const XpString& path, dev_t* device)
{
    struct stat status;
    if (lstat(path, &status) != 0)
        return false;
    *device = status.st_dev;
    return true;
}

// The highest folder on the volume of the given one.
XpString FindVolume(XpString folder, dev_t device)
{
    while (folder != "/") {
        XpString parent = XpGetDirectory(folder);
        if (parent != "/")
            XpRemoveTrailingSlash(parent);
        dev_t parentDevice = 0;
        if (!FindDevice(parent, &parentDevice) || parentDevice != device)
            break;
        folder = parent;
    }
    return folder;
}

// Makes the folder if it's missing. What another user may have prepared there isn't accepted; a link of the
// user's own is.
bool MakeOwnFolder(const XpString& path)
{
    // A new folder must reach the disk first: on a memory card, all that comes into it would otherwise be
    // lost with it.
    if (mkdir(path, 0700) == 0)
        (void)FlushToDisk(Descriptor(open(XpGetDirectory(path), O_RDONLY | O_DIRECTORY | O_CLOEXEC)));
    struct stat entry;
    struct stat folder;
    return lstat(path, &entry) == 0 && entry.st_uid == geteuid() && stat(path, &folder) == 0 &&
           S_ISDIR(folder.st_mode) && folder.st_uid == geteuid();
}

XpString GetHomeTrash()
{
    const XpString parent = XpGetDataFolders().front();
    (void)XpMakeDirectories(parent);
    return XpJoinPath(parent, "Trash");
}

// Whether this is a Trash that an administrator has made for all users; its sticky bit keeps them apart.
bool IsSharedTrash(const XpString& path)
{
    struct stat status;
    return lstat(path, &status) == 0 && S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX);
}

bool PrepareTrash(const XpString& folder, TrashFolder* trash)
{
    dev_t device = 0;
    dev_t trashDevice = 0;
    if (!FindDevice(folder, &device))
        return false;
    trash->path = GetHomeTrash();
    trash->volume = "";
    if (!MakeOwnFolder(trash->path) || !FindDevice(trash->path, &trashDevice) || trashDevice != device) {
        trash->volume = FindVolume(folder, device);
        XpString user;
        user.Format("%u", unsigned(geteuid()));
        const XpString shared = XpJoinPath(trash->volume, ".Trash");
        trash->path = XpJoinPath(shared, user);
        if (!IsSharedTrash(shared) || !MakeOwnFolder(trash->path))
            trash->path = XpJoinPath(trash->volume, ".Trash-" + user);
    }
    return MakeOwnFolder(trash->path) && MakeOwnFolder(trash->path + "/files") &&
           MakeOwnFolder(trash->path + "/info");
}

XpString MakeRecord(const XpString& path)
{
    std::array<char, 32> date{};
    const time_t now = std::time(nullptr);
    tm local;
    if (localtime_r(&now, &local))
        std::strftime(date.data(), date.size(), "%Y-%m-%dT%H:%M:%S", &local);
    XpString record = "[Trash Info]\nPath=" + XpEscapePath(path);
    record.AppendFormat("\nDeletionDate=%s\n", date.data());
    return record;
}

constexpr char recordEnd[] = ".trashinfo";

// Returns the name for an item in the Trash. Its own may be taken there, or too long for the name of the
// record. What is cut off still stands in the record.
XpString MakeName(std::string_view name, int32_t number)
{
    constexpr size_t longest = NAME_MAX - std::string_view(recordEnd).size();
    constexpr size_t longestExtension = 32;
    const size_t dot = name.rfind('.');
    const bool hasExtension = dot != name.npos && name.size() - dot <= longestExtension;
    std::string end(hasExtension ? name.substr(dot) : "");
    std::string_view title = name.substr(0, name.size() - end.size());
    if (number > 0)
        end.insert(0, "(" + std::to_string(number) + ")");
    if (title.size() + end.size() > longest) {
        size_t length = longest - end.size();
        while (length > 0 && (title[length] & 0xC0) == 0x80) // inside a character
            --length;
        title = title.substr(0, length);
    }
    return XpString(title) + end.c_str();
}

enum class Attempt
{
    DONE,
    NAME_TAKEN,
    FAILED
};

// The record comes first, and is on the disk before the file goes: without it, the desktop can't restore
// anything. Its name is reserved by creating it: two programs never use one name.
Attempt MoveUnderName(const XpString& path, const TrashFolder& trash, const XpString& name,
                      const XpString& record)
{
    const XpString recordPath = trash.path + "/info/" + name + recordEnd;
    const XpString place = trash.path + "/files/" + name;
    Descriptor file(open(recordPath, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!file.IsOpen())
        return errno == EEXIST ? Attempt::NAME_TAKEN : Attempt::FAILED;
    const auto length = size_t(record.GetLength());
    // The name of the record reaches the disk with the folder that holds it.
    const Descriptor folder(open(trash.path + "/info", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const bool recorded = write(file, record, length) == ssize_t(length) && FlushToDisk(file) &&
                          file.Close() && FlushToDisk(folder);
    if (recorded && XpMovePath(path, place) == XpOK)
        return Attempt::DONE;
    struct stat status;
    const bool taken = recorded && lstat(place, &status) == 0;
    (void)unlink(recordPath);
    return taken ? Attempt::NAME_TAKEN : Attempt::FAILED;
}

} // namespace

bool HasTrash(const XpString& folder)
{
    TrashFolder trash;
    return PrepareTrash(XpFollowLinks(folder), &trash);
}

bool MoveToTrash(const XpString& path)
{
    const XpString parent = XpGetDirectory(path);
    const XpString folder = XpFollowLinks(parent.IsEmpty() ? "." : parent);
    const XpString name = XpGetFileName(path);
    TrashFolder trash;
    if (name.IsEmpty() || !PrepareTrash(folder, &trash))
        return false;
    const XpString entry = XpJoinPath(folder, name);
    const XpString record = MakeRecord(
        trash.volume.IsEmpty() ? entry
                               : entry.Mid(XpJoinPath(trash.volume, "").GetLength(), entry.GetLength()));
    for (int32_t number = 0; number < 100000; ++number) {
        const Attempt attempt = MoveUnderName(entry, trash, MakeName(name.GetView(), number), record);
        if (attempt != Attempt::NAME_TAKEN)
            return attempt == Attempt::DONE;
    }
    return false;
}
