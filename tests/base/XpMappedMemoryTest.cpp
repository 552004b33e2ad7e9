#include "XpMappedMemory.h"

#include <cstdint>
#include <fstream>

#include <gtest/gtest.h>

// If a part of each piece stayed mapped, these parts would add up until the system refuses memory.
TEST(XpMappedMemory, GivesAllBack)
{
    const auto countPages = [] {
        int64_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        return pages;
    };
    const int64_t before = countPages();
    for (int i = 0; i < 100; ++i) {
        for (const size_t bytes : {5000, 2'200'000, 5'000'000}) {
            void* const memory = XpMapMemory(bytes);
            ASSERT_TRUE(memory);
            XpUnmapMemory(memory, bytes);
        }
    }
    EXPECT_LT(countPages() - before, 100);
}
