#include "VmColorMode.h"

#include <gtest/gtest.h>

TEST(VmColorMode, KnowsTheStyleNamesOfFiles)
{
    struct Case
    {
        const char* name;
        int mode;
    };
    const Case cases[] = {
        {"Adobe", 5},      {"aDOBErgb", 5},  {"sepia", 17}, {"AsShot", 1},
        {"Nightview", 14}, {"Standard ", 0}, {"", 0},
    };
    for (const Case& c : cases)
        EXPECT_EQ(quor_velmic::ColorModeFromName(c.name), c.mode) << c.name;
}
