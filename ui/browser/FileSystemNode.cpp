#include "FileSystemNode.h"

#include <algorithm>
#include <filesystem>

namespace {

// Calls `visit` for each visible folder inside, until it returns false. Returns false when the disk doesn't
// answer. Without the right to read a folder, the user has none inside.
template <class Visitor>
bool VisitFolders(const std::filesystem::path& folder, Visitor visit)
{
    std::error_code error;
    std::filesystem::directory_iterator entry(folder, error);
    while (!error && entry != std::filesystem::directory_iterator()) {
        std::error_code noAnswer; // ignored: a broken link, for example, is no folder
        const bool isVisible = !entry->path().filename().native().starts_with('.');
        if (isVisible && entry->is_directory(noAnswer) && !visit(entry->path()))
            break;
        entry.increment(error);
    }
    return !error || error == std::errc::permission_denied;
}

} // namespace

bool IsLastFolder(const XpString& folder)
{
    bool isLast = true;
    VisitFolders(folder.c_str(), [&](const auto&) { return isLast = false; });
    return isLast;
}

FolderList ListFolders(const XpString& folder)
{
    FolderList list{std::chrono::steady_clock::now(), {}};
    const bool isRead = VisitFolders(folder.c_str(), [&](const std::filesystem::path& path) {
        if (path.extension() != ".app") // programs
            list.folders.push_back({path.c_str(), IsLastFolder(path.c_str())});
        return true;
    });
    if (!isRead)
        list.time = {};
    std::ranges::sort(list.folders, {}, [](const FolderOnDisk& each) { return each.path.GetView(); });
    return list;
}

bool IsInFolder(const XpString& path, const XpString& folder)
{
    const std::string_view inner = path.GetView();
    const std::string_view outer = folder.GetView();
    return outer == "/" ||
           (inner.starts_with(outer) && (inner.size() == outer.size() || inner[outer.size()] == '/'));
}
