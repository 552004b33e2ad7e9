#pragma once

#include "XpString.h"

#include <cstdint>
#include <optional>
#include <utility>

// Where a file is, whatever path has led there. Files that are written anew keep it.
struct XpFilePlace
{
    explicit XpFilePlace(const XpString& wanted); // asks the disk

    XpString path;                                       // without any link in it
    std::optional<std::pair<uint64_t, uint64_t>> folder; // the number of the one that holds it, at that time
};

// Whether two places are one: memory cards and other volumes make no difference between letter cases, and a
// folder may be mounted twice. Hard links are files of their own: a save puts a new file into the place of
// one of them. Disks are only asked about paths that differ in nothing but letter case, and about folders
// that had the same number.
bool XpIsSamePlace(const XpFilePlace& a, const XpFilePlace& b);
