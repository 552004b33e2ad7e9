#pragma once

#include "XpString.h"

#include <optional>
#include <vector>

struct FolderEntry
{
    XpString name;
    bool isFolder;  // false for a link to a folder
    bool isSpecial; // a pipe, a device, or a link to one or to a folder; false for folders
};

// Returns the entries of an open folder, sorted by name without regard to the case of ASCII letters, or
// nothing when it can't be read.
std::optional<std::vector<FolderEntry>> ListFolder(int folder);
