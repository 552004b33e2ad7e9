#pragma once

#include "XpSharedPtr.h"
#include "XpString.h"

#include <chrono>
#include <utility>
#include <vector>

// One folder of the folder tree, with the folders inside it as they were when it was opened. It belongs to
// the main thread, like the tree.
struct FileSystemNode : std::enable_shared_from_this<FileSystemNode>
{
    enum Kind
    {
        Folder,
        Volume,
        UserFolder,
        // The two at the top, which are no folders.
        Volumes,
        Users,
    };

    XpString path; // empty at the top
    Kind kind = Folder;
    bool isLastFolder = false; // nothing to open, as far as is known
    enum
    {
        Closed,
        BeingRead,
        Read,
    } state = Closed;
    bool isOutdated = false; // it may have changed since its reading began

    FileSystemNode* parent = nullptr;
    std::vector<XpSharedPtr<FileSystemNode>> children;
    std::chrono::steady_clock::time_point listTime; // of the list that they are from
    std::chrono::steady_clock::time_point lastTime; // when isLastFolder was looked for

    // Unless that was looked for before what is known. Answers whether it is new.
    bool SetLastFolder(bool isLast, std::chrono::steady_clock::time_point time)
    {
        if (time < lastTime)
            return false;
        lastTime = time;
        return std::exchange(isLastFolder, isLast) != isLast;
    }
};

// What the disk says of a folder in a folder.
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

// The visible folders inside a folder, by name; links to folders count. Nothing when it can't be read. Not
// for the main thread: the disk may be slow, or hang.
FolderList ListFolders(const XpString& folder);
// Whether it has none inside. This one may hang too.
bool IsLastFolder(const XpString& folder);

// Also true for the folder itself.
bool IsInFolder(const XpString& path, const XpString& folder);
