#include "XpPathText.h"

#include "XpFileType.h"
#include "XpProfileText.h"

#include <gtest/gtest.h>

TEST(XpPathText, TakesPathsApart)
{
    const struct
    {
        const char* path;
        const char* directory;
        const char* title;
        const char* extension;
        const char* name;
    } cases[] = {
        {"/a/b.c.jpg", "/a/", "b.c", ".jpg", "b.c.jpg"},
        {"/a.d/file", "/a.d/", "file", "", "file"},
        {".hidden", "", "", ".hidden", ".hidden"},
        {"/a/b/", "/a/", "b", "", "b"},
        {"/a/b.x/", "/a/", "b", ".x", "b.x"},
        {"/a/b//", "/a/b/", "", "", "b"},
        {"/", "/", "", "", ""},
        {"x.JPG", "", "x", ".JPG", "x.JPG"},
        {"", "", "", "", ""},
    };
    for (const auto& row : cases) {
        XpString directory;
        XpString title;
        XpString extension;
        XpSplitPath(row.path, &directory, &title, &extension);
        EXPECT_STREQ(directory, row.directory) << row.path;
        EXPECT_STREQ(title, row.title) << row.path;
        EXPECT_STREQ(extension, row.extension) << row.path;
        EXPECT_STREQ(XpGetFileName(row.path), row.name) << row.path;
    }
    EXPECT_STREQ(XpGetExtension("/a/b.x/"), ""); // this one does not skip the last "/"
}

TEST(XpPathText, PutsPathsTogether)
{
    const char* const cases[][3] = {
        {"", "x", "x"}, {"/a", "b", "/a/b"}, {"/a/", "/b", "/a/b"}, {"/", "b", "/b"}, {"/a", "", "/a/"},
    };
    for (const auto& [directory, name, expected] : cases)
        EXPECT_STREQ(XpJoinPath(directory, name), expected);
    XpString path = "/a//";
    XpRemoveTrailingSlash(path);
    EXPECT_STREQ(path, "/a/");
    EXPECT_STREQ(XpSwapPathSeparators("a/b:c"), "a:b/c");
    EXPECT_TRUE(XpIsValidFileName("a:b"));
    EXPECT_FALSE(XpIsValidFileName("a/b"));
}

TEST(XpFileType, GoesByTheExtensionInAnyCase)
{
    const struct
    {
        const char* path;
        XpFileType type;
        bool isJpeg;
        bool isTiff;
    } cases[] = {
        {"/a/IMG.JPG", XpFileTypeJpeg, true, false},   {"/a/img.Jpeg", XpFileTypeJpeg, true, false},
        {"/a/x.jfif", XpFileTypeJpeg, true, false},    {"/a/x.THM", XpFileTypeThm, true, false},
        {"/a/x.tif", XpFileTypeTiff, false, true},     {"/a/x.KT2", XpFileTypeKT2, false, false},
        {"/a/x.m2ts", XpFileTypeMpegTS, false, false}, {"/a/x.txt", XpFileTypeOther, false, false},
        {"/a/jpg", XpFileTypeOther, false, false},     {"/a.jpg/b", XpFileTypeOther, false, false},
        {"/a/x.jpg/", XpFileTypeOther, false, false},  {"/", XpFileTypeOther, false, false},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(XpGetFileTypeCode(row.path), row.type) << row.path;
        EXPECT_EQ(XpIsJpegPath(row.path), row.isJpeg) << row.path;
        EXPECT_EQ(XpIsTiffPath(row.path), row.isTiff) << row.path;
    }
}

TEST(XpProfileText, ReadsUtf16)
{
    const char text[] = "A\0\xE4\0\x3D\xD8\x00\xDE\0\0X"; // A, a with two dots, a face
    EXPECT_STREQ(XpUTF16LEToUTF8(text, sizeof text), "A\u00e4\U0001F600");
    EXPECT_STREQ(XpUTF16LEToUTF8(text, 6), ""); // half a face
    EXPECT_STREQ(XpUTF16LEToUTF8(text, 3), "A");
    EXPECT_STREQ(XpUTF16LEToUTF8(nullptr, 0), "");
}
