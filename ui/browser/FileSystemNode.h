#pragma once

#include "XpSharedPtr.h"
#include "XpString.h"

#include <chrono>
#include <utility>
#include <vector>

// One row of the folder tree: a folder, with the folders inside it as they were read last, or a heading. It
// belongs to the main thread, like the tree.
struct FileSystemNode : std::enable_shared_from_this<FileSystemNode>
{
    enum Kind
    {
        Folder,
        Volume,
        UserFolder,
        // The two headings at the top, which are no folders.
        Volumes,
        Users,
    };

    XpString path; // empty for headings
    Kind kind = Folder;
    bool isLastFolder = false; // whether there is no folder inside, as far as is known
    enum
    {
        Closed,
        BeingRead,
        Read,
    } state = Closed;
    bool isOutdated = false; // it may have changed since its reading began

    FileSystemNode* parent = nullptr;
    std::vector<XpSharedPtr<FileSystemNode>> children;
    std::chrono::steady_clock::time_point listTime; // when the reading of the children began
    std::chrono::steady_clock::time_point lastTime; // when the disk was asked for isLastFolder

    // Sets isLastFolder, unless a later answer is known already. Returns whether this has changed it.
    bool SetLastFolder(bool isLast, std::chrono::steady_clock::time_point time)
    {
        if (time < lastTime)
            return false;
        lastTime = time;
        return std::exchange(isLastFolder, isLast) != isLast;
    }
};

// A folder inside another one, as the disk lists it.
struct FolderOnDisk
{
    XpString path;
    bool isLastFolder = false;
};

struct FolderList
{
    std::chrono::steady_clock::time_point time; // when its reading began
    std::vector<FolderOnDisk> folders;
};

// Returns the visible folders inside a folder, sorted by name; links to folders count, programs (*.app)
// don't. Empty without the right to read the folder. When its disk doesn't answer, the list has the earliest
// time, so that it replaces no other. Not for the main thread: the disk may be slow, or hang.
FolderList ListFolders(const XpString& folder);
// Whether there is no visible folder inside. Not for the main thread either.
bool IsLastFolder(const XpString& folder);

// Also true for the folder itself.
bool IsInFolder(const XpString& path, const XpString& folder);
