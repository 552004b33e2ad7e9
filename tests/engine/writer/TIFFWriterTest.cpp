#include "TIFFWriter.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

TEST(TIFFWriter, PlacesLongValuesBehindTheTable)
{
    TIFFWriter writer;
    // Added in any order; the first value of a tag holds.
    writer.AddJpeg(0xD102, {0xFF, 0xD8, 1, 0xFF, 0xD9});
    writer.Add(Numbers(0xD101, TIFF_ASCII, {'s', 'u', 'n', 's', 'e', 't', 0}));
    writer.Add(Numbers(0xD000, TIFF_SHORT, {1, -2}));
    writer.Add(Number(0xD000, TIFF_LONG, 9));
    const std::vector<uint8_t> expected = {
        3,    0,                                                   //
        0x00, 0xD0, 3,   0,    2,    0,   0, 0, 1,  0, 0xFE, 0xFF, //
        0x01, 0xD1, 2,   0,    7,    0,   0, 0, 42, 0, 0,    0,    //
        0x02, 0xD1, 4,   0,    1,    0,   0, 0, 49, 0, 0,    0,    //
        0,    0,    0,   0,                                        //
        's',  'u',  'n', 's',  'e',  't', 0,                       //
        0xFF, 0xD8, 1,   0xFF, 0xD9,
    };
    EXPECT_EQ(writer.SerializeIFD(), expected);
}
