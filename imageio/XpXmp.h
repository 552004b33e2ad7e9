#pragma once

#include "XpResult.h"

#include <cstdint>
#include <span>
#include <vector>

class XpAbstractFile;

// Editors keep a copy of a picture's orientation in their XMP, and believe that one: it follows when a
// picture is turned. What has none gets none.

void XpSetXmpOrientation(std::span<unsigned char> xmp, uint16_t orientation);

// The same inside the file of a JPEG or TIFF picture that begins at `offset`, whose TIFF header is at
// `header`: its XMP gets the orientation of its tags. No other byte changes.
XpResult XpUpdateXmpOrientation(XpAbstractFile* file, int64_t offset, int64_t header);

// Leaves out what may hold a picture: small copies, and what phones keep beside their portraits. All short
// texts stay, and long captions.
void XpForgetXmpPictures(std::vector<unsigned char>* xmp);

// Leaves out the longest properties, such as the history of an editor, until the rest has that size. Titles,
// captions and keywords go last.
void XpShortenXmp(std::vector<unsigned char>* xmp, size_t size);

// Takes over the properties of a second text that aren't in the first, if it can be read.
void XpJoinXmp(std::vector<unsigned char>* xmp, std::span<const unsigned char> more);
