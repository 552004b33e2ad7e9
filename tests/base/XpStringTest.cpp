#include "XpString.h"

#include "XpLocale.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

TEST(XpString, ChangingACopyLeavesTheOriginal)
{
    const XpString original("holiday");
    XpString copy = original;
    EXPECT_EQ(copy.c_str(), original.c_str()); // shared until now
    copy += ".KT2";
    EXPECT_STREQ(copy, "holiday.KT2");
    EXPECT_STREQ(original, "holiday");

    XpString empty;
    empty += "x";
    EXPECT_STREQ(XpString(), "");
}

TEST(XpString, TakesPartsOfItself)
{
    XpString text("/pictures/2009/img_0001.kt2");
    text = text.c_str() + 10;
    EXPECT_STREQ(text, "2009/img_0001.kt2");
    text.Assign(text.c_str() + 5);
    EXPECT_STREQ(text, "img_0001.kt2");
    for (int i = 0; i < 3; ++i)
        text += text;
    EXPECT_EQ(text.GetLength(), 96);
    EXPECT_STREQ(text.Right(24), "img_0001.kt2img_0001.kt2");
    text = "a";
    text.Format("%s/%s", text.c_str(), text.c_str());
    text.AppendFormat("+%s", text.c_str());
    EXPECT_STREQ(text, "a/a+a/a");
}

TEST(XpString, CutsAndFinds)
{
    const XpString text("abcdefg");
    struct Case
    {
        XpString result;
        const char* expected;
    };
    const Case cases[] = {
        {text.Left(-1), ""},     {text.Left(2), "ab"},  {text.Left(9), "abcdefg"}, {text.Right(0), ""},
        {text.Right(-3), ""},    {text.Right(2), "fg"}, {text.Mid(2, 3), "cde"},   {text.Mid(-1, 2), "ab"},
        {text.Mid(5, 10), "fg"}, {text.Mid(1, -1), ""}, {text.Mid(8, 1), ""},
    };
    for (const Case& c : cases)
        EXPECT_STREQ(c.result, c.expected);
    EXPECT_EQ(text.Find('\0'), 7);
    EXPECT_EQ(text.Find('a', 1), -1);
    EXPECT_EQ(text.Find("ef", 2), 4);
    EXPECT_EQ(text.ReverseFind('x'), -1);
    EXPECT_EQ(XpString("a/b/c").ReverseFind('/'), 3);
}

TEST(XpString, ReplacesFromTheLeft)
{
    struct Case
    {
        const char* text;
        const char* find;
        const char* replacement;
        int count;
        const char* expected;
    };
    const Case cases[] = {
        {"aXbXc", "X", "--", 2, "a--b--c"}, {"XXX", "XX", "Y", 1, "YX"}, {"aXb", "X", nullptr, 1, "ab"},
        {"X", "X", "XX", 1, "XX"},          {"abc", "", "-", 0, "abc"},
    };
    for (const Case& c : cases) {
        XpString text(c.text);
        EXPECT_EQ(text.Replace(c.find, c.replacement), c.count);
        EXPECT_STREQ(text, c.expected);
    }
}

TEST(XpString, FormatsTextsOfAnyLength)
{
    for (const int length : {0, 255, 256, 600, 5000}) {
        XpString text("old");
        text.Format("%*d", length, 7);
        EXPECT_EQ(text.GetLength(), std::max(length, 1));
        EXPECT_STREQ(text.Right(1), "7");
    }
}

TEST(XpString, ShowsNumbersAsTheUserWritesThem)
{
    const XpLocale before = XpGetLocale();
    XpLocale german = before;
    german.decimalSeparator = ",";
    XpSetLocale(german);
    XpString text;
    text.FormatLocalized("f/%.1f %+.2f EV %s %+d %5.1f%% %*d %lld v1.0", 2.8, -0.5, "img.1.kt2", 3, 99.5, 4,
                         12, 1LL << 40);
    XpSetLocale(before);
    EXPECT_STREQ(text, "f/2,8 -0,50 EV img.1.kt2 +3  99,5%   12 1099511627776 v1.0");
}

TEST(XpString, Compares)
{
    EXPECT_EQ(XpString("ABC.TIF").CompareNoCase("abc.tif"), 0);
    EXPECT_LT(XpString("ab").CompareNoCase("ABC"), 0);
    EXPECT_GT(XpString("\xc3\xa9").CompareNoCase("e"), 0);
    EXPECT_TRUE(XpString("B") < XpString("a"));
    EXPECT_TRUE("a" == XpString("a") && XpString("a") == "a" && XpString("a") != "b" && "b" != XpString("a"));
    const std::map<XpString, int> keys{{"b", 2}, {"a", 1}};
    EXPECT_EQ(keys.at("b"), 2);
}

TEST(XpString, WritesWideTextsAsUtf8)
{
    XpStringT<wchar_t> wide;
    wide.Assign(L"a\u00e9\u20ac\U0001f4f7");
    EXPECT_STREQ(wide.ToMultiByte(), "a\xc3\xa9\xe2\x82\xac\xf0\x9f\x93\xb7");
    wide[0] = wchar_t(0xd800);
    EXPECT_STREQ(wide.ToMultiByte().Left(3), "\xef\xbf\xbd");
}
