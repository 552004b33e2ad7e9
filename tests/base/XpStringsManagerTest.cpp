#include "XpStringsManagerList.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

TEST(XpStringsManager, FindsTextsAndTheirAliases)
{
    const ScratchFolder folder;
    XpStringsManager table;
    ASSERT_EQ(table.LoadFromFile(folder.Write(
                  "Strings.xml",
                  "<plist><dict><key>T</key><string>::k1</string><key>A</key><dict>"
                  "<key>k1</key><string>one</string><key>k2</key><string>::k1</string>"
                  "<key>k3</key><string>::/B/x</string><key>k4</key><string/>"
                  "<key>Other</key><string>fallback</string>"
                  "<key>D</key><dict><key>Name</key><string>dee</string></dict></dict>"
                  "<key>B</key><dict><key>x</key><string>ex</string><key>y</key><string>::k1</string>"
                  "<key>z</key><string>::/A/k2</string><key>loop</key><string>::loop</string></dict>"
                  "</dict></plist>")),
              XpOK);
    const std::pair<const char*, const char*> inA[] = {{"k1", "one"}, {"k2", "one"},      {"k3", "ex"},
                                                       {"k4", ""},    {"zz", "fallback"}, {"D", "fallback"}};
    for (const auto& [key, expected] : inA)
        EXPECT_STREQ(table.GetString("A", key), expected) << key;
    const std::pair<const char*, const char*> paths[] = {
        {"A/k1", "one"}, {"A/k2", "one"}, {"A/D", "dee"}, {"A/zz", ""},   {"A", ""},
        {"B/y", ""},     {"B/z", "one"},  {"T", "::k1"},  {"B/loop", ""}, {"none/x", ""},
    };
    for (const auto& [path, expected] : paths)
        EXPECT_STREQ(table.GetString(path), expected) << path;
    EXPECT_STREQ(table.GetString("none", "x"), "");

    const XpStringsManager empty;
    XpStringsManagerList list;
    list.Add(&empty);
    list.Add(&table);
    EXPECT_STREQ(list.GetString("A/k1"), "one");
    EXPECT_STREQ(list.GetString("A", "zz"), "fallback");
    EXPECT_TRUE(list.Exists("A/k1"));
    EXPECT_TRUE(table.Exists("A"));
    EXPECT_FALSE(list.Exists("A"));
}
