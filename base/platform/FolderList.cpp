#include "FolderList.h"

#include <algorithm>
#include <cerrno>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct CloseFolder
{
    void operator()(DIR* folder) const { closedir(folder); }
};

bool IsFolder(int folder, const dirent& entry)
{
    struct stat status;
    if (entry.d_type != DT_UNKNOWN)
        return entry.d_type == DT_DIR;
    return fstatat(folder, entry.d_name, &status, AT_SYMLINK_NOFOLLOW) == 0 && S_ISDIR(status.st_mode);
}

// Nearly all entries say what they are. Only links and old volumes need another look.
bool IsFile(int folder, const dirent& entry)
{
    struct stat status;
    if (entry.d_type != DT_UNKNOWN && entry.d_type != DT_LNK)
        return entry.d_type == DT_REG;
    return fstatat(folder, entry.d_name, &status, 0) != 0 ||
           S_ISREG(status.st_mode); // also a link to nothing
}

bool ComesFirst(const FolderEntry& a, const FolderEntry& b)
{
    const int order = a.name.CompareNoCase(b.name);
    return order != 0 ? order < 0 : a.name < b.name;
}

} // namespace

std::optional<std::vector<FolderEntry>> ListFolder(int folder)
{
    // The stream closes its descriptor, so it gets one of its own, which also starts at the first entry.
    const int own = openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const std::unique_ptr<DIR, CloseFolder> stream(own < 0 ? nullptr : fdopendir(own));
    if (!stream)
        return {};
    std::vector<FolderEntry> entries;
    for (;;) {
        errno = 0; // nothing else tells an error from the end
        const dirent* entry = readdir(stream.get());
        if (!entry)
            break;
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..")
            continue;
        const bool isFolder = IsFolder(folder, *entry);
        entries.push_back({entry->d_name, isFolder, !isFolder && !IsFile(folder, *entry)});
    }
    if (errno != 0)
        return {};
    std::ranges::sort(entries, ComesFirst);
    return entries;
}
