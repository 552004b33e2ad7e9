#include "XpFormatText.h"

#include <gtest/gtest.h>

TEST(XpFormatText, FillsOnlyWhatFits)
{
    const XpString name("a.kt2");
    EXPECT_STREQ(XpFormatText("%s: %d of %d, %.1f%%", name, 2, 3, 66.66), "a.kt2: 2 of 3, 66.7%");
    EXPECT_STREQ(XpFormatText("100%% of %s", "all", 5), "100% of all");
    EXPECT_STREQ(XpFormatText("%5lld|%-4d|%03u", int64_t{1} << 33, 7, 8u), "8589934592|7   |008");
    for (const char* wrong : {"%d", "%s %s", "%n", "%*d", "%1$s", "%ls", "50%", "%", "%s %f"})
        EXPECT_STREQ(XpFormatText(wrong, name, 1), wrong);
    EXPECT_STREQ(XpFormatText("%s"), "%s");
}
