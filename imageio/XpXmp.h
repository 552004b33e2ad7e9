#pragma once

#include "XpResult.h"

#include <cstdint>
#include <span>
#include <vector>

class XpAbstractFile;

// Editors keep a copy of a picture's orientation in XMP, and prefer it to that of the tags. So it has to
// change when a picture is turned. XMP without an orientation doesn't get one.

void XpSetXmpOrientation(std::span<unsigned char> xmp, uint16_t orientation);

// Sets the orientation in the XMP of a JPEG or TIFF file to that of its tags. The picture begins at `offset`,
// and its TIFF header at `header`. No other byte changes.
XpResult XpUpdateXmpOrientation(XpAbstractFile* file, int64_t offset, int64_t header);

// Removes all properties that may hold a picture, such as small copies, or the depth maps of phones. Short
// texts and long captions stay. XMP that can't be parsed is emptied.
void XpForgetXmpPictures(std::vector<unsigned char>* xmp);

// Removes the longest properties, such as the history of an editor, until the rest fits into `size` bytes.
// Titles, captions and keywords go last. XMP that can't be parsed stays as it is.
void XpShortenXmp(std::vector<unsigned char>* xmp, size_t size);

// Adds the properties of a second XMP text that the first one lacks, if the second can be read.
void XpJoinXmp(std::vector<unsigned char>* xmp, std::span<const unsigned char> more);
