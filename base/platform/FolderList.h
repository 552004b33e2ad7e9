#pragma once

#include "XpString.h"

#include <optional>
#include <vector>

struct FolderEntry
{
    XpString name;
    bool isFolder;  // false for a link to a folder
    bool isSpecial; // but a pipe, a device, or a link to one or to a folder
};

// The entries of an open folder by name, without regard to the case of ASCII letters; nothing when it
// cannot be read.
std::optional<std::vector<FolderEntry>> ListFolder(int folder);
