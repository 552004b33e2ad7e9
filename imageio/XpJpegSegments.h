#pragma once

#include "XpResult.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class XpAbstractFile;

// One of the segments that stand before the image data of a JPEG picture.
struct XpJpegSegment
{
    int marker = 0;       // the second byte of its marker
    std::string name{};   // of an APPn segment: the text before its first zero, such as "Exif"
    int64_t position = 0; // where its content begins in the file, with the name
    int64_t length = 0;
};

namespace XpJpeg {

constexpr int startOfImage = 0xD8;
constexpr int endOfImage = 0xD9;
constexpr int app0 = 0xE0;
constexpr int comment = 0xFE;
constexpr int64_t largestSegment = 65533; // without marker and length

// The names of segments that hold the tags, a part of the colour profile, the list of pictures, and XMP.
constexpr std::string_view tagsName = "Exif";
constexpr std::string_view profileName = "ICC_PROFILE";
constexpr std::string_view indexName = "MPF";
constexpr std::string_view xmpName = "http://ns.adobe.com/xap/1.0/";
// Where the tags, or the part of the profile, begin in such a segment.
constexpr int64_t tagsHeader = 6;
constexpr int64_t profileHeader = 14;

// Whether a marker other than endOfImage has no content: one without meaning, restarts of the decoder, and
// the start of a picture.
constexpr bool IsBare(int marker)
{
    return marker == 0x01 || (marker >= 0xD0 && marker <= startOfImage);
}

} // namespace XpJpeg

// Copies exactly `length` bytes from a position, or answers false.
using XpReadAt = std::function<bool(int64_t position, void* bytes, int64_t length)>;

// Lists the segments of the JPEG picture that begins at `offset`, up to its image data or as far as they can
// be followed. Whoever looks for one has to look through them all: programs write them in any order.
// XpErrImageUnsupported when no JPEG picture begins there.
XpResult ReadJpegSegments(const XpReadAt& read, int64_t offset, std::vector<XpJpegSegment>* segments);
XpResult ReadJpegSegments(XpAbstractFile* file, int64_t offset, std::vector<XpJpegSegment>* segments);

// A segment in which other programs keep titles, keywords, comments and the like. It is taken over when the
// picture is written anew.
struct XpForeignSegment
{
    int marker;
    std::vector<unsigned char> bytes;
};
using XpForeignSegments = std::vector<XpForeignSegment>;

// Reads these segments, without those that describe or vouch for the old pixels, and without those that this
// program writes itself.
XpForeignSegments ReadForeignSegments(XpAbstractFile* file, int64_t offset);

// Finds the picture's tags: the position of their TIFF header, and their length from there on. The first tags
// count when there are several. Returns false when there are none.
bool FindJpegTags(const std::vector<XpJpegSegment>& segments, int64_t* position, int64_t* length);
