#pragma once

#include "XpString.h"

#include <tuple>

// What tells a picture from others, whatever its file is called. To know it, the file must be read.
struct BcPictureContent
{
    XpString pixels{};    // a hash, which tags, stars and settings in the file don't change
    XpString taken{};     // when, and with which camera; empty when the file doesn't tell
    XpString subSecond{}; // the fraction of that second; often empty
    bool isFinal = false; // a raw file, but not of the first generation: nobody edits its pixels
    bool isPlain = false; // nearly one colour, as a black frame: others may have the same pixels

    bool IsRead() const { return !pixels.IsEmpty(); }
    // Without isPlain, which the label file doesn't keep.
    bool operator==(const BcPictureContent& other) const
    {
        return std::tie(pixels, taken, subSecond, isFinal) ==
               std::tie(other.pixels, other.taken, other.subSecond, other.isFinal);
    }
};

// Mostly reads only a few places of the file, but all of a JPEG file that lacks its end. Then, and when the
// file can't be read, `pixels` is empty. A TIFF or raw file may have `pixels` before its last part is there.
BcPictureContent BcReadPictureContent(const XpString& path);
