#include "JpegColorSpace.h"

#include "TIFFTagParser.h"
#include "XpJpegSegments.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace quor_velmic {
namespace {

using namespace std::string_view_literals;
using TIFFTagParser::TIFFSourceAccessorFILE;

// Size, maker, version, class, colour space, connection space, date, signature, platform and flags.
constexpr std::string_view wideGamutProfile = "\x00\x00\x02\x30"
                                              "ADBE\x02\x10\x00\x00mntrRGB XYZ "
                                              "\x07\xD0\x00\x08\x00\x0B\x00\x13\x00\x37\x00\x27"
                                              "acspAPPL\x00\x00\x00\x00"sv;

bool IsUncalibrated(TIFFSourceAccessorFILE& file, int64_t place, int64_t length)
{
    // Places inside the tags count from their own header.
    std::vector<uint8_t> block(length);
    if (!file.Read(block.data(), place, block.size()))
        return false;
    TIFFTagParser::TIFFSourceAccessorMemory source(block);
    TIFFTagParser::TIFF tiff(source);
    return tiff.OpenIFD(tiff.OpenFirstIFD().GetLong(34665)).GetShort(40961) == 0xFFFF;
}

} // namespace

bool IsWideGamutProfile(std::span<const uint8_t> profile)
{
    return profile.size() >= wideGamutProfile.size() &&
           std::memcmp(profile.data(), wideGamutProfile.data(), wideGamutProfile.size()) == 0;
}

XpColorSpace ReadJpegColorSpace(FILE* jpeg)
{
    TIFFSourceAccessorFILE file(jpeg);
    const auto read = [&](int64_t place, void* bytes, int64_t length) {
        return file.Read(bytes, place, length);
    };
    std::vector<XpJpegSegment> segments;
    int64_t place = 0, length = 0;
    if (ReadJpegSegments(read, 0, &segments) != XpOK || !FindJpegTags(segments, &place, &length) ||
        !IsUncalibrated(file, place, length))
        return XpColorSpaceSrgb;

    const auto profile = std::ranges::find(segments, XpJpeg::profileName, &XpJpegSegment::name);
    if (profile == segments.end() || profile->length < XpJpeg::profileHeader)
        return XpColorSpaceAdobeRgb;
    std::vector<uint8_t> start(profile->length - XpJpeg::profileHeader);
    const bool isRead = file.Read(start.data(), profile->position + XpJpeg::profileHeader, start.size());
    return isRead && IsWideGamutProfile(start) ? XpColorSpaceWideGamut : XpColorSpaceAdobeRgb;
}

} // namespace quor_velmic
