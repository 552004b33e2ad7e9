#pragma once

#include "XpString.h"

#include <cstdint>
#include <vector>

// What a file holds, as far as its name tells. Codes are compared and never taken apart; the first digit
// is 1 for pictures and 2 for films.
enum XpFileType : uint32_t
{
    XpFileTypeJpeg = 0x10000100,
    XpFileTypeJpegFamily = 0x10000101, // reported by XpImageProperty for all JPEG files, also .thm
    XpFileTypeThm = 0x10000105,        // a small JPEG picture that a camera puts beside its files
    XpFileTypeTiff = 0x10000201,
    XpFileTypeGif = 0x10000301,
    XpFileTypeKTF = 0x10010401,  // the first raw container
    XpFileTypeKT2 = 0x10010402,  // the second one
    XpFileTypeQLB = 0x10020401,  // an older raw format that is not read
    XpFileTypePNX = 0x10030401,  // the raw files of the cameras
    XpFileTypePnxX = 0x10030402, // those of the second generation: found inside a file, never by its name
    XpFileTypeMpeg = 0x20001100,
    XpFileTypeMpegTS = 0x20021100,
    XpFileTypeMmv = 0x20021103,
    XpFileTypeMp4 = 0x20031100,
    XpFileTypeAvi = 0x20001200,
    XpFileTypeWmv = 0x20001301,
    XpFileTypeOther = 0x01000000,
};

// By the extension, in any letter case. The disk isn't asked.
XpFileType XpGetFileTypeCode(const XpString& path);
// Returns the extensions that files of this type may have: ".jpg", ".jpeg" and so on.
std::vector<XpString> XpGetExtensions(XpFileType type);
bool XpIsJpegPath(const XpString& path); // also for the small pictures beside camera files
bool XpIsTiffPath(const XpString& path);

enum class XpPictureKind
{
    None,
    Jpeg,
    Tiff,
    Raw,
};

// Returns which kind of reader the picture of a file needs, by its extension.
XpPictureKind XpGetPictureKind(const XpString& path);
