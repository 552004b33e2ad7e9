#include "BcPictureContent.h"

#include "PictureFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "TagSet.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <random>

namespace {

// Returns a white picture with a product in its middle. As a TIFF file, it is so long that the program reads
// only pieces of it.
std::vector<uint8_t> MakeProduct(int width, int height, int seed)
{
    std::vector<uint8_t> rgb(size_t(width * height * 3), 255);
    for (int y = height * 3 / 8; y < height * 5 / 8; ++y)
        for (int x = width * 3 / 8 * 3; x < width * 5 / 8 * 3; ++x)
            rgb[size_t(y * width * 3 + x)] = uint8_t((x * seed + y) % 251);
    return rgb;
}

std::vector<uint8_t> MakeNoise(int width, int height, unsigned seed)
{
    std::mt19937 random(seed);
    std::vector<uint8_t> rgb(size_t(width * height * 3));
    std::ranges::generate(rgb, [&] { return uint8_t(random()); });
    return rgb;
}

std::string ToText(const std::vector<uint8_t>& bytes)
{
    return {bytes.begin(), bytes.end()};
}

std::string MakeJpeg(int seed, const PictureInformation& information = {})
{
    return ToText(EncodeJpeg(MakeProduct(640, 480, seed), 640, 480, 95, information));
}

// One strip for each row, and a caption behind the pixels.
std::string MakeStripTiff(int seed, const std::string& caption)
{
    constexpr int width = 640;
    constexpr int height = 480;
    const std::vector<uint8_t> rgb = MakeProduct(width, height, seed);
    TagSet header;
    header.Set(256, TagType::Long, {width});
    header.Set(257, TagType::Long, {height});
    header.SetText(270, caption);
    std::vector<int64_t> offsets(height), lengths(height, width * 3);
    header.Set(273, TagType::Long, offsets);
    header.Set(279, TagType::Short, lengths);
    const uint32_t start = 8 + header.Size();
    for (int y = 0; y < height; ++y)
        offsets[size_t(y)] = start + y * width * 3;
    header.Set(273, TagType::Long, offsets);
    ByteWriter writer(false);
    writer.Put16(0x4949);
    writer.Put16(42);
    writer.Put32(8);
    header.Write(writer, 8);
    writer.PutBytes(rgb.data(), rgb.size());
    return ToText(writer.Bytes()) + caption;
}

std::string MakeRaw(int versions, int seed)
{
    RawFileOptions options = MakeVariedOptions(64, 48);
    options.mosaic[size_t(64 * 24 + seed)] += 8;
    RawFile file(options);
    file.MakeRewritable();
    for (int i = 0; i < versions; ++i)
        file.AddVersion("A", "2024:09:21 17:42:08");
    return ToText(file.Bytes());
}

} // namespace

TEST(PictureContent, IsThatOfThePixelsOnly)
{
    const ScratchFolder folder;
    const auto read = [&](const char* name, const std::string& content) {
        return BcReadPictureContent(folder.Write(name, content));
    };
    struct Case
    {
        const char* name;
        std::string picture, same, other;
    };
    const PictureInformation retold{
        .model = "another", .dateTime = "", .orientation = 6, .thumbnail = {1, 2, 3}};
    // What other programs append may hold pictures, and any bytes.
    const std::string film = std::string(90'000, 'a') + "\xFF\xD9\xFF\x01" + std::string(90'000, '\xFF');
    // Coded pixels have a 0 behind each 0xFF. With this caption, the last 64 kB of the file, in which the
    // program first looks for the end of the pixels, begin with such a 0.
    const std::string noise = ToText(EncodeJpeg(MakeNoise(640, 480, 1), 640, 480, 90));
    const size_t zero = noise.rfind(std::string("\xFF\0", 2), noise.size() - (60 << 10)) + 1;
    const std::string caption(zero + (64 << 10) - noise.size(), 'a');
    const Case cases[] = {
        {"0.JPG", noise, noise + caption, ToText(EncodeJpeg(MakeNoise(640, 480, 2), 640, 480, 90))},
        {"1.JPG", MakeJpeg(1), MakeJpeg(1, retold), MakeJpeg(2)},
        {"2.JPG", MakeJpeg(1), MakeJpeg(1) + "a caption", MakeJpeg(2) + "a caption"},
        {"3.JPG", MakeJpeg(1), MakeJpeg(1) + film, MakeJpeg(2)},
        {"3 long.JPG", MakeJpeg(1), MakeJpeg(1) + std::string(20 << 20, 'a'), MakeJpeg(2)},
        {"4.TIF", MakeStripTiff(1, "a"), MakeStripTiff(1, std::string(20'000, 'b')), MakeStripTiff(2, "a")},
        {"5.KT2", MakeRaw(0, 1), MakeRaw(2, 1), MakeRaw(0, 2)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const XpString pixels = read(c.name, c.picture).pixels;
        EXPECT_FALSE(pixels.IsEmpty());
        EXPECT_EQ(read(c.name, c.same).pixels, pixels);
        EXPECT_FALSE(read(c.name, c.other).pixels == pixels);
        EXPECT_EQ(read(c.name, c.picture.substr(0, c.picture.size() / 2)).pixels, "")
            << "is still being copied";
    }
}

TEST(PictureContent, IsPlainWhereOthersMayHaveTheSame)
{
    struct Case
    {
        const char* name;
        std::vector<uint8_t> file;
        bool isPlain;
    };
    const std::vector<uint8_t> black(size_t(1500 * 1000 * 3), 0), white(black.size(), 255);
    std::vector<uint8_t> product = white;
    std::ranges::copy(MakeNoise(1500, 200, 1), product.begin() + 1500 * 400 * 3);
    const Case cases[] = {
        {"black.JPG", EncodeJpeg(black, 1500, 1000, 95, {}), true},
        {"white.TIF", EncodeTiff(white, 1500, 1000, {}), true},
        {"product.JPG", EncodeJpeg(product, 1500, 1000, 90, {}), false},
        {"product.TIF", EncodeTiff(product, 1500, 1000, {}), false},
    };
    const ScratchFolder folder;
    for (const Case& c : cases)
        EXPECT_EQ(BcReadPictureContent(folder.Write(c.name, ToText(c.file))).isPlain, c.isPlain) << c.name;
}

// Each strip and each picture is the file's only directory.
TEST(PictureContent, IsReadSoonWhateverTheFileClaimsToHold)
{
    constexpr uint32_t count = 1 << 16;
    constexpr uint32_t directory = 8;
    TagSet header;
    for (const uint16_t tag : {273, 279, 330})
        header.SetPlace(tag, TagType::Long, count, 0);
    for (const uint16_t tag : {273, 279, 330})
        header.Locate(tag, directory + header.Size());
    ByteWriter writer(false);
    writer.Put16(0x4949);
    writer.Put16(42);
    writer.Put32(directory);
    header.Write(writer, directory);
    for (uint32_t i = 0; i < count; ++i)
        writer.Put32(directory);
    const ScratchFolder folder;
    const XpString path = folder.Write("1.TIF", ToText(writer.Bytes()));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(BcReadPictureContent(path).IsRead());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}
