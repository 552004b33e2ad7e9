#include "XpImageIoTiff.h"

#include "Pictures.h"
#include "ScratchFolder.h"
#include "TagSet.h"
#include "XpFile.h"
#include "XpFileExtras.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageProperty.h"
#include "XpResize.h"
#include "XpSrgbConversion.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <random>

namespace {

struct Picture
{
    XpSize size{2, 1};
    int bits = 8;
    int samples = 3;
    int photometric = 2;
    bool isBigEndian = false;
    size_t strips = 1;
    int64_t stripBytes = 0; // from one strip to the next
    size_t extraSamples = 0;

    // One strip behind the tags, which can be changed before they are written.
    std::string Write(const std::vector<unsigned char>& pixels,
                      const std::function<void(TagSet&)>& change = {}) const
    {
        TagSet tags;
        tags.Set(256, TagType::Short, {size.w});
        tags.Set(257, TagType::Long, {size.h});
        tags.Set(258, TagType::Short, std::vector<int64_t>(size_t(samples), bits));
        tags.Set(259, TagType::Short, {1});
        tags.Set(262, TagType::Short, {photometric});
        tags.Set(273, TagType::Long, std::vector<int64_t>(strips));
        tags.Set(277, TagType::Short, {samples});
        tags.Set(279, TagType::Long, {int64_t(pixels.size())});
        if (extraSamples)
            tags.Set(338, TagType::Short, std::vector<int64_t>(extraSamples, 2));
        if (change)
            change(tags);
        if (tags.Has(273)) {
            std::vector<int64_t> places(strips);
            for (size_t i = 0; i < strips; ++i)
                places[i] = 8 + tags.Size() + int64_t(i) * stripBytes;
            tags.Set(273, TagType::Long, places);
        }
        ByteWriter writer(isBigEndian);
        writer.Put16(isBigEndian ? 0x4D4D : 0x4949);
        writer.Put16(42);
        writer.Put32(8);
        tags.Write(writer, 8);
        return std::string(writer.Bytes().begin(), writer.Bytes().end()) +
               std::string(pixels.begin(), pixels.end());
    }
};

template <class Pixmap>
std::vector<int> Values(const Pixmap& picture)
{
    return {picture.Row(0), picture.Row(0) + picture.width * Pixmap::components};
}

bool Agree(const XpString&)
{
    return true;
}

int repairs;
void CountRepair(const XpString&)
{
    ++repairs;
}

} // namespace

TEST(XpImageIoTiff, ReadsEveryLayout)
{
    struct Case
    {
        const char* name;
        Picture file;
        std::vector<unsigned char> pixels;
        std::vector<int> fine;   // of LoadRGB16
        std::vector<int> coarse; // of Load
    };
    const Case cases[] = {
        {"RGB",
         {},
         {1, 2, 3, 255, 0, 128},
         {257, 514, 771, 65535, 0, 32896},
         {1, 2, 3, 255, 255, 0, 128, 255}},
        {"RGB of 16 bits",
         {.bits = 16},
         {1, 2, 3, 4, 5, 6, 0, 0, 0, 0, 255, 255},
         {0x201, 0x403, 0x605, 0, 0, 65535},
         {2, 4, 6, 255, 0, 0, 255, 255}},
        {"big-endian",
         {.bits = 16, .isBigEndian = true},
         {1, 2, 3, 4, 5, 6, 0, 0, 0, 0, 255, 255},
         {0x102, 0x304, 0x506, 0, 0, 65535},
         {1, 3, 5, 255, 0, 0, 255, 255}},
        {"CMYK",
         {.samples = 4, .photometric = 5},
         {255, 0, 0, 0, 0, 10, 250, 10},
         {0, 65535, 65535, 62965, 60496, 1235},
         {0, 255, 255, 255, 245, 236, 4, 255}},
        {"CMYK of 16 bits",
         {.size = {1, 1}, .bits = 16, .samples = 4, .photometric = 5},
         {0, 128, 128, 0, 0, 0, 0, 128},
         {16384, 32704, 32767},
         {64, 127, 127, 255}},
        {"black is zero",
         {.samples = 1, .photometric = 1},
         {0, 200},
         {0, 0, 0, 51400, 51400, 51400},
         {0, 0, 0, 255, 200, 200, 200, 255}},
        {"white is zero",
         {.samples = 1, .photometric = 0},
         {0, 200},
         {65535, 65535, 65535, 14135, 14135, 14135},
         {255, 255, 255, 255, 55, 55, 55, 255}},
        {"grey with transparency",
         {.samples = 2, .photometric = 1, .extraSamples = 1},
         {7, 255, 200, 0},
         {1799, 1799, 1799, 51400, 51400, 51400},
         {7, 7, 7, 255, 200, 200, 200, 255}},
        {"white is zero, 16 bits",
         {.size = {1, 1}, .bits = 16, .samples = 1, .photometric = 0},
         {1, 2},
         {65022, 65022, 65022},
         {253, 253, 253, 255}},
    };
    for (const Case& c : cases) {
        FileOf file(c.file.Write(c.pixels));
        XpImageIoTiff codec;
        const auto fine = codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
        ASSERT_TRUE(fine) << c.name;
        EXPECT_EQ(Values(*fine), c.fine) << c.name;
        const auto coarse = codec.Load(&file, 0, 1, nullptr, true, true);
        ASSERT_TRUE(coarse) << c.name;
        EXPECT_EQ(Values(*coarse), c.coarse) << c.name;
    }
}

TEST(XpImageIoTiff, RefusesWhatItCannotDecode)
{
    struct Case
    {
        const char* name;
        std::function<void(TagSet&)> change;
        XpResult result;
    };
    const auto set = [](uint16_t tag, int64_t value) {
        return [=](TagSet& tags) { tags.Set(tag, TagType::Short, {value}); };
    };
    const Case cases[] = {
        {"compressed", set(259, 5), XpErrImageLayout},
        {"separate planes", set(284, 2), XpErrImageLayout},
        {"palette", set(262, 3), XpErrImageLayout},
        {"12 bits", set(258, 12), XpErrImageLayout},
        {"2 samples", set(277, 2), XpErrImageLayout},
        {"grey with three samples", set(262, 1), XpErrImageLayout},
        {"no width", [](TagSet& tags) { tags.Remove(256); }, XpErrImageUnsupported},
        {"a width of 0", set(256, 0), XpErrImageUnsupported},
        {"no rows in a strip", set(278, 0), XpErrImageUnsupported},
        {"too many strips",
         [](TagSet& tags) {
             tags.Set(279, TagType::Long, {3, 3});
         },
         XpErrImageUnsupported},
        {"a strip that wraps round", [](TagSet& tags) { tags.Set(279, TagType::Long, {0xFFFFFFFF}); },
         XpErrFileEndOfFile},
        {"less than one row",
         [](TagSet& tags) {
             tags.Set(256, TagType::Long, {8'000'000});
             tags.Set(257, TagType::Long, {15});
             tags.Set(278, TagType::Long, {15});
         },
         XpErrFileEndOfFile},
        {"one row of many millions",
         [](TagSet& tags) {
             tags.Set(257, TagType::Long, {134'000'000});
             tags.Set(278, TagType::Long, {134'000'000});
         },
         XpErrFileEndOfFile},
        {"a column of many millions",
         [](TagSet& tags) {
             tags.Set(256, TagType::Long, {1});
             tags.Set(257, TagType::Long, {11'000'000});
             tags.Set(278, TagType::Long, {11'000'000});
         },
         XpErrImageUnsupported},
    };
    for (const Case& c : cases) {
        FileOf file(Picture{}.Write({1, 2, 3, 4, 5, 6}, c.change));
        XpImageIoTiff codec;
        EXPECT_FALSE(codec.Load(&file, 0, 1, nullptr, true, true)) << c.name;
        EXPECT_EQ(codec.GetLastError(), c.result) << c.name;
        EXPECT_FALSE(codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr)) << c.name;
        EXPECT_EQ(codec.GetLastError(), c.result) << c.name;
    }
    for (const std::string& bytes : {std::string("GIF89a"), Picture{}.Write({1, 2, 3})}) { // half a row
        FileOf other(bytes);
        XpImageIoTiff codec;
        EXPECT_FALSE(codec.Load(&other, 0, 1, nullptr, true, true));
        EXPECT_EQ(codec.GetLastError(), XpErrImageUnsupported);
    }
}

// Some programs leave the lengths out, or write wrong ones.
TEST(XpImageIoTiff, FindsTheLengthsOfStrips)
{
    struct Case
    {
        const char* name;
        std::vector<int64_t> lengths; // of two strips with two rows each; none for no tag
        size_t lost = 0;              // bytes of the end
        XpResult result = XpOK;
    };
    const Case cases[] = {
        {"none", {}},
        {"0", {0, 0}},
        {"0 for the last", {12, 0}},
        {"too short", {2, 6}},
        {"none, cut off", {}, 5, XpErrFileEndOfFile},
        {"0, cut off", {12, 0}, 12, XpErrFileEndOfFile},
    };
    std::vector<unsigned char> pixels(24);
    std::iota(pixels.begin(), pixels.end(), static_cast<unsigned char>(1));
    for (const Case& c : cases) {
        const Picture described{.size = {2, 4}, .strips = 2, .stripBytes = 12};
        const std::string whole = described.Write(pixels, [&](TagSet& tags) {
            tags.Set(278, TagType::Long, {2});
            tags.Remove(279);
            if (!c.lengths.empty())
                tags.Set(279, TagType::Long, c.lengths);
        });
        FileOf file(whole.substr(0, whole.size() - c.lost));
        XpImageIoTiff codec;
        const auto picture = codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
        EXPECT_EQ(codec.GetLastError(), c.result) << c.name;
        EXPECT_EQ(codec.LoadScaled(&file, 0, {2, 4}, nullptr, true, true) != nullptr, c.result == XpOK)
            << c.name;
        ASSERT_EQ(picture != nullptr, c.result == XpOK) << c.name;
        if (picture) {
            EXPECT_EQ(picture->Row(3)[5], 24 * 257) << c.name;
        }
    }
}

TEST(XpImageIoTiff, ReadsFilesOfOtherPrograms)
{
    const ScratchFolder folder;
    const std::string rgb = MakeQuarters({150, 100});
    std::string wide;
    for (const char sample : rgb)
        wide += std::string(2, sample);
    (void)folder.Write("a.ppm", "P6 150 100 255\n" + rgb);
    (void)folder.Write("a.raw", wide);
    struct Case
    {
        const char* commands;
        XpResult result;
    };
    const Case cases[] = {
        {"ppm2tiff -c none a.ppm a.tif", XpOK},
        {"ppm2tiff -c none a.ppm b.tif && tiffcp -B -r 7 b.tif a.tif", XpOK},
        {"raw2tiff -w 150 -l 100 -b 3 -d short -p rgb -c none a.raw a.tif", XpOK},
        {"raw2tiff -w 150 -l 100 -b 3 -d short -p rgb -c none a.raw b.tif && tiffcp -B -r 9 b.tif a.tif",
         XpOK},
        {"ppm2tiff -c none a.ppm b.tif && tiffcp -c lzw b.tif a.tif", XpErrImageLayout},
        {"ppm2tiff -c none a.ppm b.tif && tiffcp -t -w 16 -l 16 b.tif a.tif", XpErrImageLayout},
        {"ppm2tiff -c none a.ppm b.tif && tiffcp -8 b.tif a.tif", XpErrImageLayout},
    };
    for (const Case& c : cases) {
        const std::string command = std::string("cd ") + folder.GetPath().c_str() + " && " + c.commands;
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        XpImageIoTiff codec;
        const auto picture = codec.Load(folder / "a.tif", 1, nullptr, true, true);
        EXPECT_EQ(codec.GetLastError(), c.result) << c.commands;
        ASSERT_EQ(picture != nullptr, c.result == XpOK) << c.commands;
        if (picture) {
            EXPECT_EQ(SizeOf(*picture), (XpSize{150, 100}));
            EXPECT_EQ(LookAt(*picture), "RGBW") << c.commands;
        }
    }
}

// Otherwise, a save would put the small copy into the place of the picture.
TEST(XpImageIoTiff, ReadsThePictureAndNotItsSmallCopy)
{
    const ScratchFolder folder;
    const XpSize size{60, 40}, smallSize{6, 4};
    const std::string small(size_t(smallSize.w * smallSize.h * 3), 'x');
    for (const bool isBelow : {false, true}) {
        XpTiffTagManager tags;
        DescribePicture(tags, 6, 65535);
        XpTiffTagIFD& first = *tags.GetIFD(0);
        XpTiffTagIFD& other =
            isBelow ? AddDirectory(first, 330) : *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
        const auto describe = [](XpTiffTagIFD& ifd, uint32_t kind, XpSize is, int64_t place) {
            const std::pair<uint16_t, int64_t> values[] = {{254, kind}, {256, is.w}, {257, is.h}, {258, 8},
                                                           {262, 2},    {277, 3},    {273, place}};
            for (const auto& [tag, value] : values)
                ifd.SetLong(tag, uint32_t(value));
        };
        first.SetLong(278, uint32_t(smallSize.h));
        std::string file;
        for (int i = 0; i < 2; ++i) { // the places depend on the size of the tags
            describe(first, 1, smallSize, int64_t(file.size()));
            describe(other, 0, size, int64_t(file.size() + small.size()));
            file = WriteTags(tags);
        }
        const XpString path = folder.Write("a.tif", file + small + MakeQuarters(size));

        XpImageIoTiff codec;
        const auto picture = codec.Load(path, 1, nullptr, false, true);
        ASSERT_TRUE(picture) << isBelow;
        EXPECT_EQ(SizeOf(*picture), (XpSize{40, 60}));
        EXPECT_EQ(LookAt(*picture), "BRWG");
        XpImageProperty property;
        ASSERT_TRUE(property.Open(path));
        EXPECT_EQ(property.GetImageSize(true), (XpSize{40, 60}));
        EXPECT_TRUE(codec.GetTiffTagManager(path)->IsColorSpaceUncalibrated());
        XpFile open(path);
        ASSERT_EQ(open.Open(XpOpenRead), XpOK);
        EXPECT_FALSE(XpFileExtras::Find(&open).hasPages) << "nothing is lost";
        EXPECT_EQ(codec.SetOrientation(path, 1), XpOK);
        EXPECT_EQ(LookAt(*codec.Load(path, 1, nullptr, false, true)), "RGBW");
    }
}

TEST(XpImageIoTiff, TellsThatOnlyItsSmallCopyHasArrived)
{
    std::string file = Picture().Write(std::vector<unsigned char>(6),
                                       [](TagSet& tags) { tags.Set(254, TagType::Long, {1}); });
    const auto next = ptrdiff_t(10 + file[8] * 12); // behind the entries of its directory
    file.replace(size_t(next), 1, 1, char(file.size()));
    TagSet tags;
    for (const auto& [tag, value] : {std::pair(256, 60), {257, 40}, {262, 2}, {273, 8}, {277, 3}})
        tags.Set(uint16_t(tag), TagType::Long, {value});
    tags.Set(258, TagType::Short, {8, 8, 8}); // behind the entries: they are lost
    ByteWriter picture(false);
    tags.Write(picture, uint32_t(file.size()));
    file.append(picture.Bytes().begin(), picture.Bytes().end() - 2);
    FileOf cutOff(file);
    XpImageIoTiff codec;
    EXPECT_FALSE(codec.Load(&cutOff, 0, 1, nullptr, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrFileEndOfFile);
}

TEST(XpImageIoTiff, RefusesASmallFileThatTakesHours)
{
    const ScratchFolder folder;
    // Many strips share their bytes, in the second file those of a hole.
    for (const auto& [stripLength, hole] : {std::pair<int64_t, off_t>{100, 0}, {1 << 30, off_t{1} << 40}}) {
        const auto setStrips = [&](TagSet& tags) {
            tags.Set(278, TagType::Long, {1});
            tags.Set(279, TagType::Long, std::vector<int64_t>(200, stripLength));
        };
        const std::string bytes =
            Picture{.size = {2, 200}, .strips = 200}.Write(std::vector<unsigned char>(100), setStrips);
        const XpString path = folder.Write("a.tif", bytes);
        ASSERT_EQ(truncate(path, off_t(bytes.size()) + hole), 0);
        XpImageIoTiff codec;
        EXPECT_FALSE(codec.Load(path, 1, nullptr, true, true)) << hole;
        EXPECT_EQ(codec.GetLastError(), XpErrImageUnsupported) << hole;
    }
}

TEST(XpImageIoTiff, RefusesMillionsOfStrips)
{
    constexpr xpint32 rows = 4'000'001;
    const Picture tall{.size = {1, rows}, .samples = 1, .photometric = 1, .strips = rows, .stripBytes = 1};
    FileOf file(tall.Write(std::vector<unsigned char>(rows), [](TagSet& tags) {
        tags.Set(278, TagType::Short, {1});
        tags.Set(279, TagType::Byte, std::vector<int64_t>(rows, 1));
    }));
    EXPECT_EQ(XpImageIoTiff().CheckLayout(&file, 0, nullptr, nullptr), XpErrImageUnsupported);
}

TEST(XpImageIoTiff, TurnsScalesAndConverts)
{
    const std::string quarters = MakeQuarters({40, 20});
    const Picture file{.size = {40, 20}};
    const std::string turned = file.Write({quarters.begin(), quarters.end()},
                                          [](TagSet& tags) { tags.Set(274, TagType::Short, {6}); });
    const ScratchFolder folder;
    const XpString path = folder.Write("a.tif", turned);
    struct Case
    {
        int divisor;
        bool isUpright;
        XpSize size;
        const char* corners;
    };
    for (const Case& c : {Case{1, false, {40, 20}, "RGBW"}, Case{4, true, {5, 10}, "BRWG"}}) {
        XpImageIoTiff codec;
        const auto picture = codec.Load(path, c.divisor, nullptr, true, c.isUpright);
        ASSERT_TRUE(picture);
        EXPECT_EQ(SizeOf(*picture), c.size);
        EXPECT_EQ(LookAt(*picture), c.corners);
        EXPECT_EQ(codec.GetOrientation(), 6);
    }
    XpImageIoTiff codec;
    const auto scaled = codec.LoadScaled(path, {100, 100}, nullptr, true, true);
    ASSERT_TRUE(scaled);
    EXPECT_EQ(SizeOf(*scaled), (XpSize{50, 100}));
    XpSize size;
    ASSERT_EQ(codec.GetAvailableDimension(path, &size), XpOK);
    EXPECT_EQ(size, (XpSize{20, 40}));
    EXPECT_FALSE(codec.LoadThumbnail(path));
    EXPECT_EQ(codec.GetLastError(), XpOK);
}

TEST(XpImageIoTiff, ScalesWhileReadingAsItDoesAfterwards)
{
    const XpSize size{403, 150};
    std::vector<unsigned char> noise(size_t(size.w) * size.h * 3);
    std::minstd_rand random(5);
    std::ranges::generate(noise, [&] { return static_cast<unsigned char>(random() >> 8); });
    FileOf file(Picture{.size = size}.Write(noise));
    XpImageIoTiff codec;
    for (const xpint32 width : {101, 7}) {
        const auto scaled = codec.LoadScaled(&file, 0, {width, 1000}, nullptr, true, true);
        const auto expected = codec.Load(&file, 0, 1, nullptr, true, true);
        ASSERT_TRUE(scaled && expected);
        ASSERT_EQ(ResizePixmap(expected.get(), width, width * size.h / size.w), XpOK);
        ASSERT_EQ(SizeOf(*scaled), SizeOf(*expected));
        EXPECT_EQ(std::memcmp(scaled->buffer, expected->buffer, size_t(expected->bytes)), 0) << width;
    }
    // A picture that lies on its side is made lower first.
    FileOf turned(
        Picture{.size = size}.Write(noise, [](TagSet& tags) { tags.Set(274, TagType::Short, {6}); }));
    const auto scaled = codec.LoadScaled(&turned, 0, {1000, 100}, nullptr, true, true);
    const auto expected = codec.Load(&turned, 0, 1, nullptr, true, true);
    ASSERT_TRUE(scaled && expected);
    ASSERT_EQ(ResizePixmap(expected.get(), 37, 100), XpOK);
    ASSERT_EQ(SizeOf(*scaled), SizeOf(*expected));
    int largest = 0;
    for (int64_t i = 0; i < expected->bytes; ++i)
        largest = std::max(largest, std::abs(scaled->buffer[i] - expected->buffer[i]));
    EXPECT_LE(largest, 1);
    // Of rows with millions of pixels, only a few lie in the memory.
    const xpint32 width = 9'000'000;
    FileOf wide(Picture{.size = {width, 1}, .samples = 1, .photometric = 1}.Write(
        std::vector<unsigned char>(width), [](TagSet& tags) { tags.Set(256, TagType::Long, {width}); }));
    EXPECT_TRUE(codec.LoadScaled(&wide, 0, {100, 100}, nullptr, true, true));
}

// Comments in Unicode have the byte order of the file. Captions are bytes, though their tag says that they
// are numbers; some programs have even swapped them like numbers.
TEST(XpImageIoTiff, SavesBigEndianFilesInTheirOrder)
{
    const std::vector<unsigned char> pixels{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const std::string comment("UNICODE\0\0E\0l\0k", 14);
    const std::string captions("\x1C\2\x78\0\3Elk", 8);
    for (const std::vector<int64_t>& numbers :
         {std::vector<int64_t>{0x1C027800, 0x03456C6B}, std::vector<int64_t>{0x0078021C, 0x6B6C4503}}) {
        FileOf file(Picture{.bits = 16, .isBigEndian = true}.Write(pixels, [&](TagSet& tags) {
            tags.Set(33723, TagType::Long, numbers);
            tags.Set(37510, TagType::Undefined, {comment.begin(), comment.end()});
        }));
        XpImageIoTiff codec(false, 16, "Luvara 1.0");
        const auto picture = codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
        const auto tags = codec.GetTiffTagManager(&file, 0);
        ASSERT_TRUE(picture && tags);
        XpMemoryFile tif, jpeg;
        XpRect crop;
        ASSERT_EQ(codec.Save(picture.get(), tags, &tif, nullptr, &crop, 0, nullptr, nullptr), XpOK);
        const std::string bytes(tif.GetBuffer(), size_t(tif.GetSize()));
        ByteWriter asStored(true);
        for (const int64_t number : numbers)
            asStored.Put32(uint32_t(number));
        EXPECT_EQ(bytes.substr(0, 2), "MM");
        EXPECT_NE(bytes.find(comment), std::string::npos);
        EXPECT_NE(bytes.find(std::string(asStored.Bytes().begin(), asStored.Bytes().end())),
                  std::string::npos);
        EXPECT_EQ(Values(*codec.LoadRGB16(&tif, 0, nullptr, nullptr, nullptr)), Values(*picture));

        XpPixmapYCbCr8 small;
        ASSERT_EQ(small.CreateZeroed(8, 8), XpOK);
        XpImageIoJpegYCbCr writer(false, 75, "Luvara 1.0");
        ASSERT_EQ(writer.Save(&small, tags, &jpeg, nullptr, &crop, 0, nullptr, false, nullptr), XpOK);
        const XpForeignSegments segments = ReadForeignSegments(&jpeg, 0);
        ASSERT_EQ(segments.size(), 1u);
        const std::string resources(segments[0].bytes.begin(), segments[0].bytes.end());
        EXPECT_EQ(resources, std::string("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0\10", 26) + captions);
        EXPECT_NE(std::string(jpeg.GetBuffer(), 2000).find(comment), std::string::npos);
        EXPECT_TRUE(XpImageIoJpeg().GetTiffTagManager(&jpeg, 0)->IsBigEndian());
    }
}

TEST(XpImageIoTiff, ConvertsColoursByTheProfile)
{
    const std::string profile = ReadWholeFile(LUVARA_RESOURCES "/WideGamutRGB.icc");
    for (const bool hasProfile : {false, true}) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1, 65535);
        XpTiffTagIFD& ifd = *tags.GetIFD(0);
        ifd.SetLong(256, 1);
        ifd.SetLong(257, 1);
        ifd.SetShort(258, 8);
        ifd.SetShort(259, 1);
        ifd.SetShort(262, 2);
        ifd.SetLong(273, 0);
        ifd.SetShort(277, 3);
        ifd.SetLong(279, 3);
        if (hasProfile)
            ifd.SetUndefined(34675, profile.data(), int32_t(profile.size()));
        ifd.SetLong(273, uint32_t(WriteTags(tags).size()));
        FileOf file(WriteTags(tags) + "\x78\x64\x5A");
        XpImageIoTiff codec;
        const auto picture = codec.Load(&file, 0, 1, nullptr, true, true);
        ASSERT_TRUE(picture);
        XpPixmapNSImageRGBA8 expected;
        ASSERT_EQ(expected.Create(1, 1), XpOK);
        std::memcpy(expected.buffer, "\x78\x64\x5A", 3);
        (hasProfile ? ConvertWideGamutToSrgb : ConvertAdobeRGBToSrgb)(&expected);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(picture->buffer[i], expected.buffer[i], 1);
        EXPECT_EQ(codec.GetLastError(), XpOK);
        EXPECT_TRUE(codec.IsUncalibrated());
        EXPECT_EQ(codec.GetICCProfileAsBytes(&file, 0) != nullptr, hasProfile);
        EXPECT_EQ(codec.GetLastError(), hasProfile ? XpOK : XpErrImageTagMissing);
    }
}

TEST(XpImageIoTiff, ShowsGreyAsLightAsItsProfileSays)
{
    struct Case
    {
        const char* name;
        Picture file;
        std::vector<unsigned char> pixels;
        std::vector<int> lights; // of sRGB with 16 bits, for a gamma of 1.8
    };
    const Case cases[] = {
        {"8 bits", {.samples = 1, .photometric = 1}, {128, 20}, {37627, 6642}},
        {"16 bits", {.bits = 16, .samples = 1, .photometric = 1}, {0, 128, 0, 20}, {37507, 6613}},
        {"white is zero", {.samples = 1, .photometric = 0}, {127, 235}, {37627, 6642}},
    };
    const std::string profile = MakeGreyProfile(1.8);
    for (const Case& c : cases) {
        FileOf file(c.file.Write(c.pixels, [&](TagSet& tags) {
            tags.Set(34675, TagType::Undefined, {profile.begin(), profile.end()});
        }));
        XpImageIoTiff codec;
        const auto fine = codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
        const auto coarse = codec.Load(&file, 0, 1, nullptr, true, true);
        ASSERT_TRUE(fine && coarse) << c.name;
        for (int i = 0; i < 6; ++i) {
            const int light = c.lights[size_t(i) / 3];
            EXPECT_NEAR(fine->Row(0)[i], light, 2) << c.name;
            EXPECT_EQ(coarse->Row(0)[i / 3 * 4 + i % 3], light >> 8) << c.name;
        }
    }
}

TEST(XpImageIoTiff, KeepsTheShadowsOfLinearScans)
{
    const cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* const light = cmsBuildGamma(nullptr, 1);
    cmsToneCurve* const curves[] = {light, light, light};
    const cmsCIExyY daylight = {0.3127, 0.3290, 1};
    const std::string profile = SaveProfile(cmsCreateRGBProfile(&daylight, &primaries, curves));
    cmsFreeToneCurve(light);
    // Less than a step of 8 bits.
    FileOf file(Picture{.size = {1, 1}, .bits = 16, .isBigEndian = true}.Write(
        {0, 200, 0, 200, 0, 200}, [&](TagSet& tags) {
            tags.Set(34675, TagType::Undefined, {profile.begin(), profile.end()});
        }));
    const auto picture = XpImageIoTiff().Load(&file, 0, 1, nullptr, true, true);
    ASSERT_TRUE(picture);
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(picture->buffer[i], 10, 1);
}

TEST(XpImageIoTiff, MendsFilesThatHaveLostTheirEnd)
{
    const ScratchFolder folder;
    const std::string whole = Picture{.size = {5, 5}}.Write(std::vector<unsigned char>(75, 0x1A));
    for (const size_t lost : {size_t{7}, size_t{25}}) {
        const XpString path = folder.Write("a.tif", whole.substr(0, whole.size() - lost));
        XpImageIoTiff codec;
        EXPECT_FALSE(codec.Load(path, 1, nullptr, true, true));
        EXPECT_EQ(codec.GetLastError(), XpErrFileEndOfFile);
        EXPECT_EQ(codec.GetMissingBytes(), int64_t(lost));

        repairs = 0;
        XpFile file(path);
        ASSERT_EQ(file.Open(XpOpenRead), XpOK);
        EXPECT_FALSE(codec.LoadRGB16(
            &file, 0, nullptr, [](const XpString&) { return false; }, &CountRepair));
        EXPECT_EQ(ReadWholeFile(path).size(), whole.size() - lost) << "the user said no";
        const auto picture = codec.LoadRGB16(&file, 0, nullptr, &Agree, &CountRepair);
        ASSERT_EQ(picture != nullptr, lost < 20);
        EXPECT_EQ(repairs, picture ? 1 : 0);
        if (picture) {
            EXPECT_EQ(ReadWholeFile(path), whole);
        }
    }
}
