#include "BfPictureFile.h"

#include "BfStringsManager.h"
#include "PictureFile.h"
#include "ScratchFolder.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(BfPictureFile, TakesQualitiesFromTheTable)
{
    const ScratchFolder folder;
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(folder.Write("Strings.xml", R"(<plist><dict><key>Strings</key><dict>
        <key>Quality</key><dict><key>LowValue</key><string> 35 %</string>
        <key>MiddleValue</key><string>none</string>
        <key>HighValue</key><string>85</string>
        <key>MaxValue</key><string>150</string></dict></dict></dict></plist>)")),
              XpOK);
    const std::pair<int, int> cases[] = {{0, 35}, {1, 70}, {2, 85}, {3, 100}, {7, 85}, {-1, 85}};
    for (const auto& [index, quality] : cases)
        EXPECT_EQ(BfGetJpegQuality(index), quality) << index;
}

TEST(BfPictureFile, ReplacesNoPictureOfAnotherKindThroughALink)
{
    const ScratchFolder folder;
    for (const char* name : {"a.KT2", "b.jpeg", ".bashrc"})
        (void)folder.Write(name, "picture");
    const std::vector<uint8_t> jpeg = EncodeJpeg({1, 2, 3}, 1, 1, 90);
    (void)folder.Write("0001", std::string(jpeg.begin(), jpeg.end()));
    ASSERT_EQ(mkfifo(folder / "pipe.JPG", 0600), 0); // nobody ever reads from it
    const struct
    {
        const char* link;
        const char* file;
        XpResult expected;
    } cases[] = {
        {"a.JPG", "a.KT2", XpErrFileExists},
        {"b.TIF", "b.jpeg", XpErrFileExists},
        {"b.JPG", "b.jpeg", XpOK},
        {"c.JPG", "gone.KT2", XpOK}, // the link itself is replaced
        {"d.JPG", ".bashrc", XpErrFileExists},
        {"e.JPG", "0001", XpOK},
        {"f.JPG", "pipe.JPG", XpOK},
    };
    for (const auto& [link, file, expected] : cases) {
        std::filesystem::create_symlink(file, (folder / link).c_str());
        EXPECT_EQ(BfCheckTarget(folder / link), expected) << link;
    }
}
