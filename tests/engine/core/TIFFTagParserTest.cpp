#include "TIFFTagParser.h"

#include <gtest/gtest.h>
#include <initializer_list>

using namespace TIFFTagParser;

namespace {

// A directory at 8 and whatever follows it, in one of the two byte orders.
struct SmallTiff
{
    explicit SmallTiff(bool bigEndian) : bigEndian(bigEndian)
    {
        bytes.assign(2, bigEndian ? 'M' : 'I');
        Put(99, 2); // the version does not matter
        Put(8, 4);
    }

    SmallTiff& Put(uint32_t value, int width)
    {
        for (int i = 0; i < width; ++i)
            bytes.push_back(static_cast<uint8_t>(value >> 8 * (bigEndian ? width - 1 - i : i)));
        return *this;
    }

    SmallTiff& Entry(uint32_t tag, uint32_t type, uint32_t count)
    {
        return Put(tag, 2).Put(type, 2).Put(count, 4);
    }

    bool bigEndian;
    std::vector<uint8_t> bytes;
};

} // namespace

TEST(TIFFTagParser, ReadsNumbersOfEveryTypeInBothByteOrders)
{
    for (const bool bigEndian : {false, true}) {
        SmallTiff file(bigEndian);
        file.Put(7, 2);
        file.Entry(300, 3, 1).Put(3, 2).Put(0, 2);
        file.Entry(301, 3, 2).Put(5, 2).Put(7, 2);
        file.Entry(302, 3, 3).Put(102, 4);
        file.Entry(303, 9, 1).Put(uint32_t(-5), 4);
        file.Entry(304, 6, 2).Put(1, 1).Put(0xFE, 1).Put(0, 2);
        file.Entry(305, 5, 1).Put(94, 4);
        file.Entry(300, 3, 1).Put(4, 2).Put(0, 2);
        file.Put(17, 4).Put(2, 4);                 // at 94; the next directory's place is never read
        file.Put(0x8001, 2).Put(12, 2).Put(13, 2); // at 102
        TIFFSourceAccessorMemory source(file.bytes);
        const TIFFIFD directory = TIFF(source).OpenFirstIFD();

        EXPECT_EQ(directory.GetUnsigned(300), 3) << "of two entries the first";
        EXPECT_EQ(directory.GetLong(300), bigEndian ? 3u << 16 : 3u);
        EXPECT_EQ(directory.GetShort(301, 1), 7);
        EXPECT_EQ(directory.GetUnsigned(302), 0x8001);
        EXPECT_EQ(directory.GetUnsigned(302, 2), 13);
        EXPECT_EQ(directory.GetUnsigned(303), -5);
        EXPECT_EQ(directory.GetUnsigned(304, 1), -2);
        EXPECT_EQ(directory.GetUnsigned(305), 0);
        EXPECT_EQ(directory.GetLong(305), 17u);
        EXPECT_EQ(directory.GetUnsigned(301, 2), 0) << "past the count";
        EXPECT_FALSE(directory.HasTag(299));
    }
}

TEST(TIFFTagParser, AddsTheBaseToPlacesOutsideTheEntries)
{
    SmallTiff file(false);
    file.Put(2, 2);
    file.Entry(0xD001, 4, 2).Put(28, 4);
    file.Entry(0xD100, 2, 6).Put(36, 4);
    file.Put(0, 4).Put(1111, 4).Put(2222, 4);
    for (const char c : {'L', 'e', 'n', 's', '\0', '!'})
        file.Put(c, 1);
    TIFFSourceAccessorMemory source(file.bytes);
    const TIFFIFD directory = TIFF(source).OpenIFD(8, 10);
    EXPECT_EQ(directory.GetOffset(0xD001), 38u);
    EXPECT_EQ(directory.GetLong(0xD001, 1), 2222u);
    EXPECT_EQ(directory.GetString(0xD100), "Lens");
}

TEST(TIFFTagParser, ReadsNothingOutsideTheFile)
{
    SmallTiff file(false);
    file.Put(4, 2);
    file.Entry(300, 4, 0xFFFFFFFF).Put(0xFFFFFFF0, 4);
    file.Entry(301, 2, 0xFFFFFFFF).Put(8, 4);
    file.Entry(302, 4, 0x40000001).Put(8, 4); // 4 bytes, if sizes were counted in 32 bits
    file.Entry(303, 3, 3).Put(56, 4);
    file.Put(1, 2);
    TIFFSourceAccessorMemory source(file.bytes);
    TIFF tiff(source);
    const TIFFIFD directory = tiff.OpenFirstIFD();
    EXPECT_EQ(directory.GetLong(300, 0xFFFFFFFE), 0u);
    EXPECT_EQ(directory.GetString(301), std::nullopt);
    EXPECT_EQ(directory.GetLong(302, 0x40000000), 0u);
    EXPECT_EQ(directory.GetShort(303, 0), 0);

    EXPECT_FALSE(tiff.OpenIFD(5000).IsOpen());
    EXPECT_FALSE(tiff.OpenIFD(0xFFFFFFFF).IsOpen());
    std::vector<uint8_t> large(0x4949 * 12 + 2, 'I');
    TIFFSourceAccessorMemory largeSource(large);
    EXPECT_FALSE(TIFF(largeSource).OpenIFD(0).IsOpen()) << "the byte order is no directory";
    file.bytes[0] = 'M';
    EXPECT_FALSE(TIFF(source).OpenFirstIFD().IsOpen()) << "neither byte order";
}
