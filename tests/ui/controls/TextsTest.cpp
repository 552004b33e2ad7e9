#include "Texts.h"

#include <QUrl>
#include <gtest/gtest.h>

TEST(Texts, KeepTheNamesOfOldFiles)
{
    const struct
    {
        const char* name;
        int length; // in Qt's characters
    } cases[] = {
        {"caf\xC3\xA9.JPG", 8},
        {"caf\xE9.JPG", 8}, // as systems wrote it before UTF-8
        {"\xE3\x81\x82\x82\xA0\xF0\x9F\x93\xB7", 5},
        {"\xEF\xBF\xBD\xC3", 4},
    };
    for (const auto& [name, length] : cases) {
        const QString shown = ToQString(name);
        EXPECT_EQ(shown.size(), length) << name;
        EXPECT_EQ(ToXpString(shown), name);
        const QByteArray url = ToFileUrl(XpString("/a (b)/") + name).toEncoded();
        EXPECT_TRUE(url.startsWith("file:///a%20(b)/")) << url.data();
        EXPECT_EQ(GetPathOfFileUrl(url), "/a (b)/" + shown);
    }
}
