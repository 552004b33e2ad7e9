#pragma once

#include "XpString.h"

#include <optional>
#include <vector>

// Returns the full paths of a folder's pictures that the browser shows, sorted by name, without those in the
// folders below. Nothing when the folder can't be read.
std::optional<std::vector<XpString>> ListFolderFiles(const XpString& folder);

// Whether the browser shows a file of this name.
bool IsBrowsedFile(const XpString& path);
