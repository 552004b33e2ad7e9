#include "FirstGenerationFile.h"
#include "Pictures.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "XpImageProperty.h"
#include "XpTiffTagStringsFacade.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <map>

namespace {

struct Tables
{
    XpStringsManager texts;
    XpStringsManager lenses;
    XpStringsManagerList list;

    Tables()
    {
        EXPECT_EQ(texts.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
        EXPECT_EQ(lenses.LoadFromFile(LUVARA_RESOURCES "/LensTable.xml"), XpOK);
        list.Add(&texts);
    }
};

void SetSRational(XpTiffTagIFD& ifd, uint16_t tag, int32_t numerator, int32_t denominator)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagSRational, 1);
    *reinterpret_cast<XpTiffSRational*>(data->GetRawData()) = {numerator, denominator};
    ifd.AddTag(std::move(data));
}

void SetSLongs(XpTiffTagIFD& ifd, uint16_t tag, std::initializer_list<int32_t> values)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagSLong, uint32_t(values.size()));
    std::copy(values.begin(), values.end(), reinterpret_cast<int32_t*>(data->GetRawData()));
    ifd.AddTag(std::move(data));
}

void SetRationals(XpTiffTagIFD& ifd, uint16_t tag, std::initializer_list<XpTiffRational> values)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagRational, uint32_t(values.size()));
    std::copy(values.begin(), values.end(), reinterpret_cast<XpTiffRational*>(data->GetRawData()));
    ifd.AddTag(std::move(data));
}

} // namespace

TEST(XpTiffTagTexts, SpeaksThePhotographersLanguage)
{
    struct Case
    {
        std::function<void(XpTiffTagIFD&)> set;
        uint16_t tag;
        const char* text;
    };
    static const std::string endless(100'000, 'A');
    const Case exifCases[] = {
        {[](auto& e) { e.SetRational(33434, 1, 250); }, 33434, "1/250 s"},
        {[](auto& e) { e.SetRational(33434, 10, 13); }, 37377, "1/1.3 s"},
        {[](auto& e) { e.SetRational(33434, 2, 5); }, 33434, "1/2.5 s"},
        {[](auto& e) { e.SetRational(33434, 1, 2); }, 33434, "1/2 s"},
        {[](auto& e) { e.SetRational(33434, 30, 1); }, 33434, "30.0 s"},
        {[](auto& e) { e.SetRational(33434, 0, 1); }, 33434, ""},
        {[](auto& e) { SetSRational(e, 37377, 8, 1); }, 33434, "1/250 s"},
        {[](auto& e) { SetSRational(e, 37377, 26, 10); }, 33434, "1/8 s"},
        {[](auto& e) { SetSRational(e, 37377, 13, 1); }, 33434, ""},
        {[](auto& e) { SetSRational(e, 37377, INT32_MIN, 1); }, 33434, ""},
        {[](auto& e) { e.SetRational(33437, 28, 10); }, 33437, "F2.8"},
        {[](auto& e) { e.SetRational(37378, 3, 1); }, 33437, "F2.8"},
        {[](auto& e) { e.SetRational(37381, 0, 0); }, 37381, ""},
        {[](auto& e) { e.SetRational(37381, 0xFFFFFFFF, 1); }, 37381, ""},
        {[](auto& e) { SetSRational(e, 37380, -7, 10); }, 37380, "-0.7 EV"},
        {[](auto& e) { SetSRational(e, 37380, 0, 1); }, 37380, "+0.0 EV"},
        {[](auto& e) { e.SetRational(37386, 50, 1); }, 37386, "50.0 mm"},
        {[](auto& e) { e.SetShort(41989, 0); }, 41989, ""},
        {[](auto& e) { e.SetShort(37383, 5); }, 37383, "Whole field"},
        {[](auto& e) { e.SetShort(37383, 77); }, 37383, "Unknown"},
        {[](auto& e) { e.SetUndefined(42036, endless.data(), 100'000); }, 42036, &endless[100'000 - 65535]},
    };
    const Case makerCases[] = {
        {[](auto& m) { m.SetLong(0xB021, 5500); }, 0xB021, "5500K"},
        {[](auto& m) { m.SetLong(0xB021, 0); }, 0xB021, "----"},
        {[](auto& m) { m.SetLong(0xB022, 0xFFFD); }, 0xB022, "G-M: G3"},
        {[](auto& m) {
             SetSLongs(m, 0x2014, {-2, 3});
         },
         0x2014, "A-B: B-2 G-M: M3"},
        {[](auto& m) { SetSLongs(m, 0x2014, {7}); }, 0x2014, ""},
        {[](auto& m) { SetSLongs(m, 0x2004, {2}); }, 0x2004, "+2"},
        {[](auto& m) { m.SetLong(0xB027, 40); }, 0xB027, "Unknown lens"},
        {[](auto& m) { m.SetLong(0xB027, 2550); }, 0xB027, "Unknown lens"},
        {[](auto& m) { m.SetLong(0xB027, 4); }, 0xB027, "Lumen 50mm F1.4"},
        {[](auto& m) { m.SetUndefined(0xB02A, "\0\0\x50\0\0\x14\0\0", 8); }, 0xB027, "50mm F1.4"},
        {[](auto& m) { m.SetShort(0xB027, 4); }, 0xB027, ""},
    };
    const Tables tables;
    for (const Case& c : exifCases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1);
        c.set(*tags.GetExifIFD());
        EXPECT_STREQ(XpTiffTagTexts(tags, tables.list, tables.lenses).ExifToString(c.tag), c.text) << c.tag;
    }
    for (const Case& c : makerCases) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1);
        c.set(AddDirectory(*tags.GetExifIFD(), 37500));
        EXPECT_STREQ(XpTiffTagTexts(tags, tables.list, tables.lenses).MakerNoteToString(c.tag), c.text)
            << c.tag;
    }
}

TEST(XpTiffTagStringsFacade, ListsWhatIsKnownInTheOrderOfThePanel)
{
    const Tables tables;
    auto tags = std::make_shared<XpTiffTagManager>();
    DescribePicture(*tags, 6);
    tags->GetExifIFD()->SetShort(34855, 65535);
    tags->GetExifIFD()->SetShort(34864, 2);
    tags->GetExifIFD()->SetLong(34866, 12800);
    tags->GetExifIFD()->SetShort(37385, 0x19);
    tags->GetIFD(0)->SetAscii(272, "kpc-m2");
    XpTiffTagIFD& makerNote = AddDirectory(*tags->GetExifIFD(), 37500);
    makerNote.SetLong(0x0115, 0);
    makerNote.SetLong(0x0112, 2);
    XpTiffTagIFD& gps = AddDirectory(*tags->GetIFD(0), 34853);
    gps.SetAscii(1, "N");
    SetRationals(gps, 2, {{35, 1}, {39, 1}, {2950, 100}});
    gps.SetAscii(3, "W");
    SetRationals(gps, 4, {{35, 1}, {39, 1}, {60, 1}});

    std::vector<XpTiffTagStringsFacade::TagDataPair> rows;
    XpTiffTagStringsFacade("/a/b:c.kt2", tags, tables.list, tables.lenses).GetInformationPanelRows(&rows);
    std::string shown;
    for (const auto& row : rows) {
        if (!row.value.IsEmpty())
            shown += std::string(row.label) + ": " + row.value.c_str() + "\n";
    }
    EXPECT_EQ(shown, "File name: b:c.kt2\n"
                     "File type: KT2 raw\n"
                     "Width: 3072\n"
                     "Height: 2304\n"
                     "Orientation: Turned right\n"
                     "Camera: kpc-m2\n"
                     "ISO speed: 12800\n"
                     "White balance: Automatic (+2)\n"
                     "Flash: Fired\n"
                     "Flash mode: Automatic\n"
                     "Red-eye reduction: Off\n"
                     "Colour space: sRGB\n"
                     "Picture style: Other\n"
                     "Latitude: N 35° 39′ 29.5″\n"
                     "Longitude: W 35° 40′ 0″\n");

    rows.clear();
    XpTiffTagStringsFacade("/a/b.tif", nullptr, tables.list, tables.lenses).GetInformationPanelRows(&rows);
    EXPECT_EQ(rows.size(), 33u) << "without tags the rows that always stand are there, and empty";
}

// Phones mark all their pictures with 65535, whatever their profile.
TEST(XpTiffTagStringsFacade, TakesTheColourSpaceFromTheProfile)
{
    const cmsHPROFILE unnamed = cmsCreate_sRGBProfile();
    cmsWriteTag(unnamed, cmsSigProfileDescriptionTag, nullptr);
    struct Case
    {
        uint16_t tag;
        std::string profile;
        const char* shown;
    };
    const Case cases[] = {
        {1, "", "sRGB"},
        {65535, "", "Adobe RGB"},
        {65535, ReadWholeFile(LUVARA_RESOURCES "/Quor_sRGB.icc"), "sRGB IEC61966-2.1"},
        {65535, SaveProfile(unnamed), "Unknown"},
    };
    const ScratchFolder folder;
    const Tables tables;
    for (const Case& c : cases) {
        auto tags = std::make_shared<XpTiffTagManager>();
        DescribePicture(*tags, 1, c.tag);
        std::vector<JpegSegment> segments{ExifSegment(*tags)};
        if (!c.profile.empty())
            segments.push_back({2, std::string("ICC_PROFILE\0\1\1", 14) + c.profile});
        const XpString path = folder.Write("a.jpg", EncodeQuarters({16, 16}, segments));
        std::vector<XpTiffTagStringsFacade::TagDataPair> rows;
        XpTiffTagStringsFacade(path, tags, tables.list, tables.lenses).GetInformationPanelRows(&rows);
        const auto row =
            std::ranges::find(rows, XpString("Colour space"), &XpTiffTagStringsFacade::TagDataPair::label);
        ASSERT_NE(row, rows.end());
        EXPECT_STREQ(row->value, c.shown);
    }
}

TEST(XpTiffTagStringsFacade, KnowsNothingOfAFolderNamedLikeAPicture)
{
    const ScratchFolder folder;
    folder.Write("holiday.jpg/a.txt", "");
    const Tables tables;
    std::map<XpString, XpString> properties;
    XpTiffTagStringsFacade(folder / "holiday.jpg", nullptr, tables.list, tables.lenses)
        .GetFileProperties(&properties);
    EXPECT_STREQ(properties["Image size"], " x ");
}

TEST(XpImageProperty, TellsCameraLensAndStars)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    tags.GetIFD(0)->SetAscii(272, "KPC-M2");
    XpTiffTagIFD& makerNote = AddDirectory(*tags.GetExifIFD(), 37500);
    makerNote.isMakerNote = true;
    makerNote.SetLong(0x2002, 4);
    makerNote.SetLong(0xB027, 12);
    makerNote.SetUndefined(0xB02A, "\0\0\x50\0\0\x14\0\0", 8);
    const XpString path = folder.Write("a.jpg", EncodeQuarters({400, 300}, {ExifSegment(tags)}));
    XpImageProperty property;
    ASSERT_TRUE(property.Open(path));
    EXPECT_STREQ(property.GetModel(), "KPC-M2");
    EXPECT_EQ(property.GetRating(), 4);
    EXPECT_EQ(property.GetLensID(), 12);
    EXPECT_STREQ(property.GetLensName(), "50mm F1.4");
    ASSERT_TRUE(property.LoadThumbnails(path));
    EXPECT_EQ(LookAt(*property.GetThumbnails()[0]), "RGBW");
    EXPECT_FALSE(XpImageProperty().LoadThumbnails(folder / "missing.jpg"));
}

// The notes of other makers begin otherwise than our directories, and are not read as such.
TEST(XpImageProperty, TakesNothingFromTheNotesOfOtherMakers)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.pnx";
    ASSERT_TRUE(FirstGenerationFile::Small().Save(path.c_str()));
    XpImageProperty property;
    ASSERT_TRUE(property.Open(path));
    EXPECT_EQ(property.GetRating(), XpImageProperty().GetRating());
    EXPECT_EQ(property.GetLensID(), XpImageProperty().GetLensID());
}

TEST(XpImageProperty, TellsOrientationSizeAndDates)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 6);
    tags.GetIFD(0)->SetAscii(306, "2009:03:07 08:05:10");
    tags.GetExifIFD()->SetAscii(36867, "2009:03:07 08:05:09");
    const std::string jpeg = EncodeQuarters({400, 300}, {ExifSegment(tags)});
    folder.Write("a.jpg", jpeg);
    folder.Write("plain.jpg", EncodeQuarters({400, 300}));
    // Some phones write one entry of a type that doesn't exist.
    tags.GetExifIFD()->SetShort(34850, 2);
    std::string phone = EncodeQuarters({400, 300}, {ExifSegment(tags)});
    phone.at(phone.find("\x22\x88\3") + 2) = 99;
    folder.Write("phone.jpg", phone);
    const std::string progressive = std::string("jpegtran -copy all -progressive -outfile ") +
                                    (folder / "progressive.jpg").c_str() + " " + (folder / "a.jpg").c_str();
    ASSERT_EQ(std::system(progressive.c_str()), 0);
    struct Case
    {
        const char* name;
        XpSize size;
        XpSize turned;
        const char* taken;
    };
    const Case cases[] = {
        {"a.jpg", {400, 300}, {300, 400}, "2009:03:07 08:05:09"},
        {"progressive.jpg", {400, 300}, {300, 400}, "2009:03:07 08:05:09"},
        {"phone.jpg", {400, 300}, {300, 400}, "2009:03:07 08:05:09"},
        {"plain.jpg", {400, 300}, {400, 300}, " "},
    };
    for (const Case& c : cases) {
        XpImageProperty property;
        ASSERT_TRUE(property.Open(folder / c.name)) << c.name;
        EXPECT_EQ(property.GetImageSize(false), c.size) << c.name;
        EXPECT_EQ(property.GetImageSize(true), c.turned) << c.name;
        EXPECT_STREQ(property.GetDateTimeOriginal().Format(), c.taken) << c.name;
    }
    XpImageProperty property;
    EXPECT_FALSE(property.Open(folder.Write("a.txt", jpeg)));
    EXPECT_FALSE(property.Open(folder.Write("b.jpg", "no picture")));
    EXPECT_FALSE(property.Open(folder / "missing.jpg"));
    for (size_t length = 0; length < jpeg.size(); length += 97) {
        // No damaged file may end the program or take long.
        static_cast<void>(property.Open(folder.Write("cut.jpg", jpeg.substr(0, length))));
        static_cast<void>(property.Open(folder.Write("cut.tif", jpeg.substr(12, length))));
    }
}
