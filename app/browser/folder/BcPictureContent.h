#pragma once

#include "XpString.h"

#include <tuple>

// What a picture tells of itself, under whatever name. To know it, its file must be read.
struct BcPictureContent
{
    XpString pixels{};       // a hash: whoever writes tags, stars or settings into the file leaves them
    XpString formerPixels{}; // the same as earlier versions of the program knew it
    XpString taken{};        // when, and with which camera; empty when the file doesn't tell
    XpString frame{};        // of those taken in that second, also empty
    bool isFinal = false;    // a raw file: nobody edits its pixels
    bool isPlain = false;    // as a black frame: others may have its pixels, too

    bool IsRead() const { return !pixels.IsEmpty() || !formerPixels.IsEmpty(); }
    // The label file doesn't keep what the pixels themselves tell.
    bool operator==(const BcPictureContent& other) const
    {
        return std::tie(pixels, formerPixels, taken, frame, isFinal) ==
               std::tie(other.pixels, other.formerPixels, other.taken, other.frame, other.isFinal);
    }
};

// Reads a few places of the file, which needs no more time for a large one. Without pixels when the file
// can't be read, or isn't complete yet. The former ones are read when somebody needs them.
BcPictureContent BcReadPictureContent(const XpString& path, bool withFormerPixels);
