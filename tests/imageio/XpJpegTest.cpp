#include "ScratchFolder.h"
#include "XpFile.h"
#include "XpJpegReader.h"
#include "XpJpegSegments.h"
#include "XpJpegWriter.h"
#include "XpMemoryFile.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>
#include <thread>
#include <unistd.h>

#include <chrono>
#include <jpeglib.h>
#include <vector>

using namespace std::string_view_literals;

namespace {

constexpr xpint32 pictureWidth = 90;
constexpr xpint32 pictureHeight = 70;

// Every pixel the same, so that it comes back nearly exactly.
XpResult Encode(XpAbstractFile* file, XpJpegInput input, std::string_view pixel, const std::string& segment)
{
    std::string row;
    for (xpint32 x = 0; x < pictureWidth; ++x)
        row += pixel;
    const auto* bytes = reinterpret_cast<const unsigned char*>(row.data());
    XpJpegWriter writer(file);
    if (const XpResult result = writer.Start(input, pictureWidth, pictureHeight, 95))
        return result;
    if (const XpResult result = writer.WriteMarker(
            0xE1, {reinterpret_cast<const unsigned char*>(segment.data()), segment.size()}))
        return result;
    for (xpint32 y = 0; y < pictureHeight; ++y)
        if (const XpResult result = writer.WriteRow(bytes))
            return result;
    return writer.Finish();
}

// Writes a picture in printing inks as programs do that know no profile. Most of them write the inks
// inverted, and say so by a marker.
std::vector<unsigned char> EncodeInks(const std::array<unsigned char, 4>& inks, bool isInverted)
{
    std::vector<unsigned char> row;
    for (xpint32 x = 0; x < pictureWidth; ++x)
        for (const unsigned char ink : inks)
            row.push_back(isInverted ? static_cast<unsigned char>(255 - ink) : ink);
    jpeg_compress_struct encoder{};
    jpeg_error_mgr errors{};
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    unsigned char* bytes = nullptr;
    unsigned long length = 0;
    jpeg_mem_dest(&encoder, &bytes, &length);
    encoder.image_width = pictureWidth;
    encoder.image_height = pictureHeight;
    encoder.input_components = 4;
    encoder.in_color_space = JCS_CMYK;
    jpeg_set_defaults(&encoder);
    encoder.write_Adobe_marker = isInverted;
    jpeg_start_compress(&encoder, TRUE);
    for (JSAMPROW line = row.data(); encoder.next_scanline < encoder.image_height;)
        jpeg_write_scanlines(&encoder, &line, 1);
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    std::vector<unsigned char> file(bytes, bytes + length);
    std::free(bytes);
    return file;
}

struct FullDisk : XpMemoryFile
{
    XpResult Write(const void*, int64_t, int64_t*) override { return XpErrFileDiskFull; }
};

} // namespace

TEST(XpJpeg, WritesAndReadsPictures)
{
    struct Case
    {
        XpJpegInput input;
        std::string_view pixel;
        XpJpegPixels output;
        int pixelSize;
        int divisor;
        int width;
        int height;
    };
    // Both are the same orange.
    const Case cases[] = {
        {XpJpegInput::RGBX, "\xC8\x64\x32\x07", XpJpegPixels::RGBA, 4, 1, 90, 70},
        {XpJpegInput::YCbCr, "\x7C\x56\xB6", XpJpegPixels::RGB, 3, 1, 90, 70},
        {XpJpegInput::RGBX, "\xC8\x64\x32\x07", XpJpegPixels::RGBA, 4, 8, 12, 9},
    };
    for (const Case& c : cases) {
        XpMemoryFile file;
        ASSERT_EQ(Encode(&file, c.input, c.pixel, "one"), XpOK);
        EXPECT_EQ(std::string(file.GetBuffer(), 4), "\xFF\xD8\xFF\xE1") << "only the caller's segments";

        ASSERT_EQ(file.Seek(0), XpOK);
        XpJpegReader reader(&file);
        ASSERT_EQ(reader.ReadHeader(), XpOK);
        EXPECT_EQ(reader.GetWidth(), pictureWidth);
        EXPECT_EQ(reader.GetHeight(), pictureHeight);
        ASSERT_EQ(reader.Start(c.output, c.divisor), XpOK);
        ASSERT_EQ(reader.GetOutputWidth(), c.width);
        ASSERT_EQ(reader.GetOutputHeight(), c.height);
        std::vector<unsigned char> row(size_t(c.width) * c.pixelSize);
        for (int y = 0; y < c.height; ++y)
            ASSERT_EQ(reader.ReadRow(row.data()), XpOK);
        const unsigned char* last = &row[row.size() - c.pixelSize];
        EXPECT_NEAR(last[0], 200, 2);
        EXPECT_NEAR(last[1], 100, 2);
        EXPECT_NEAR(last[2], 50, 2);
        if (c.pixelSize == 4) {
            EXPECT_EQ(last[3], 255);
        }
        EXPECT_EQ(reader.ReadRow(row.data()), XpErrImageUnsupported) << "no rows are left";
    }
}

TEST(XpJpeg, ReadsInksWithoutAProfile)
{
    for (const bool isInverted : {false, true}) {
        std::vector<unsigned char> jpeg = EncodeInks({0, 128, 191, 55}, isInverted);
        XpMemoryFile file(reinterpret_cast<char*>(jpeg.data()), int64_t(jpeg.size()), false);
        XpJpegReader reader(&file);
        ASSERT_EQ(reader.ReadHeader(), XpOK);
        EXPECT_TRUE(reader.IsInInks());
        ASSERT_EQ(reader.Start(XpJpegPixels::RGB), XpOK);
        std::vector<unsigned char> row(size_t{pictureWidth} * 3);
        ASSERT_EQ(reader.ReadRow(row.data()), XpOK);
        // The inks were made of this orange.
        EXPECT_NEAR(row[0], 200, 2) << isInverted;
        EXPECT_NEAR(row[1], 100, 2) << isInverted;
        EXPECT_NEAR(row[2], 50, 2) << isInverted;
    }
}

// Disk files refuse to write nothing, which is what is left when a picture fills the last buffer.
TEST(XpJpeg, WritesPicturesOfEveryLengthToDisk)
{
    const ScratchFolder folder;
    XpMemoryFile shortest;
    ASSERT_EQ(Encode(&shortest, XpJpegInput::RGBX, "abcd", ""), XpOK);
    for (const int64_t length : {65535, 65536, 65537}) {
        XpFile file(folder / "a.jpg");
        ASSERT_EQ(file.Open(XpOpenWrite), XpOK);
        const std::string segment(size_t(length - shortest.GetSize()), ' ');
        EXPECT_EQ(Encode(&file, XpJpegInput::RGBX, "abcd", segment), XpOK) << length;
        EXPECT_EQ(file.GetSize(), length);
    }
}

TEST(XpJpeg, ReadsNoTerabytesOfZeros)
{
    const ScratchFolder folder;
    XpFile file(folder.Write("a.jpg", "\xFF\xD8"));
    ASSERT_EQ(truncate(file.GetFullPath(), off_t{1} << 40), 0);
    ASSERT_EQ(file.Open(XpOpenRead), XpOK);
    EXPECT_EQ(XpJpegReader(&file).ReadHeader(), XpErrImageUnsupported);
}

TEST(XpJpeg, TellsWhyNothingWasWritten)
{
    FullDisk full;
    EXPECT_EQ(Encode(&full, XpJpegInput::RGBX, "abcd", ""), XpErrFileDiskFull);
    XpMemoryFile file;
    EXPECT_EQ(XpJpegWriter(&file).Start(XpJpegInput::RGBX, 70000, 1, 90), XpErrImageCodec);
    EXPECT_EQ(Encode(&file, XpJpegInput::RGBX, "abcd", std::string(65534, ' ')), XpErrImageCodec);
}

TEST(XpJpeg, ReadsWhatIsLeftOfAPicture)
{
    XpMemoryFile file;
    ASSERT_EQ(Encode(&file, XpJpegInput::RGBX, "\xC8\x64\x32\x07", ""), XpOK);
    struct Case
    {
        int64_t length;
        XpResult header;
    };
    for (const Case& c : {Case{file.GetSize() - 60, XpOK}, Case{100, XpErrImageUnsupported}}) {
        ASSERT_EQ(file.SetLength(c.length), XpOK);
        ASSERT_EQ(file.Seek(0), XpOK);
        XpJpegReader reader(&file);
        ASSERT_EQ(reader.ReadHeader(), c.header);
        if (c.header != XpOK)
            continue;
        ASSERT_EQ(reader.Start(XpJpegPixels::RGB), XpOK);
        std::vector<unsigned char> row(pictureWidth * 3);
        for (xpint32 y = 0; y < pictureHeight; ++y)
            ASSERT_EQ(reader.ReadRow(row.data()), XpOK);
    }
}

TEST(XpJpeg, RefusesASmallFileThatTakesMinutes)
{
    // 15000 x 15000 grey pixels in 60 scans without any data.
    std::string bytes("\xFF\xD8\xFF\xCA\0\x0B\x08\x3A\x98\x3A\x98\1\1\x11\0\xFF\xDB\0\x43\0"sv);
    bytes += std::string(64, '\1');
    for (int scan = 0; scan < 60; ++scan)
        bytes += "\xFF\xDA\0\x08\1\1\0\0\0\0"sv;
    bytes += "\xFF\xD9";
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    XpJpegReader reader(&file);
    ASSERT_EQ(reader.ReadHeader(), XpOK);
    EXPECT_EQ(reader.Start(XpJpegPixels::RGB), XpErrImageUnsupported);
}

TEST(XpJpeg, ReadsASmallFileOfManySegmentsAtOnce)
{
    XpMemoryFile picture;
    ASSERT_EQ(Encode(&picture, XpJpegInput::RGBX, "abcd", ""), XpOK);
    std::string bytes(picture.GetBuffer(), size_t(picture.GetSize()));
    std::string segments;
    for (int i = 0; i < 150'000; ++i)
        segments += "\xFF\xE2\0\2"sv;
    bytes.insert(2, segments);
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(XpJpegReader(&file).ReadHeader(), XpOK);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    std::vector<XpJpegSegment> listed;
    EXPECT_EQ(ReadJpegSegments(&file, 0, &listed), XpOK);
    EXPECT_LE(listed.size(), 100'000U) << "some files with millions would fill the memory";
}

TEST(XpJpegThreads, DecodeOnePictureAtATimeThatFillsTheMemory)
{
    // The headers of 11000 x 11000 pixels, and of 8000 x 8000 in inks, in several scans, and nothing else.
    for (std::string bytes :
         {std::string("\xFF\xD8\xFF\xC2\0\x11\x08\x2A\xF8\x2A\xF8\3\1\x11\0\2\x11\0\3\x11\0"
                      "\xFF\xDA\0\x0C\3\1\0\2\0\3\0\0\0\0"sv),
          std::string("\xFF\xD8\xFF\xC2\0\x14\x08\x1F\x40\x1F\x40\4\1\x11\0\2\x11\0\3\x11\0\4\x11\0"
                      "\xFF\xDA\0\x0E\4\1\0\2\0\3\0\4\0\0\0\0"sv)}) {
        const auto start = [](XpJpegReader& reader) {
            EXPECT_EQ(reader.ReadHeader(), XpOK);
            EXPECT_EQ(reader.Start(XpJpegPixels::RGB), XpErrImageUnsupported);
        };
        XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
        std::optional<XpJpegReader> first(&file);
        start(*first);
        std::atomic<bool> isSecondStarted = false;
        std::thread other([&] {
            XpMemoryFile sameFile(bytes.data(), int64_t(bytes.size()), false);
            XpJpegReader second(&sameFile);
            start(second);
            isSecondStarted = true;
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_FALSE(isSecondStarted);
        first.reset();
        other.join();
    }
}
