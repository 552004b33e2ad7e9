#include "BfStringsManager.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <ios>
#include <string>

namespace {

constexpr const char* table = R"(<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Errors</key><dict>
  <key>Generic</key><dict><key>0</key><string>generic 0</string><key>Other</key><string>generic</string></dict>
  <key>File</key><dict>
    <key>13</key><string>%s is locked</string>
    <key>14</key><string>::13</string>
    <key>Other</key><string>%s failed</string>
  </dict>
  <key>DocumentRead</key><dict><key>7</key><string>cancelled</string><key>Other</key><string>read</string></dict>
</dict>
<key>Name</key><string>%s</string>
<key>Secret</key><string>a text that nobody asked for</string>
</dict></plist>)";

} // namespace

class Strings : public testing::Test
{
protected:
    Strings() { EXPECT_EQ(m_strings.LoadFromFile(m_folder.Write("Strings.xml", table)), XpOK); }

    ScratchFolder m_folder;
    BfStringsManager m_strings;
};

TEST_F(Strings, HaveAMessageForEveryResultCode)
{
    const struct
    {
        int code;
        const char* expected;
    } cases[] = {
        {0x8000, "generic 0"},       {0x8001, "generic"},         {0x810d, "a.jpg is locked"},
        {0x814d, "a.jpg is locked"}, {0x810e, "a.jpg is locked"}, {0x8105, "a.jpg failed"},
        {0x8607, "cancelled"},       {0xc007, "cancelled"},       {0x8601, "read"},
        {0x8300, "generic"},         {0x8801, "generic"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(BfGetErrorString(c.code, XpString("a.jpg")), c.expected) << std::hex << c.code;
}

TEST_F(Strings, TakeFileNamesAsTheyAre)
{
    EXPECT_EQ(BfFormatString("Name", "::/Secret"), "::/Secret");
    EXPECT_EQ(BfFormatString("Name", "100%s"), "100%s");
    EXPECT_EQ(BfFormatString("Missing", "a.jpg"), "");

    // A text that is cut ends with a whole character.
    const std::string longName(1021, 'a');
    EXPECT_EQ(BfFormatString("Name", (longName + "é").c_str()), longName.c_str());
    EXPECT_EQ(BfFormatString("Name", (longName + "bc").c_str()), (longName + "b").c_str());
}
