#include "XpImageIoJpeg.h"

#include "Pictures.h"
#include "ScratchFolder.h"
#include "XpImageProperty.h"
#include "XpSrgbConversion.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

std::string Resource(const char* name)
{
    return ReadWholeFile((std::string(LUVARA_RESOURCES "/") + name).c_str());
}

JpegSegment ProfileSegment(const std::string& part, char number = 1)
{
    return {2, std::string("ICC_PROFILE\0", 12) + number + '\3' + part};
}

std::string WithThumbnail(XpSize size, XpTiffTagManager& tags, XpSize thumbnailSize = {160, 120})
{
    const std::string thumbnail = EncodeQuarters(thumbnailSize);
    XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd.SetLong(513, 0);
    ifd.SetLong(513, uint32_t(WriteTags(tags).size()));
    return EncodeQuarters(size, {ExifSegment(tags, thumbnail)});
}

class Progress : public XpImageIoProgressCallback
{
public:
    int OnProgress(int percent) override
    {
        m_reports.push_back(percent);
        return 1;
    }
    std::vector<int> m_reports;
};

} // namespace

TEST(XpImageIoJpeg, ShowsPicturesUpright)
{
    struct Case
    {
        uint16_t orientation;
        const char* corners;
        XpSize size;
    };
    const Case cases[] = {
        {1, "RGBW", {60, 40}}, {2, "GRWB", {60, 40}}, {3, "WBGR", {60, 40}}, {4, "BWRG", {60, 40}},
        {5, "RBGW", {40, 60}}, {6, "BRWG", {40, 60}}, {7, "WGBR", {40, 60}}, {8, "GWRB", {40, 60}},
    };
    for (const Case& c : cases) {
        XpTiffTagManager tags;
        DescribePicture(tags, c.orientation);
        FileOf file("in front" + WithThumbnail({60, 40}, tags));
        XpImageIoJpeg codec;
        Progress progress;
        const auto picture = codec.Load(&file, 8, 1, &progress, false, false);
        ASSERT_TRUE(picture) << c.orientation;
        EXPECT_EQ(LookAt(*picture), c.corners);
        EXPECT_EQ(picture->buffer[3], 255);
        EXPECT_EQ(SizeOf(*picture), c.size);
        XpSize size;
        ASSERT_EQ(codec.GetAvailableDimension(&file, 8, &size), XpOK);
        EXPECT_EQ(size, c.size);
        EXPECT_EQ(progress.m_reports.size(), 19u) << "readers don't stop";

        const auto thumbnail = codec.LoadThumbnail(&file, 8);
        ASSERT_TRUE(thumbnail);
        EXPECT_EQ(LookAt(*thumbnail), c.corners);
        EXPECT_EQ(std::minmax(thumbnail->width, thumbnail->height), std::minmax(160, 106)) << "no bars";
    }
}

TEST(XpImageIoJpeg, GivesThumbnailsTheProportionsOfTheirPictures)
{
    constexpr std::pair<XpSize, XpSize> cases[] = {
        {{160, 120}, {160, 106}}, {{320, 240}, {320, 213}}, {{150, 150}, {150, 100}}, {{120, 40}, {60, 40}}};
    for (const auto& [stored, shown] : cases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1);
        FileOf file(WithThumbnail({60, 40}, tags, stored));
        const auto thumbnail = XpImageIoJpeg().LoadThumbnail(&file, 0);
        ASSERT_TRUE(thumbnail);
        EXPECT_EQ(SizeOf(*thumbnail), shown);
    }

    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    std::string endless = WithThumbnail({60, 40}, tags, {160, 120});
    endless.replace(endless.find("\xFF\xC0") + 5, 4, "\x20\1\x20\1"); // the thumbnail's size
    FileOf file(endless);
    EXPECT_FALSE(XpImageIoJpeg().LoadThumbnail(&file, 0)) << "it would fill the memory";
}

TEST(XpImageIoJpeg, DecodesSmallerPictures)
{
    FileOf file(EncodeQuarters({401, 301}));
    XpImageIoJpeg codec;
    for (const int divisor : {1, 2, 4, 8}) {
        const auto picture = codec.Load(&file, 0, divisor, nullptr, true, true);
        ASSERT_TRUE(picture);
        EXPECT_EQ(SizeOf(*picture), (XpSize{(401 + divisor - 1) / divisor, (301 + divisor - 1) / divisor}));
        EXPECT_EQ(LookAt(*picture), "RGBW");
    }
    EXPECT_FALSE(codec.Load(&file, 0, 3, nullptr, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrImageBadParameter);
}

TEST(XpImageIoJpeg, PlacesPicturesInAFrame)
{
    XpImageIoJpeg codec;
    codec.SetFrame({200, 100});
    FileOf file(EncodeQuarters({40, 40}));
    const auto picture = codec.Load(&file, 0, 1, nullptr, true, true);
    ASSERT_TRUE(picture);
    EXPECT_EQ(SizeOf(*picture), (XpSize{80, 40}));
    EXPECT_EQ(std::vector<int>(picture->Row(39) + 76, picture->Row(39) + 80), std::vector({32, 32, 32, 255}));
    EXPECT_GT(picture->Row(0)[20 * 4], 200);

    // 640 x 480 with bars above and below.
    codec.SetFrame({3872, 2592});
    FileOf old(EncodeQuarters({640, 480}));
    const auto band = codec.Load(&old, 0, 1, nullptr, true, true);
    ASSERT_TRUE(band);
    EXPECT_EQ(SizeOf(*band), (XpSize{640, 426}));
    EXPECT_NEAR(band->Row(400)[639 * 4], 255, 3) << "no grey column at the right";
}

TEST(XpImageIoJpeg, ConvertsToSrgbByTheProfile)
{
    struct Case
    {
        uint16_t colourSpace;
        const char* profile;
        void (*convert)(XpPixmapNSImageRGBA8*);
    };
    const auto keep = [](XpPixmapNSImageRGBA8*) {};
    const Case cases[] = {
        {1, "WideGamutRGB.icc", &ConvertWideGamutToSrgb},
        {65535, nullptr, &ConvertAdobeRGBToSrgb},
        {65535, "Quor_AdobeRGB_1998.icc", &ConvertAdobeRGBToSrgb},
        {65535, "WideGamutRGB.icc", &ConvertWideGamutToSrgb},
        {65535, "Quor_sRGB.icc", keep},
    };
    XpImageIoJpeg codec; // one for all: an Adobe RGB file must not colour the next one
    // The edges between the quarters hold colours that differ from space to space.
    FileOf plain(EncodeQuarters({24, 24}));
    for (const Case& c : cases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1, c.colourSpace);
        std::vector<JpegSegment> segments{ExifSegment(tags)};
        if (c.profile)
            segments.push_back(ProfileSegment(Resource(c.profile)));
        FileOf file(EncodeQuarters({24, 24}, segments));
        const auto picture = codec.Load(&file, 0, 2, nullptr, true, true);
        ASSERT_TRUE(picture);
        EXPECT_EQ(codec.GetLastError(), XpOK);
        const auto expected = codec.Load(&plain, 0, 2, nullptr, true, true);
        c.convert(expected.get());
        int largest = 0;
        for (int i = 0; i < picture->bytes; ++i)
            largest = std::max(largest, std::abs(picture->buffer[i] - expected->buffer[i]));
        EXPECT_LE(largest, 2) << c.colourSpace << ' ' << (c.profile ? c.profile : "");
    }
}

TEST(XpImageIoJpeg, JoinsTheNumberedPartsOfAProfile)
{
    FileOf file(EncodeQuarters(
        {8, 8},
        {ProfileSegment("third", '\xC8'), ProfileSegment("second", 2), {2, "MPF"}, ProfileSegment("first")}));
    XpImageIoJpeg codec;
    const auto profile = codec.GetICCProfileAsBytes(&file, 0);
    ASSERT_TRUE(profile);
    EXPECT_EQ(std::string(profile->GetBuffer(), size_t(profile->GetSize())), "firstsecondthird");

    FileOf without(EncodeQuarters({8, 8}));
    EXPECT_FALSE(codec.GetICCProfileAsBytes(&without, 0));
    EXPECT_EQ(codec.GetLastError(), XpErrImageTagMissing);
}

TEST(XpImageIoJpeg, ReadsFilesOfOtherPrograms)
{
    const ScratchFolder folder;
    const XpString source = folder.Write("a.ppm", "P6 150 100 255\n" + MakeQuarters({150, 100}));
    const std::string profile = "-icc \"" LUVARA_RESOURCES "/Quor_sRGB.icc\"";
    for (const std::string& options :
         {std::string("-progressive"), std::string("-restart 1 -sample 2x2"), std::string("-arithmetic"),
          std::string("-rgb"), std::string("-optimize -progressive ") + profile}) {
        const XpString path = folder / "a.jpg";
        const std::string command = "cjpeg " + options + " -outfile " + path.c_str() + " " + source.c_str();
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        XpImageIoJpeg codec;
        const auto picture = codec.Load(path, 1, nullptr, true, true);
        ASSERT_TRUE(picture) << options;
        EXPECT_EQ(LookAt(*picture), "RGBW") << options;
        EXPECT_EQ(codec.GetICCProfile(path) != nullptr, options.find("-icc") != std::string::npos);
    }
}

TEST(XpImageIoJpeg, ShowsGreyAsLightAsItsProfileSays)
{
    const ScratchFolder folder;
    const XpString source = folder.Write("a.pgm", "P5 160 120 255\n" + std::string(160 * 120, '\x80'));
    const XpString path = folder / "a.jpg";
    const XpString profile = folder.Write("a.icc", MakeGreyProfile(1.8));
    const auto encode = [&](const std::string& options) {
        const std::string command = "cjpeg " + options + " -outfile " + path.c_str() + " " + source.c_str();
        EXPECT_EQ(std::system(command.c_str()), 0) << command;
        return ReadWholeFile(path);
    };
    const std::string plain = encode("");
    std::string bytes = encode(std::string("-icc ") + profile.c_str());
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd.SetLong(513, 0);
    ifd.SetLong(513, uint32_t(WriteTags(tags).size()));
    const std::string exif = ExifSegment(tags, plain).bytes; // whose thumbnail has no profile of its own
    const size_t length = exif.size() + 2;
    bytes.insert(2, std::string("\xFF\xE1") + char(length >> 8) + char(length) + exif);

    XpImageIoJpeg codec;
    FileOf file(bytes), without(plain);
    EXPECT_EQ(codec.Load(&file, 0, 1, nullptr, true, true)->Row(60)[160], 146);
    EXPECT_EQ(codec.LoadThumbnail(&file, 0)->Row(60)[160], 146);
    EXPECT_EQ(codec.Load(&without, 0, 1, nullptr, true, true)->Row(60)[160], 128);
}

// Programs write their own segments before those of the camera.
TEST(XpImageIoJpeg, FindsTheTagsWhereverTheyStand)
{
    constexpr int comment = 0xFE - 0xE0;
    struct Case
    {
        const char* name;
        std::vector<JpegSegment> before;
        const char* filling;
    };
    const Case cases[] = {
        {"comment", {{comment, "Exif"}}, ""},
        {"JFIF and XMP", {{0, "JFIF"}, {1, std::string("http://ns.adobe.com/xap/1.0/\0<x/>", 33)}}, ""},
        {"profile", {ProfileSegment("a"), {1, "Exif"}}, ""},
        {"filled up", {{13, "Photoshop 3.0"}}, "\xFF\xFF\xFF"},
    };
    const ScratchFolder folder;
    for (const Case& c : cases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 6);
        tags.GetIFD(0)->SetAscii(306, "2009:03:07 08:05:10");
        std::vector<JpegSegment> segments = c.before;
        segments.push_back(ExifSegment(tags));
        std::string bytes = EncodeQuarters({60, 40}, segments);
        bytes.insert(2, c.filling);
        const XpString path = folder.Write("a.jpg", bytes);

        XpImageProperty property;
        ASSERT_TRUE(property.Open(path)) << c.name;
        EXPECT_EQ(property.GetOrientation(), 6) << c.name;
        EXPECT_EQ(property.GetImageSize(true), (XpSize{40, 60})) << c.name;
        XpImageIoJpeg codec;
        ASSERT_EQ(codec.SetOrientation(path, 1), XpOK) << c.name;
        const auto changed = codec.GetTiffTagManager(path);
        ASSERT_TRUE(changed) << c.name;
        EXPECT_EQ(changed->GetIFD(0)->GetShort(274), 1) << c.name;
        EXPECT_EQ(LookAt(*codec.Load(path, 1, nullptr, true, true)), "RGBW") << c.name;
    }
}

TEST(XpImageIoJpeg, TellsWhatIsWrongWithAFile)
{
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    const std::string whole = EncodeQuarters({200, 200}, {ExifSegment(tags)});
    XpImageIoJpeg codec;

    FileOf cut(whole.substr(0, whole.size() * 2 / 3));
    EXPECT_TRUE(codec.Load(&cut, 0, 1, nullptr, true, true)) << "what is left is shown";

    std::string frameless = whole;
    frameless[frameless.find("\xFF\xC0") + 1] = '\xC9' - 1; // a frame type that nobody uses
    for (const std::string& damaged :
         {std::string(), std::string("II*"), whole.substr(0, 100), "\xFF\xD8\xFF\xE1" + whole, frameless}) {
        FileOf file(damaged);
        XpSize size;
        EXPECT_FALSE(codec.Load(&file, 0, 1, nullptr, true, true));
        EXPECT_NE(codec.GetLastError(), XpOK) << damaged.size();
        EXPECT_NE(codec.GetDimension(&file, 0, &size), XpOK);
    }

    FileOf file(whole);
    EXPECT_FALSE(codec.LoadThumbnail(&file, 0));
    EXPECT_EQ(codec.GetLastError(), XpOK) << "it has none";
    tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>())->SetLong(513, 100000);
    FileOf outside(EncodeQuarters({9, 9}, {ExifSegment(tags)}));
    EXPECT_FALSE(codec.LoadThumbnail(&outside, 0));
    EXPECT_EQ(codec.GetLastError(), XpErrImageUnsupported);

    FileOf tagless(EncodeQuarters({9, 9}, {{0, "JFIF"}}));
    EXPECT_EQ(codec.CheckFormat(&tagless, 0), XpErrImageTagMissing);
    EXPECT_FALSE(codec.GetTiffTagManager(&tagless, 0));
}
