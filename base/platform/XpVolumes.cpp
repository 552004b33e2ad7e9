#include "XpVolumes.h"

#include "XpFileQueries.h"

#include <algorithm>
#include <fcntl.h>
#include <fstream>
#include <set>
#include <sstream>

namespace {

constexpr const char* mountList = "/proc/self/mountinfo";

// The system mounts its own volumes in these folders. Home folders may be volumes, too, but users reach them
// in other ways.
constexpr std::string_view systemFolders[] = {"/bin",  "/boot", "/dev",  "/etc",  "/home", "/lib",
                                              "/nix",  "/opt",  "/proc", "/root", "/run",  "/sbin",
                                              "/snap", "/srv",  "/sys",  "/tmp",  "/usr",  "/var"};
constexpr std::string_view userFolder = "/run/media"; // shown, although it lies in /run

// Volumes of these types hold no pictures that stay, or nothing yet.
constexpr std::string_view systemTypes[] = {"autofs", "devtmpfs", "overlay", "proc",
                                            "ramfs",  "squashfs", "sysfs",   "tmpfs"};

bool IsBelow(std::string_view path, std::string_view folder)
{
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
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
    std::ostringstream mounts;
    mounts << std::ifstream(mountList).rdbuf();
    return XpListVolumes(mounts.str());
}

std::vector<XpString> XpListVolumes(std::string_view mounts)
{
    std::set<XpString> volumes{"/"};
    std::istringstream lines{std::string(mounts)};
    for (std::string line; std::getline(lines, line);) {
        // The fields of a line: numbers of the mount and of its parent, device, folder on the device, folder
        // where it's mounted, options up to a hyphen, type.
        std::istringstream fields(line);
        std::string skipped, path, type;
        fields >> skipped >> skipped >> skipped >> skipped >> path;
        while (fields >> skipped && skipped != "-") {
        }
        fields >> type;
        path = Decode(path);
        if (fields && IsShown(path, type))
            volumes.insert(path.c_str());
    }
    return {volumes.begin(), volumes.end()};
}

int XpOpenVolumeEvents()
{
    return open(mountList, O_RDONLY | O_CLOEXEC);
}
