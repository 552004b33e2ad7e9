#pragma once

#include "XpString.h"

#include <tuple>

// What a picture tells of itself, under whatever name. To know it, its file must be read.
struct BcPictureContent
{
    XpString pixels{};    // a hash: whoever writes tags, stars or settings into the file leaves them
    XpString taken{};     // when, and with which camera; empty when the file doesn't tell
    XpString subSecond{}; // of those taken in that second, also empty
    bool isFinal = false; // a raw file: nobody edits its pixels
    bool isPlain = false; // as a black frame: others may have its pixels, too

    bool IsRead() const { return !pixels.IsEmpty(); }
    // The label file doesn't keep what the pixels themselves tell.
    bool operator==(const BcPictureContent& other) const
    {
        return std::tie(pixels, taken, subSecond, isFinal) ==
               std::tie(other.pixels, other.taken, other.subSecond, other.isFinal);
    }
};

// Reads a few places of the file, which needs no more time for a large one. Without pixels when the file
// can't be read, or isn't complete yet.
BcPictureContent BcReadPictureContent(const XpString& path);
