#pragma once

#include "XpString.h"

#include <cstdint>
#include <optional>
#include <utility>

// Where a file lies, whatever path has led there. A file that is written anew keeps its place.
struct XpFilePlace
{
    explicit XpFilePlace(const XpString& wanted); // asks the disk

    XpString path;                                       // without any link in it
    std::optional<std::pair<uint64_t, uint64_t>> folder; // the number of its folder when this was made
};

// Whether two places are the same, even if their paths differ: memory cards and other volumes ignore letter
// case, and a folder may be mounted twice. Two hard links to a file are two places, because a save replaces
// only one of them. The disk is only asked about paths that differ in nothing but letter case, and about
// folders that had the same number.
bool XpIsSamePlace(const XpFilePlace& a, const XpFilePlace& b);
