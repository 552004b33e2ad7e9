#include "XpJpegTrailer.h"

#include "Pictures.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(XpJpegTrailer, IsWhatFollowsThePictures)
{
    const std::string picture = EncodeQuarters({60, 40}, {{1, "Exif\0\0with \xFF\xD9 in it"s}});
    const std::string film = "\0\0\0\x18"s + "ftypmp42" + picture + std::string(3 << 20, 'f');
    struct Case
    {
        const char* name;
        std::string after;
        std::string trailer;
    };
    const Case cases[] = {
        {"nothing", "", ""},
        {"a film", film, film},
        {"a second picture", "\xFF" + picture, ""},
        {"a film behind two", "\0\0\0"s + picture + "\xFF\xFF" + picture + film, film},
        {"filling", std::string(70000, '\0'), ""},
        {"captions", "AXS!captions", "AXS!captions"},
        {"half a picture", picture.substr(0, picture.size() / 2), ""},
    };
    for (const Case& c : cases) {
        FileOf source(picture + c.after);
        XpMemoryFile target;
        ASSERT_EQ(target.Write("new", 3), XpOK);
        ASSERT_EQ(target.Seek(1), XpOK);
        EXPECT_EQ(AppendJpegTrailer(&source, &target, nullptr), XpOK) << c.name;
        EXPECT_TRUE(std::string(target.GetBuffer(), size_t(target.GetSize())) == "new" + c.trailer) << c.name;
    }
}
