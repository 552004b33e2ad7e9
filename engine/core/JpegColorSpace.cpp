#include "JpegColorSpace.h"

#include "TIFFTagParser.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace quor_velmic {
namespace {

using namespace std::string_view_literals;
using TIFFTagParser::TIFFSourceAccessorFILE;

constexpr int startOfImage = 0xFFD8;
constexpr int exifSegment = 0xFFE1;
constexpr int profileSegment = 0xFFE2;

// Size, maker, version, class, colour space, connection space, date, signature, platform and flags.
constexpr std::string_view wideGamutProfile = "\x00\x00\x02\x30"
                                              "ADBE\x02\x10\x00\x00mntrRGB XYZ "
                                              "\x07\xD0\x00\x08\x00\x0B\x00\x13\x00\x37\x00\x27"
                                              "acspAPPL\x00\x00\x00\x00"sv;

// A big-endian number, or -1 behind the end of the file.
int ReadNumber(TIFFSourceAccessorFILE& file, uint64_t place)
{
    std::array<uint8_t, 2> bytes;
    return file.Read(bytes.data(), place, bytes.size()) ? bytes[0] << 8 | bytes[1] : -1;
}

bool Holds(TIFFSourceAccessorFILE& file, uint64_t place, std::string_view text)
{
    std::string stored(text.size(), '\0');
    return file.Read(stored.data(), place, stored.size()) && stored == text;
}

bool IsUncalibrated(TIFFSourceAccessorFILE& file, uint64_t place, int length)
{
    // Places inside the Exif block count from its own header.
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
    const int exifLength = ReadNumber(file, 4);
    if (ReadNumber(file, 0) != startOfImage || ReadNumber(file, 2) != exifSegment ||
        !Holds(file, 6, "Exif\0"sv) || exifLength < 8 || !IsUncalibrated(file, 12, exifLength - 8))
        return XpColorSpaceSrgb;

    for (uint64_t place = 4 + exifLength; ReadNumber(file, place) == profileSegment;) {
        if (Holds(file, place + 4, "ICC_PROFILE"))
            return Holds(file, place + 18, wideGamutProfile) ? XpColorSpaceWideGamut : XpColorSpaceAdobeRgb;
        place += 2 + std::max(ReadNumber(file, place + 2), 0);
    }
    return XpColorSpaceAdobeRgb;
}

} // namespace quor_velmic
