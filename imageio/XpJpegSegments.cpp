#include "XpJpegSegments.h"

#include "XpAbstractFile.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr int startOfScan = 0xDA;
constexpr int64_t longestName = 40;
// Real files have some hundred. In memory, a segment may take 14 times as much as in the file.
constexpr size_t mostSegments = 100'000;

bool IsApplications(int marker)
{
    return marker >= XpJpeg::app0 && marker <= XpJpeg::app0 + 15;
}

std::string ReadName(const XpReadAt& read, const XpJpegSegment& segment)
{
    std::array<char, longestName + 1> text{};
    if (!IsApplications(segment.marker) ||
        !read(segment.position, text.data(), std::min(segment.length, longestName)))
        return {};
    return text.data();
}

} // namespace

XpResult ReadJpegSegments(const XpReadAt& read, int64_t offset, std::vector<XpJpegSegment>* segments)
{
    segments->clear();
    std::array<unsigned char, 2> bytes;
    if (!read(offset, bytes.data(), 2) || bytes[0] != 0xFF || bytes[1] != XpJpeg::startOfImage)
        return XpErrImageUnsupported;
    for (int64_t position = offset + 2;
         segments->size() < mostSegments && read(position, bytes.data(), 2) && bytes[0] == 0xFF;) {
        const int marker = bytes[1];
        if (marker == 0xFF) { // one of any number of bytes that fill up the space between two segments
            ++position;
            continue;
        }
        position += 2;
        if (XpJpeg::IsBare(marker))
            continue;
        if (marker == startOfScan || marker == XpJpeg::endOfImage || !read(position, bytes.data(), 2))
            break;
        const int64_t length = bytes[0] << 8 | bytes[1];
        if (length < 2)
            break;
        XpJpegSegment segment{.marker = marker, .position = position + 2, .length = length - 2};
        segment.name = ReadName(read, segment);
        segments->push_back(std::move(segment));
        position += length;
    }
    return XpOK;
}

XpResult ReadJpegSegments(XpAbstractFile* file, int64_t offset, std::vector<XpJpegSegment>* segments)
{
    const auto read = [&](int64_t position, void* bytes, int64_t length) {
        return length == 0 || (file->Seek(position) == XpOK && file->ReadExact(bytes, length) == XpOK);
    };
    return ReadJpegSegments(read, offset, segments);
}

XpForeignSegments ReadForeignSegments(XpAbstractFile* file, int64_t offset)
{
    constexpr std::string_view own[] = {
        XpJpeg::tagsName, XpJpeg::profileName, XpJpeg::indexName, "JFIF", "JFXX", "Adobe"};
    std::vector<XpJpegSegment> segments;
    XpForeignSegments foreign;
    if (ReadJpegSegments(file, offset, &segments) != XpOK)
        return foreign;
    for (const XpJpegSegment& segment : segments) {
        // Credentials vouch for the old pixels.
        const bool hasCredentials = segment.marker == XpJpeg::app0 + 11 && segment.name.starts_with("JP");
        if ((!IsApplications(segment.marker) && segment.marker != XpJpeg::comment) || hasCredentials ||
            std::ranges::find(own, segment.name) != std::end(own))
            continue;
        std::vector<unsigned char> bytes(size_t(segment.length));
        if (file->Seek(segment.position) == XpOK && file->ReadExact(bytes.data(), segment.length) == XpOK)
            foreign.push_back({segment.marker, std::move(bytes)});
    }
    return foreign;
}

bool FindJpegTags(const std::vector<XpJpegSegment>& segments, int64_t* position, int64_t* length)
{
    const auto tags = std::ranges::find_if(segments, [](const XpJpegSegment& segment) {
        return segment.name == XpJpeg::tagsName && segment.length > XpJpeg::tagsHeader;
    });
    if (tags == segments.end())
        return false;
    *position = tags->position + XpJpeg::tagsHeader;
    *length = tags->length - XpJpeg::tagsHeader;
    return true;
}
