#pragma once

#include "XpString.h"

#include <optional>
#include <vector>

// The pictures of a folder that the browser shows, by name and without those of the folders below: full
// paths. Nothing when the folder can't be read.
std::optional<std::vector<XpString>> ListFolderFiles(const XpString& folder);

// Whether it shows a file of this name.
bool IsBrowsedFile(const XpString& path);
