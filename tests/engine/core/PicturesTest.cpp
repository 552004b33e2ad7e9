#include "OpenImage.h"

#include "FileHandle.h"
#include "MemoryFile.h"
#include "PictureFile.h"
#include "TagSet.h"
#include "VmPlanar.h"
#include "VmRenderRequest.h"

#include <algorithm>
#include <functional>
#include <gmock/gmock.h>
#include <random>
#include <tuple>

using namespace quor_velmic;

namespace {

using Samples = std::vector<uint16_t>;

// Tags, then the pixels at 500.
struct TiffFile
{
    explicit TiffFile(int width, int height, int bits)
    {
        header.Set(256, TagType::Long, {width});
        header.Set(257, TagType::Long, {height});
        header.Set(258, TagType::Short, {bits, bits, bits});
        header.Set(262, TagType::Short, {2});
        header.Set(273, TagType::Long, {500});
        header.Set(277, TagType::Short, {3});
        header.Set(279, TagType::Long, {int64_t{width} * height * bits / 8 * 3});
    }

    std::vector<uint8_t> Bytes(const std::vector<uint8_t>& pixels, bool bigEndian = false) const
    {
        ByteWriter writer(bigEndian);
        writer.Put16(bigEndian ? 0x4D4D : 0x4949);
        writer.Put16(42);
        writer.Put32(8);
        header.Write(writer, 8);
        writer.PadTo(500);
        writer.PutBytes(pixels.data(), pixels.size());
        return std::move(writer.Bytes());
    }

    TagSet header;
};

struct Opened
{
    Opened(std::vector<uint8_t> bytes, uint32_t type) : file(std::move(bytes))
    {
        code = OpenImage(image, file.Get(), type);
    }
    Samples Row(int y) const
    {
        const VmPlanar& plane = *image->GetSourcePlanar();
        return {plane.GetRow(y), plane.GetRow(y) + plane.width};
    }

    MemoryFile file;
    std::unique_ptr<IVmImage> image;
    error code;
};

} // namespace

TEST(Pictures, AreLoadedFromJpegFiles)
{
    std::vector<uint8_t> rgb;
    for (int i = 0; i < 40 * 30; ++i)
        rgb.insert(rgb.end(), {255, 128, 0});
    const std::vector<uint8_t> bytes = EncodeJpeg(rgb, 40, 30, 100);
    const Opened opened(bytes, VmImageTypeJPEG);
    ASSERT_EQ(opened.code, 0);
    IVmImage& image = *opened.image;
    EXPECT_EQ(image.GetFormatVersion(), 0x5000);
    EXPECT_EQ(image.GetColorSpace(), XpColorSpaceSrgb);
    ASSERT_EQ(image.Load(opened.file.Get()), 0);
    EXPECT_EQ(image.GetCropRect(), VmRectT<int>(0, 0, 39, 29));
    const Samples row = opened.Row(29);
    ASSERT_EQ(row.size(), 120u);
    EXPECT_NEAR(row[117], 65535, 200);
    EXPECT_NEAR(row[118], 32896, 512);
    EXPECT_NEAR(row[119], 0, 512);

    const Opened damaged(std::vector<uint8_t>(bytes.begin(), bytes.begin() + 300), VmImageTypeJPEG);
    ASSERT_EQ(damaged.code, 0);
    EXPECT_EQ(damaged.image->Load(damaged.file.Get()), 4);
    EXPECT_FALSE(damaged.image->GetSourcePlanar()->IsValid());
}

TEST(Pictures, AreLoadedFromTiffFiles)
{
    struct Case
    {
        const char* name;
        int bits;
        bool isBigEndian;
        int64_t rowsPerStrip; // -1: not told
        std::vector<int64_t> strips;
        Samples first;
        Samples last;
    };
    // Three rows of one pixel.
    const std::vector<uint8_t> pixels = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18};
    const Case cases[] = {
        {"one strip", 8, false, -1, {500}, {257, 514, 771}, {1799, 2056, 2313}},
        {"as many rows as there are", 8, false, 0xFFFFFFFF, {500}, {257, 514, 771}, {1799, 2056, 2313}},
        {"two strips", 8, false, 2, {500, 509}, {257, 514, 771}, {2570, 2827, 3084}},
        {"two strips in turn", 8, false, 2, {503, 500}, {1028, 1285, 1542}, {257, 514, 771}},
        {"16 bits", 16, false, -1, {500}, {0x201, 0x403, 0x605}, {0xE0D, 0x100F, 0x1211}},
        {"big-endian", 16, true, -1, {500}, {0x102, 0x304, 0x506}, {0xD0E, 0xF10, 0x1112}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        TiffFile tiff(1, 3, c.bits);
        tiff.header.Set(273, TagType::Long, c.strips);
        if (c.rowsPerStrip >= 0)
            tiff.header.Set(278, TagType::Long, {c.rowsPerStrip});
        if (c.strips.size() == 2)
            tiff.header.Set(279, TagType::Long, {6, 3});
        const Opened opened(tiff.Bytes(pixels, c.isBigEndian), VmImageTypeTIFF);
        ASSERT_EQ(opened.code, 0);
        ASSERT_EQ(opened.image->Load(opened.file.Get()), 0);
        EXPECT_EQ(opened.image->GetFormatVersion(), 0x4000);
        EXPECT_EQ(opened.Row(0), c.first);
        EXPECT_EQ(opened.Row(2), c.last);
    }
}

// Some programs store the orientation as a long number.
TEST(Pictures, AreMirroredWhenTheirFileSaysSo)
{
    TiffFile tiff(2, 1, 8);
    tiff.header.Set(274, TagType::Long, {7});
    const Opened opened(tiff.Bytes({1, 2, 3, 4, 5, 6}), VmImageTypeTIFF);
    ASSERT_EQ(opened.code, 0);
    ASSERT_EQ(opened.image->Load(opened.file.Get()), 0);
    EXPECT_EQ(opened.image->GetRotation(), 3);
    const uint16_t* const row = opened.image->GetSourcePlanar()->GetRow(0);
    EXPECT_EQ(std::vector(row, row + 6),
              (std::vector<uint16_t>{4 * 257, 5 * 257, 6 * 257, 257, 2 * 257, 3 * 257}));
}

TEST(Pictures, TellWhyTheyAreNotLoaded)
{
    TiffFile compressed(1, 1, 8);
    compressed.header.Set(259, TagType::Short, {5});
    EXPECT_EQ(Opened(compressed.Bytes({1, 2, 3}), VmImageTypeTIFF).code, VmErrorUnsupported);

    TiffFile endless(1, 1, 8);
    endless.header.Set(256, TagType::Long, {0xAAAAAAAB}); // in 32 bits, three times as much is 1
    EXPECT_EQ(Opened(endless.Bytes({1, 2, 3}), VmImageTypeTIFF).code, VmErrorUnsupported);

    TiffFile huge(0x7FFFFFFF, 1, 8);
    huge.header.Set(279, TagType::Long, {3});
    EXPECT_EQ(Opened(huge.Bytes({1, 2, 3}), VmImageTypeTIFF).code, VmErrorUnsupported);
}

TEST(Pictures, AreNotLoadedOnceTheirFileHoldsALargerOne)
{
    const Opened small(TiffFile(1, 1, 8).Bytes({1, 2, 3}), VmImageTypeTIFF);
    const MemoryFile larger(TiffFile(2, 1, 8).Bytes({1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(small.image->Load(larger.Get()), VmErrorUnsupported);
}

TEST(Pictures, ShowWhatThereIsAndTellOfTheRest)
{
    const std::vector<uint8_t> whole =
        EncodeJpeg(std::vector<uint8_t>(size_t{400} * 300 * 3, 99), 400, 300, 100);
    const size_t most = whole.size() * 3 / 4;
    const std::vector<uint8_t> cutOff(whole.begin(), whole.begin() + ptrdiff_t(most));
    std::vector<uint8_t> damaged = whole;
    damaged[most] = 0xFF;
    damaged[most + 1] = 0xD9;
    TiffFile shortened(1, 2, 8);
    shortened.header.Set(279, TagType::Long, {3});
    const std::tuple<const char*, std::vector<uint8_t>, uint32_t> files[] = {
        {"cut off", cutOff, VmImageTypeJPEG},
        {"damaged", damaged, VmImageTypeJPEG},
        {"short", shortened.Bytes({99, 99, 99}), VmImageTypeTIFF},
    };
    for (const auto& [name, bytes, type] : files) {
        const Opened opened(bytes, type);
        ASSERT_EQ(opened.code, VmErrorNone) << name;
        EXPECT_EQ(opened.image->Load(opened.file.Get()), VmErrorIncomplete) << name;
        EXPECT_EQ(opened.Row(0)[0], 99 * 257) << name;
    }
}

// A file that tells its reader to stop when half of it has been read, as if the user had closed the picture.
struct LeftFile
{
    explicit LeftFile(const std::vector<uint8_t>& content) : bytes(content)
    {
        const cookie_io_functions_t functions{
            .read = [](void* self, char* buffer,
                       size_t count) { return static_cast<LeftFile*>(self)->Read(buffer, count); },
            .write = nullptr,
            .seek =
                [](void* self, off64_t* place, int from) {
                    auto& file = *static_cast<LeftFile*>(self);
                    const int64_t starts[] = {0, file.position, int64_t(file.bytes.size())};
                    *place = file.position = starts[from] + *place;
                    return 0;
                },
            .close = nullptr,
        };
        stream.reset(fopencookie(this, "rb", functions));
    }
    ssize_t Read(char* buffer, size_t count)
    {
        const int64_t read = std::clamp<int64_t>(int64_t(bytes.size()) - position, 0, int64_t(count));
        std::copy_n(bytes.begin() + position, read, buffer);
        position += read;
        furthest = std::max(furthest, position);
        if (furthest > int64_t(bytes.size()) / 2)
            stop.request_stop();
        return read;
    }

    const std::vector<uint8_t>& bytes;
    int64_t position = 0;
    int64_t furthest = 0;
    std::stop_source stop;
    FileHandle stream;
};

TEST(Pictures, StopBeingReadWhenNobodyWaits)
{
    std::vector<uint8_t> noise(size_t{1200} * 800 * 3);
    std::minstd_rand random(5);
    std::ranges::generate(noise, [&] { return static_cast<uint8_t>(random() >> 8); });
    const std::pair<uint32_t, std::vector<uint8_t>> files[] = {
        {VmImageTypeJPEG, EncodeJpeg(noise, 1200, 800, 95)},
        {VmImageTypeTIFF, EncodeTiff(noise, 1200, 800)},
    };
    for (const auto& [type, bytes] : files) {
        LeftFile file(bytes);
        std::unique_ptr<IVmImage> image;
        ASSERT_EQ(OpenImage(image, file.stream.get(), type), VmErrorNone);
        EXPECT_EQ(image->Load(file.stream.get(), file.stop.get_token()), VmErrorCancelled) << type;
        EXPECT_LT(file.furthest, int64_t(bytes.size()) * 3 / 4) << type;
    }
}

TEST(Pictures, HaveOneVersion)
{
    const Opened opened(TiffFile(1, 1, 8).Bytes({1, 2, 3}), VmImageTypeTIFF);
    ASSERT_EQ(opened.code, 0);
    VmUserParameter version;
    version.Exposure = 100;
    ASSERT_EQ(opened.image->AddVersion(version), 0);
    EXPECT_EQ(opened.image->GetVersionCount(), 1);
    EXPECT_EQ(opened.image->GetVersion(5)->Exposure, 100);
}
