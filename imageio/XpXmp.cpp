#include "XpXmp.h"

#include "XpJpegSegments.h"
#include "XpTiffWalker.h"

#include <string_view>

namespace {

constexpr uint16_t tagOrientation = 274;
constexpr uint16_t tagXmp = 700;
constexpr int64_t largestXmp = 16 << 20;

// The places of the digits in tiff:Orientation="6" and <tiff:Orientation>6</tiff:Orientation>.
std::vector<size_t> FindOrientations(std::string_view xmp)
{
    constexpr std::string_view name = "tiff:Orientation";
    std::vector<size_t> places;
    for (size_t at = xmp.find(name); at != std::string_view::npos; at = xmp.find(name, at)) {
        at += name.size();
        const size_t value = xmp.find_first_not_of(" \t\r\n=>\"'", at);
        if (value != std::string_view::npos && value > at && xmp[value] >= '1' && xmp[value] <= '8')
            places.push_back(value);
    }
    return places;
}

std::string_view AsText(std::span<const unsigned char> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace

void XpSetXmpOrientation(std::span<unsigned char> xmp, uint16_t orientation)
{
    if (orientation < 1 || orientation > 8)
        return;
    for (const size_t place : FindOrientations(AsText(xmp)))
        xmp[place] = static_cast<unsigned char>('0' + orientation);
}

XpResult XpUpdateXmpOrientation(XpAbstractFile* file, int64_t offset, int64_t header)
{
    XpTiffWalker walker(file, header);
    XpTiffWalker::Entry entry;
    if (walker.ReadHeader() != XpOK ||
        !walker.Find(walker.GetIFD0(), {tagOrientation, XpTiffTagShort}, &entry))
        return XpOK;
    const uint32_t orientation = walker.ReadInteger(entry);
    if (orientation < 1 || orientation > 8)
        return XpOK;
    const char digit = char('0' + orientation);
    std::vector<std::pair<int64_t, int64_t>> blocks; // places and lengths
    if (walker.Find(walker.GetIFD0(), tagXmp, &entry)) {
        const int64_t length = int64_t{entry.count} * XpGetTiffTypeSize(entry.type);
        if (length > 4 && length <= largestXmp)
            blocks.emplace_back(walker.At(entry.value), length);
    }
    std::vector<XpJpegSegment> segments;
    if (ReadJpegSegments(file, offset, &segments) == XpOK)
        for (const XpJpegSegment& segment : segments)
            if (segment.name.starts_with(XpJpeg::xmpName))
                blocks.emplace_back(segment.position, segment.length);

    for (const auto& [position, length] : blocks) {
        std::vector<unsigned char> xmp(static_cast<size_t>(length));
        if (!walker.ReadAt(position, xmp.data(), length))
            continue;
        for (const size_t place : FindOrientations(AsText(xmp)))
            if (const XpResult result = walker.WriteAt(position + int64_t(place), &digit, 1))
                return result;
    }
    return XpOK;
}
