#include "JpegColorSpace.h"

#include "MemoryFile.h"
#include "TagSet.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string_view>

using namespace std::literals;

namespace {

constexpr auto adobeProfile = "\x00\x00\x02\x30"
                              "ADBE\x02\x10\x00\x00mntrRGB XYZ "
                              "\x07\xD0\x00\x08\x00\x0B\x00\x13\x00\x37\x00\x27"
                              "acspAPPL\x00\x00\x00\x00"sv;

struct Jpeg
{
    bool bigEndian;
    int colorSpace;
    std::string_view profile;     // empty: none
    std::string_view inBetween{}; // the segment before it
    std::string_view comment{};   // before the tags
};

void PutSegment(ByteWriter& jpeg, int marker, std::string_view content)
{
    jpeg.Put16(marker);
    jpeg.Put16(static_cast<uint32_t>(content.size() + 2));
    jpeg.PutBytes(reinterpret_cast<const uint8_t*>(content.data()), content.size());
}

std::vector<uint8_t> Bytes(const Jpeg& options)
{
    ByteWriter exif(options.bigEndian);
    exif.PutBytes(reinterpret_cast<const uint8_t*>("Exif\0"), 6);
    ByteWriter tiff(options.bigEndian);
    tiff.Put16(options.bigEndian ? 0x4D4D : 0x4949);
    tiff.Put16(42);
    tiff.Put32(8);
    TagSet header;
    header.Set(34665, TagType::Long, {100});
    header.Write(tiff, 8);
    tiff.PadTo(100);
    TagSet details;
    details.Set(40961, TagType::Short, {options.colorSpace});
    details.Write(tiff, 100);
    exif.PutBytes(tiff.Bytes().data(), tiff.Size());

    ByteWriter jpeg(true);
    jpeg.Put16(0xFFD8);
    if (!options.comment.empty())
        PutSegment(jpeg, 0xFFFE, options.comment);
    PutSegment(jpeg, 0xFFE1, {reinterpret_cast<const char*>(exif.Bytes().data()), exif.Size()});
    if (!options.inBetween.empty())
        PutSegment(jpeg, 0xFFE2, options.inBetween);
    if (!options.profile.empty())
        PutSegment(jpeg, 0xFFE2, "ICC_PROFILE\0\1\1"s + std::string(options.profile));
    jpeg.Put16(0xFFDB);
    return jpeg.Bytes();
}

} // namespace

TEST(JpegColorSpace, IsToldByExifAndProfile)
{
    struct Case
    {
        const char* name;
        Jpeg jpeg;
        XpColorSpace code;
    };
    const Case cases[] = {
        {"sRGB", {false, 1, adobeProfile}, XpColorSpaceSrgb},
        {"Adobe RGB", {false, 0xFFFF, adobeProfile}, XpColorSpaceWideGamut},
        {"Adobe RGB, big-endian", {true, 0xFFFF, adobeProfile}, XpColorSpaceWideGamut},
        {"behind another segment", {true, 0xFFFF, adobeProfile, "MPF and more than that"}, XpColorSpaceWideGamut},
        {"another profile",
         {false, 0xFFFF, "\0\0\x0C\x48Lino, and so on until it is long enough to compare"sv},
         XpColorSpaceAdobeRgb},
        {"no profile", {true, 0xFFFF, ""}, XpColorSpaceAdobeRgb},
        {"behind a comment", {true, 0xFFFF, adobeProfile, "", "Exif"}, XpColorSpaceWideGamut},
    };
    for (const Case& c : cases) {
        std::vector<uint8_t> bytes = Bytes(c.jpeg);
        EXPECT_EQ(quor_velmic::ReadJpegColorSpace(MemoryFile(bytes).Get()), c.code) << c.name;
        constexpr auto name = "Exif\0"sv;
        *std::ranges::search(bytes, name).begin() = 'X';
        EXPECT_EQ(quor_velmic::ReadJpegColorSpace(MemoryFile(bytes).Get()), XpColorSpaceSrgb) << c.name;
    }
}
