#include "RawUnpackers.h"

#include "FileHandle.h"
#include "MemoryFile.h"
#include "RawPacking.h"
#include "VmEngine.h"
#include "VmPNX.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <unistd.h>
#include <utility>

using namespace quor_velmic;

namespace {

using Samples = std::vector<uint16_t>;

// A raw file that holds nothing but its samples.
struct Packed
{
    Packed(int packing, int width, int height, std::vector<uint8_t> bytes, int modelId = 320)
        : length(static_cast<uint32_t>(bytes.size())), file(std::move(bytes))
    {
        image.m_packingKind = packing;
        image.m_width = width;
        image.m_height = height;
        image.m_modelId = modelId;
        image.m_rawLength = length;
        std::ranges::copy(kneeThresholds, image.m_kneeX.begin());
        std::ranges::copy(kneeOffsets, image.m_kneeOffset.begin());
    }

    error Unpack()
    {
        if (const error code = plane.Allocate(image.m_width, image.m_height))
            return code;
        return UnpackRaw(image, file.Get(), plane);
    }
    Samples Row(int y) const { return Samples(plane.GetRow(y), plane.GetRow(y) + plane.width); }

    uint32_t length;
    MemoryFile file;
    VmPNX image;
    VmPlanar plane;
};

Samples Noise(int count, int mask)
{
    std::minstd_rand random(1);
    Samples samples(static_cast<size_t>(count));
    std::ranges::generate(samples, [&] { return static_cast<uint16_t>(random() & mask); });
    return samples;
}

} // namespace

TEST(RawUnpackers, ReadEveryPackingRowByRow)
{
    struct Case
    {
        int packing;
        int modelId;
        int width;
        int height;
        int mask; // of the bits that the packing keeps
        std::function<std::vector<uint8_t>(const Samples&)> pack;
    };
    const Case cases[] = {
        {0, 320, 13, 131, 0xFFFF, [](const Samples& s) { return PackPlain16(s, false); }},
        {1, 320, 70, 131, 0x3FFC, [](const Samples& s) { return PackPairs12(s); }},
        {3, 261, 3880, 2600, 0x3FFC, [](const Samples& s) { return PackDifferences(s, 3880, 2600); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.packing);
        const Samples samples = Noise(c.width * c.height, c.mask);
        Packed packed(c.packing, c.width, c.height, c.pack(samples), c.modelId);
        ASSERT_EQ(packed.Unpack(), 0);
        for (int y = 0; y < c.height; ++y) {
            const auto row = samples.begin() + ptrdiff_t{y} * c.width;
            ASSERT_EQ(packed.Row(y), Samples(row, row + c.width)) << y;
        }
    }
}

// Several threads read a file from the disk, each some of its rows.
TEST(RawUnpackersThreads, ReadFilesOnTheDiskAsAWhole)
{
    ASSERT_EQ(InitializeEngine(8), 0);
    const Samples samples = Noise(96 * 331, 0x3FFC);
    for (const auto& [packing, width] : {std::pair(1, 96), {1, 95}, {2, 96}}) {
        SCOPED_TRACE(std::to_string(packing) + ", " + std::to_string(width));
        const std::vector<uint8_t> bytes = packing == 1 ? PackPairs12(samples) : PackBlocks(samples);
        Packed packed(packing, width, 331, bytes);
        ASSERT_EQ(packed.Unpack(), 0);
        const FileHandle disk(std::tmpfile());
        ASSERT_EQ(std::fwrite(bytes.data(), 1, bytes.size(), disk.get()), bytes.size());
        VmPlanar plane;
        ASSERT_EQ(plane.Allocate(width, 331), 0);
        ASSERT_EQ(UnpackRaw(packed.image, disk.get(), plane), 0);
        for (int y = 0; y < 331; ++y)
            ASSERT_TRUE(std::equal(plane.GetRow(y), plane.GetRow(y) + width, packed.plane.GetRow(y))) << y;
        // Another program may have shortened the file meanwhile.
        ASSERT_EQ(ftruncate(fileno(disk.get()), off_t(bytes.size() / 2)), 0);
        EXPECT_NE(UnpackRaw(packed.image, disk.get(), plane), 0);
    }
    TerminateEngine();
}

TEST(RawUnpackers, SwapTheBytesOfBigEndianFiles)
{
    Packed packed(0, 2, 1, {0x12, 0x34, 0x56, 0x78});
    packed.image.m_byteOrder = 0x4D4D;
    ASSERT_EQ(packed.Unpack(), 0);
    EXPECT_EQ(packed.Row(0), Samples({0x1234, 0x5678}));
}

TEST(RawUnpackers, DecodeBlocks)
{
    const std::vector<uint8_t> steep = {0xe8, 0x23, 0x43, 0x41, 0x40, 0x30, 0x20, 0x14,
                                        0x0c, 0x07, 0x44, 0x42, 0xb1, 0x60, 0x34, 0x1c};
    // A block whose largest and smallest sample are said to be at the same place, 1. All its steps are 127.
    std::vector<uint8_t> odd(16, 0xFF);
    odd[0] = 0xFF; // the largest is 2047, the smallest 1000
    odd[1] = 0x47;
    odd[2] = 0x5F;
    odd[3] = 0xC4;
    std::vector<uint8_t> bytes = steep;
    bytes.insert(bytes.end(), odd.begin(), odd.end());

    Packed packed(2, 32, 1, bytes);
    packed.image.m_kneeX = {16384, 16384, 16384, 16384};
    ASSERT_EQ(packed.Unpack(), 0);
    const int evenCodes[] = {100, 108, 116, 124, 132, 1000, 140, 148, 156, 164, 172, 180, 188, 196, 204, 212};
    for (int i = 0; i < 16; ++i) {
        EXPECT_EQ(packed.Row(0)[2 * i], 2 * evenCodes[i]) << i;
        EXPECT_EQ(packed.Row(0)[2 * i + 1], 2 * (i == 1 || i == 15 ? 1000 : 2047)) << i;
    }
}

TEST(RawUnpackers, ExpandBlocksThroughTheKneeOfTheCamera)
{
    // A ramp comes back within the steps of its codes, which grow with the light.
    Samples samples(32 * 64);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<uint16_t>(i * 8);
    Packed packed(2, 32, 64, PackBlocks(samples));
    ASSERT_EQ(packed.Unpack(), 0);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 32; ++x) {
            const int expected = samples[size_t(y) * 32 + x];
            ASSERT_NEAR(packed.Row(y)[x], expected, expected < 2000 ? 2 : 16) << y << ' ' << x;
        }
}

TEST(RawUnpackers, RepeatTheLastCategoryWhereNoPrefixStands)
{
    // The differences +1, +2, 0 and -2, then only zeros, which are read as -3 each.
    Packed packed(3, 3880, 2600, {0b11110100, 0b11100100, 0, 0}, 259);
    ASSERT_EQ(packed.Unpack(), 0);
    const uint16_t expected[] = {4, 12, 12, 4, 65528, 65516};
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(packed.plane.GetRow(2 * i)[3879], expected[i]) << i;
}

TEST(RawUnpackers, RefuseDataThatDoesNotFitThePacking)
{
    struct Case
    {
        const char* name;
        int packing;
        int width;
        int height;
        size_t length;
        int modelId;
    };
    const Case cases[] = {
        {"plain, too short", 0, 32, 2, 127, 320},
        {"plain, too long", 0, 32, 2, 129, 320},
        {"pairs, too short", 1, 32, 2, 95, 320},
        {"blocks, too short", 2, 32, 2, 63, 320},
        {"blocks, half a group", 2, 48, 2, 96, 320},
        {"differences, no layout", 3, 3880, 2600, 64, 262},
        {"differences, other size", 3, 3880, 2600, 64, 260},
        {"unknown packing", 4, 32, 2, 128, 320},
    };
    for (const Case& c : cases) {
        Packed packed(c.packing, c.width, c.height, std::vector<uint8_t>(c.length), c.modelId);
        EXPECT_EQ(packed.Unpack(), 4) << c.name;
    }

    // The file ends before its raw data.
    for (int packing = 0; packing <= 3; ++packing) {
        Packed packed(packing, 32, 2, std::vector<uint8_t>(10));
        packed.image.m_rawLength = packing == 0 ? 128 : packing == 1 ? 96 : 64;
        EXPECT_EQ(packed.Unpack(), packing == 2 ? 1 : 4) << packing;
        EXPECT_EQ(packed.image.Load(packed.file.Get()), packing == 2 ? 1 : 4) << packing;
    }
    VmPNX image;
    VmPlanar plane;
    EXPECT_EQ(UnpackRaw(image, nullptr, plane), 2);
}
