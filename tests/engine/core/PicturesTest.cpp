#include "OpenImage.h"

#include "MemoryFile.h"
#include "PictureFile.h"
#include "TagSet.h"
#include "VmPlanar.h"
#include "VmRenderRequest.h"

#include <functional>
#include <gmock/gmock.h>

using namespace quor_velmic;

namespace {

using Samples = std::vector<uint16_t>;

// Tags, then the Exif directory at 400 and the pixels at 500.
struct TiffFile
{
    explicit TiffFile(int width, int height, int bits)
    {
        header.Set(256, TagType::Long, {width});
        header.Set(257, TagType::Long, {height});
        header.Set(258, TagType::Short, {bits, bits, bits});
        header.Set(273, TagType::Long, {500});
        header.Set(277, TagType::Short, {3});
        header.Set(34665, TagType::Long, {400});
        exif.Set(40961, TagType::Short, {1});
    }

    std::vector<uint8_t> Bytes(const std::vector<uint8_t>& pixels, bool bigEndian = false) const
    {
        ByteWriter writer(bigEndian);
        writer.Put16(bigEndian ? 0x4D4D : 0x4949);
        writer.Put16(42);
        writer.Put32(8);
        header.Write(writer, 8);
        writer.PadTo(400);
        exif.Write(writer, 400);
        writer.PadTo(500);
        writer.PutBytes(pixels.data(), pixels.size());
        return std::move(writer.Bytes());
    }

    TagSet header;
    TagSet exif;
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
        {"two strips in turn", 8, false, 2, {509, 500}, {2570, 2827, 3084}, {257, 514, 771}},
        {"a strip that is not there", 8, false, 2, {500}, {257, 514, 771}, {0, 0, 0}},
        {"a strip behind the end", 8, false, 2, {500, 90000}, {257, 514, 771}, {0, 0, 0}},
        {"16 bits", 16, false, -1, {500}, {0x201, 0x403, 0x605}, {0xE0D, 0x100F, 0x1211}},
        {"big-endian", 16, true, -1, {500}, {0x102, 0x304, 0x506}, {0xD0E, 0xF10, 0x1112}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        TiffFile tiff(1, 3, c.bits);
        tiff.header.Set(273, TagType::Long, c.strips);
        if (c.rowsPerStrip >= 0)
            tiff.header.Set(278, TagType::Long, {c.rowsPerStrip});
        const Opened opened(tiff.Bytes(pixels, c.isBigEndian), VmImageTypeTIFF);
        ASSERT_EQ(opened.code, 0);
        ASSERT_EQ(opened.image->Load(opened.file.Get()), 0);
        EXPECT_EQ(opened.image->GetFormatVersion(), 0x4000);
        EXPECT_EQ(opened.Row(0), c.first);
        EXPECT_EQ(opened.Row(2), c.last);
    }
}

TEST(Pictures, TellColourSpaceAndRotationOfTiffFiles)
{
    const std::vector<int64_t> adobe = {0,   0,    2,   0x30, 'A', 'D', 'B', 'E', 2,   0x10, 0,   0,
                                        'm', 'n',  't', 'r',  'R', 'G', 'B', ' ', 'X', 'Y',  'Z', ' ',
                                        7,   0xD0, 0,   8,    0,   11,  0,   19,  0,   55,   0,   39,
                                        'a', 'c',  's', 'p',  'A', 'P', 'P', 'L', 0,   0,    0,   0};
    struct Case
    {
        int colourSpace;
        std::vector<int64_t> profile;
        int orientation;
        XpColorSpace code; // unknown: refused
        int rotation;
    };
    const Case cases[] = {
        {1, adobe, 1, XpColorSpaceSrgb, 0},           {0xFFFF, {}, 6, XpColorSpaceAdobeRgb, 3},
        {0xFFFF, adobe, 8, XpColorSpaceWideGamut, 1}, {0xFFFF, {1, 2, 3, 4, 5}, 3, XpColorSpaceAdobeRgb, 2},
        {2, {}, 1, XpColorSpaceUnknown, 0},           {0, {}, 1, XpColorSpaceUnknown, 0},
    };
    for (const Case& c : cases) {
        TiffFile tiff(1, 1, 8);
        tiff.header.Set(274, TagType::Short, {c.orientation});
        tiff.exif.Set(40961, TagType::Short, {c.colourSpace});
        if (!c.profile.empty())
            tiff.header.Set(34675, TagType::Undefined, c.profile);
        const Opened opened(tiff.Bytes({1, 2, 3}), VmImageTypeTIFF);
        ASSERT_EQ(opened.code, c.code == XpColorSpaceUnknown ? 4 : 0) << c.colourSpace;
        if (opened.image) {
            EXPECT_EQ(opened.image->GetColorSpace(), c.code);
            EXPECT_EQ(opened.image->GetRotation(), c.rotation);
        }
    }
}

TEST(Pictures, AreRefusedInLayoutsThatWouldLookTorn)
{
    struct Case
    {
        const char* name;
        std::function<void(TiffFile&)> change;
        error code;
    };
    const Case cases[] = {
        {"compressed", [](TiffFile& f) { f.header.Set(259, TagType::Short, {5}); }, 4},
        {"planar", [](TiffFile& f) { f.header.Set(284, TagType::Short, {2}); }, 4},
        {"grey", [](TiffFile& f) { f.header.Set(277, TagType::Short, {1}); }, 4},
        {"32 bits",
         [](TiffFile& f) {
             f.header.Set(258, TagType::Short, {32, 32, 32});
         },
         4},
        {"no strips", [](TiffFile& f) { f.header.Remove(273); }, 4},
        {"CIELab", [](TiffFile& f) { f.header.Set(262, TagType::Short, {8}); }, 4},
        {"floating point",
         [](TiffFile& f) {
             f.header.Set(258, TagType::Short, {16, 16, 16});
             f.header.Set(339, TagType::Short, {3, 3, 3});
         },
         4},
        {"plain RGB",
         [](TiffFile& f) {
             f.header.Set(262, TagType::Short, {2});
             f.header.Set(339, TagType::Short, {1, 1, 1});
         },
         0},
        {"no Exif data", [](TiffFile& f) { f.header.Remove(34665); }, 4},
        {"no size", [](TiffFile& f) { f.header.Remove(256); }, 4},
        {"strips that the file can't hold",
         [](TiffFile& f) {
             f.header.Set(257, TagType::Long, {0x7FFFFFFF});
             f.header.Set(278, TagType::Long, {1});
             f.header.SetPlace(273, TagType::Long, 0x7FFFFFFF, 400);
         },
         4},
        {"as it is", [](TiffFile&) {}, 0},
    };
    for (const Case& c : cases) {
        TiffFile tiff(1, 1, 8);
        c.change(tiff);
        EXPECT_EQ(Opened(tiff.Bytes({1, 2, 3}), VmImageTypeTIFF).code, c.code) << c.name;
    }
    TiffFile huge(0x7FFFFFFF, 1, 8);
    const Opened opened(huge.Bytes({}), VmImageTypeTIFF);
    ASSERT_EQ(opened.code, 0);
    EXPECT_EQ(opened.image->Load(opened.file.Get()), 3);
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
