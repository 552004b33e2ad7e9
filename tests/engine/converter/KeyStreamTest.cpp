#include "KeyStream.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <span>
#include <vector>

namespace {

std::vector<uint8_t> Stream(KeyStreamState& state, size_t length)
{
    std::vector<uint8_t> bytes((length + 3) / 4 * 4);
    KeyStreamXor(state, bytes.data(), bytes.data() + length);
    return bytes;
}

} // namespace

// Files written years ago have to open: these bytes were computed apart from this code.
TEST(KeyStream, GivesTheBytesThatStoredFilesDependOn)
{
    struct Case
    {
        uint32_t key;
        std::vector<uint8_t> first, last;
    };
    const Case cases[] = {
        {0,
         {0xbc, 0x19, 0xcb, 0x51, 0xdf, 0x88, 0x9c, 0xaf},
         {0x29, 0xf6, 0x80, 0x1b, 0x2b, 0xe7, 0x18, 0xa7}},
        {0x12345678,
         {0x10, 0x1a, 0x87, 0x74, 0x26, 0x5d, 0x6d, 0x28},
         {0x9d, 0x9e, 0x07, 0x90, 0x89, 0x15, 0x82, 0x00}},
        {0xffffffff,
         {0xa2, 0x59, 0x86, 0x69, 0x4d, 0x35, 0x22, 0x50},
         {0xe9, 0x50, 0x98, 0x4d, 0xf5, 0x05, 0x3b, 0xb1}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.key);
        KeyStreamState state;
        KeyStreamInit(state, each.key);
        const std::vector<uint8_t> stream = Stream(state, 4000);
        EXPECT_TRUE(std::ranges::equal(each.first, std::span(stream).first(8)));
        EXPECT_TRUE(std::ranges::equal(each.last, std::span(stream).last(8)));
    }
}

TEST(KeyStream, StartsAgainAtPositionZeroOnTheStateOfTheCallBefore)
{
    KeyStreamState state;
    KeyStreamInit(state, 0x12345678);
    Stream(state, 8);
    EXPECT_EQ(Stream(state, 5), (std::vector<uint8_t>{0xf3, 0xdc, 0xe4, 0xcb, 0x26, 0x5d, 0x6d, 0x28}));
}
