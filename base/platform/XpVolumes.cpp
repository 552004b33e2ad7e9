#include "XpVolumes.h"

#include "XpFileQueries.h"

#include <algorithm>
#include <fcntl.h>
#include <fstream>
#include <set>
#include <sstream>

namespace {

constexpr const char* mountList = "/proc/self/mountinfo";

// Here the system mounts what is its own. Users reach the home folders otherwise.
constexpr std::string_view systemFolders[] = {"/bin",  "/boot", "/dev",  "/etc",  "/home", "/lib",
                                              "/nix",  "/opt",  "/proc", "/root", "/run",  "/sbin",
                                              "/snap", "/srv",  "/sys",  "/tmp",  "/usr",  "/var"};
constexpr std::string_view userFolder = "/run/media"; // though it lies in one of these

// They hold nothing that stays, or nothing yet.
constexpr std::string_view systemTypes[] = {"autofs", "devtmpfs", "overlay", "proc",
                                            "ramfs",  "squashfs", "sysfs",   "tmpfs"};

// "/" is the only folder whose path ends in one.
std::string_view TrimRoot(std::string_view folder)
{
    return folder == "/" ? std::string_view() : folder;
}

bool IsBelow(std::string_view path, std::string_view folder)
{
    folder = TrimRoot(folder);
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

// `rest` is empty or begins with "/".
std::string Join(std::string_view folder, std::string_view rest)
{
    const std::string path = std::string(TrimRoot(folder)) + std::string(rest);
    return path.empty() ? "/" : path;
}

// Blanks and the like are written as three octal digits behind a backslash.
std::string Decode(std::string_view text)
{
    std::string path;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 3 < text.size()) {
            path += char((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 + (text[i + 3] - '0'));
            i += 3;
        } else {
            path += text[i];
        }
    }
    return path;
}

struct Mount
{
    std::string device;
    std::string root; // the folder of the device that is mounted
    std::string path;
    std::string type;
};

std::vector<Mount> ReadMounts(std::string_view text)
{
    std::vector<Mount> mounts;
    std::istringstream lines{std::string(text)};
    for (std::string line; std::getline(lines, line);) {
        // Numbers of the mount and its parent, device, what of the device, where, options up to a hyphen,
        // type.
        std::istringstream fields(line);
        std::string skipped;
        Mount mount;
        fields >> skipped >> skipped >> mount.device >> mount.root >> mount.path;
        while (fields >> skipped && skipped != "-") {
        }
        fields >> mount.type;
        mount.root = Decode(mount.root);
        mount.path = Decode(mount.path);
        if (fields)
            mounts.push_back(std::move(mount));
    }
    return mounts;
}

std::string ReadMountList()
{
    std::ostringstream mounts;
    mounts << std::ifstream(mountList).rdbuf();
    return mounts.str();
}

// The last of those that lie deepest hides the others.
const Mount* FindMount(const std::vector<Mount>& mounts, std::string_view path)
{
    const Mount* found = nullptr;
    for (const Mount& mount : mounts)
        if (IsBelow(path, mount.path) && (!found || mount.path.size() >= found->path.size()))
            found = &mount;
    return found;
}

bool IsShown(const std::string& path, const std::string& type)
{
    if (path == "/")
        return true;
    const auto holds = [&](std::string_view folder) { return IsBelow(path, folder); };
    return (holds(userFolder) || std::ranges::none_of(systemFolders, holds)) &&
           std::ranges::find(systemTypes, type) == std::end(systemTypes) && !XpIsHiddenName(path.c_str());
}

} // namespace

std::vector<XpString> XpListVolumes()
{
    return XpListVolumes(ReadMountList());
}

std::vector<XpString> XpListVolumes(std::string_view mounts)
{
    std::set<XpString> volumes{"/"};
    for (const Mount& mount : ReadMounts(mounts))
        if (IsShown(mount.path, mount.type))
            volumes.insert(mount.path.c_str());
    return {volumes.begin(), volumes.end()};
}

XpString XpFollowMounts(const XpString& path)
{
    return XpFollowMounts(ReadMountList(), path);
}

XpString XpFollowMounts(std::string_view text, const XpString& path)
{
    const std::vector<Mount> mounts = ReadMounts(text);
    const Mount* const own = FindMount(mounts, path.GetView());
    if (!own)
        return path;
    const std::string place = Join(own->root, path.GetView().substr(TrimRoot(own->path).size()));
    for (const Mount& mount : mounts) {
        if (mount.device != own->device || !IsBelow(place, mount.root))
            continue;
        const std::string other =
            Join(mount.path, std::string_view(place).substr(TrimRoot(mount.root).size()));
        if (FindMount(mounts, other) == &mount) // else another disk lies there
            return other.c_str();
    }
    return path;
}

int XpOpenVolumeEvents()
{
    return open(mountList, O_RDONLY | O_CLOEXEC);
}
