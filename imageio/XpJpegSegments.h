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
    int64_t position = 0; // of what it holds, with the name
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
// What these put before their content, with the name.
constexpr int64_t tagsHeader = 6;
constexpr int64_t profileHeader = 14;

// Markers without content: one that means nothing, and those that restart the decoder.
constexpr bool IsBare(int marker)
{
    return marker == 0x01 || (marker >= 0xD0 && marker <= startOfImage);
}

} // namespace XpJpeg

// Copies exactly `length` bytes from a position, or answers false.
using XpReadAt = std::function<bool(int64_t position, void* bytes, int64_t length)>;

// Everybody who looks for something in a JPEG picture looks through these: programs write their segments in
// any order. `segments` gets all those from the start of the picture at `offset` to its image data, or as far
// as they can be followed. XpErrImageUnsupported when no JPEG picture begins there.
XpResult ReadJpegSegments(const XpReadAt& read, int64_t offset, std::vector<XpJpegSegment>* segments);
XpResult ReadJpegSegments(XpAbstractFile* file, int64_t offset, std::vector<XpJpegSegment>* segments);

// What other programs have put into a picture beside its tags: titles, keywords, comments. It goes along byte
// by byte when the picture is written anew.
struct XpForeignSegment
{
    int marker;
    std::vector<unsigned char> bytes;
};
using XpForeignSegments = std::vector<XpForeignSegment>;

// Without what describes the coding of these very pixels, and what cameras and we write ourselves.
XpForeignSegments ReadForeignSegments(XpAbstractFile* file, int64_t offset);

// The position of the TIFF header before the picture's tags, and the length from there. The first ones count.
// False when it has none.
bool FindJpegTags(const std::vector<XpJpegSegment>& segments, int64_t* position, int64_t* length);
