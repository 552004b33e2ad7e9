#include "Pictures.h"
#include "ScratchFolder.h"
#include "XpFile.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageIoTiff.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>

using testing::HasSubstr;

namespace {

constexpr const char* software = "Luvara 1.0";
const XpString srgbProfile = LUVARA_RESOURCES "/Quor_sRGB.icc";
const XpString adobeProfile = LUVARA_RESOURCES "/Quor_AdobeRGB_1998.icc";

std::string Output(const std::string& command)
{
    std::string text;
    FILE* pipe = popen((command + " 2>&1").c_str(), "r");
    for (int c = std::getc(pipe); c != EOF; c = std::getc(pipe))
        text += char(c);
    return pclose(pipe) == 0 ? text : "failed: " + text;
}

template <class Pixmap>
void FillQuarters(Pixmap& picture, XpSize size)
{
    ASSERT_EQ(picture.Create(size.w, size.h), XpOK);
    const std::string rgb = MakeQuarters(size);
    for (size_t i = 0; i < rgb.size(); ++i)
        picture.Row(0)[i] = typename Pixmap::Component(static_cast<unsigned char>(rgb[i]) *
                                                       (sizeof(picture.Row(0)[0]) == 1 ? 1 : 257));
}

void FillQuarters(XpPixmapYCbCr8& picture, XpSize size)
{
    ASSERT_EQ(picture.Create(size.w, size.h), XpOK);
    const std::string rgb = MakeQuarters(size);
    for (size_t i = 0; i < rgb.size(); i += 3) {
        const auto at = [&](size_t c) { return double(static_cast<unsigned char>(rgb[i + c])); };
        const double luma = 0.299 * at(0) + 0.587 * at(1) + 0.114 * at(2);
        const auto limited = [](double value) {
            return static_cast<unsigned char>(std::clamp(value, 0.0, 255.0));
        };
        picture.Row(0)[i] = limited(luma + 0.5);
        picture.Row(0)[i + 1] = limited((at(2) - luma) / 1.772 + 128.5);
        picture.Row(0)[i + 2] = limited((at(0) - luma) / 1.402 + 128.5);
    }
}

// A camera's file in Adobe RGB, with a profile, private data, a maker note and a record of its size.
XpSharedPtr<XpTiffTagManager> MakeSourceTags(XpSize size)
{
    auto tags = std::make_shared<XpTiffTagManager>();
    DescribePicture(*tags, 6, 65535);
    XpTiffTagIFD& ifd0 = *tags->GetIFD(0);
    ifd0.SetAscii(271, "TRAVEN");
    ifd0.SetAscii(315, "The artist");
    ifd0.SetLong(513, 4711);
    ifd0.SetUndefined(34675, "not the profile of the new file", 32);
    ifd0.SetRational(318, 1, 3);
    ifd0.SetShort(338, 2); // a sample for transparency
    XpTiffTagIFD& exif = *tags->GetExifIFD();
    exif.SetRational(33434, 1, 250);
    exif.SetRational(42240, 22, 10);
    XpTiffTagIFD& makerNote = AddDirectory(exif, 37500);
    makerNote.isMakerNote = true;
    makerNote.SetLong(0xB000, 7);
    makerNote.SetLong(0xB02C, 7);
    makerNote.SetLong(0xB028, 7);
    std::string record(80, '\0');
    record[26] = char(size.w);
    record[27] = char(size.w >> 8);
    record[28] = char(size.h);
    record[29] = char(size.h >> 8);
    makerNote.SetUndefined(0x3000, record.data(), int32_t(record.size()));
    return tags;
}

struct StopAt : XpImageIoProgressCallback
{
    int percent = -1;
    int OnProgress(int now) override
    {
        percent = now;
        return 1;
    }
};

std::unique_ptr<XpFile> OpenFor(const XpString& path, int32_t flags)
{
    auto file = std::make_unique<XpFile>(path);
    EXPECT_EQ(file->Open(flags), XpOK) << path;
    return file;
}

} // namespace

TEST(XpImageIoTiff, WritesWhatItAndOthersRead)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.tif";
    const XpSize size{3000, 200};
    struct Case
    {
        int bits;
        bool adobeRgb;
        const XpString* profile;
        const char* told;
    };
    const Case cases[] = {
        {8, false, nullptr, "Rows/Strip: 7"},
        {16, false, nullptr, "Rows/Strip: 3"},
        {8, true, &adobeProfile, "ICC Profile: <present>, 500 bytes"},
    };
    for (const Case& c : cases) {
        XpPixmapRGB8 narrow;
        XpPixmapRGB16 wide;
        FillQuarters(narrow, size);
        FillQuarters(wide, size);
        XpImageIoTiff writer(c.adobeRgb, c.bits, software);
        const auto output = OpenFor(path, XpOpenWrite);
        const auto profile = c.profile ? OpenFor(*c.profile, XpOpenRead) : nullptr;
        XpRect crop;
        const XpPixmapBase* picture = c.bits == 8 ? static_cast<XpPixmapBase*>(&narrow) : &wide;
        ASSERT_EQ(writer.Save(picture, MakeSourceTags(size), output.get(), nullptr, &crop, 0, profile.get(),
                              nullptr),
                  XpOK);
        ASSERT_EQ(output->Close(), XpOK);
        EXPECT_EQ(crop, XpRect(0, 0, size.w, size.h));

        const std::string info = Output(std::string("tiffinfo -s ") + path.c_str());
        EXPECT_THAT(info, HasSubstr("Image Width: 3000 Image Length: 200"));
        EXPECT_THAT(info, HasSubstr(c.told));
        EXPECT_THAT(info, Not(HasSubstr("Error")));
        EXPECT_THAT(info, HasSubstr("Artist: The artist"));

        XpImageIoTiff reader;
        const auto read = reader.LoadRGB16(OpenFor(path, XpOpenRead).get(), 0, nullptr, nullptr, nullptr);
        ASSERT_TRUE(read);
        EXPECT_EQ(LookAt(*read), "RGBW");
        const auto tags = reader.GetTiffTagManager(path);
        EXPECT_EQ(tags->IsColorSpaceUncalibrated(), c.adobeRgb);
        EXPECT_EQ(tags->GetIFD(0)->HasTag(318), c.adobeRgb) << "only for colours that are not standard";
        EXPECT_EQ(tags->GetIFD(0)->HasTag(34675), c.profile != nullptr) << "never the source's profile";
        EXPECT_EQ(tags->GetExifIFD()->HasTag(42240), c.adobeRgb);
        EXPECT_EQ(tags->GetMakerNoteIFD()->GetLong(0xB000), 7u);
        EXPECT_TRUE(tags->GetMakerNoteIFD()->HasTag(0x3000));
        EXPECT_FALSE(tags->GetMakerNoteIFD()->HasTag(0xB028));
    }
}

// A maker note that could not be read would leave an empty tag. Many programs share a reader that refuses
// such files.
TEST(XpImageIoTiff, WritesNoEmptyTags)
{
    const auto tags = MakeSourceTags({60, 40});
    tags->GetExifIFD()->AddTag(std::make_unique<XpTiffTagDataIFD>(uint16_t{37500}, 1));
    tags->GetExifIFD()->SetUndefined(37510, nullptr, 0);
    const std::string thumbnail("8BIM\4\x0C\0\0\0\0\0\5small\0", 18);
    tags->GetIFD(0)->SetUndefined(34377, thumbnail.data(), int32_t(thumbnail.size()));
    XpPixmapRGB8 picture;
    FillQuarters(picture, {60, 40});
    const ScratchFolder folder;
    const XpString path = folder / "a.tif";
    const auto output = OpenFor(path, XpOpenWrite);
    XpRect crop;
    ASSERT_EQ(XpImageIoTiff(false, 8, software)
                  .Save(&picture, tags, output.get(), nullptr, &crop, 0, nullptr, nullptr),
              XpOK);
    ASSERT_EQ(output->Close(), XpOK);
    const std::string info = Output(std::string("tiffinfo ") + path.c_str());
    EXPECT_THAT(info, HasSubstr("ExposureTime"));
    EXPECT_THAT(info, Not(HasSubstr("Null count")));
}

TEST(XpImageIoTiff, WritesThePartThatIsAskedFor)
{
    XpPixmapRGB8 picture;
    FillQuarters(picture, {400, 200});
    struct Case
    {
        const char* name;
        XpRect crop;
        XpRect resizeTo;
        XpResult result;
        const char* look;
        XpSize size;
    };
    const Case cases[] = {
        {"part", {0, 0, 400, 90}, {}, XpOK, "RGRG", {400, 90}},
        {"part, resized", {0, 100, 400, 200}, {0, 0, 50, 30}, XpOK, "BWBW", {50, 30}},
        {"wider than a strip", {}, {0, 0, 30000, 9}, XpOK, "RGBW", {30000, 9}},
        {"outside", {-1, 0, 10, 10}, {}, XpErrImageBadParameter, "", {}},
        {"too wide", {0, 0, 401, 10}, {}, XpErrImageBadParameter, "", {}},
        {"empty", {10, 10, 10, 20}, {}, XpErrImageBadParameter, "", {}},
    };
    for (const Case& c : cases) {
        XpMemoryFile file;
        XpRect crop = c.crop;
        const XpRect* resizeTo = c.resizeTo.IsRectEmpty() ? nullptr : &c.resizeTo;
        XpImageIoTiff codec(false, 8, software);
        ASSERT_EQ(codec.Save(&picture, {}, &file, nullptr, &crop, 4, nullptr, resizeTo), c.result) << c.name;
        if (c.result != XpOK)
            continue;
        const auto read = codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
        ASSERT_TRUE(read) << c.name;
        EXPECT_EQ(LookAt(*read), c.look) << c.name;
        EXPECT_EQ((XpSize{read->width, read->height}), c.size) << c.name;
    }
    XpMemoryFile file;
    XpRect crop;
    StopAt stop;
    EXPECT_EQ(XpImageIoTiff(false, 8, software).Save(&picture, {}, &file, &stop, &crop, 4, nullptr, nullptr),
              XpErrCancelled);
    EXPECT_EQ(stop.percent, 5);
    EXPECT_EQ(XpImageIoTiff().Save(&picture, {}, &file, nullptr, &crop, 4, nullptr, nullptr),
              XpErrImageNoSoftwareName);
}

TEST(XpImageIoJpegYCbCr, WritesWhatItAndOthersRead)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.jpg";
    const XpSize size{1501, 1001};
    XpPixmapYCbCr8 picture;
    FillQuarters(picture, size);
    for (const XpString* profilePath : {static_cast<const XpString*>(nullptr), &adobeProfile}) {
        const bool isSrgb = !profilePath;
        const auto output = OpenFor(path, XpOpenUpdate);
        ASSERT_EQ(output->SetLength(0), XpOK);
        const auto profile = profilePath ? OpenFor(*profilePath, XpOpenRead) : nullptr;
        XpRect crop;
        XpImageIoJpegYCbCr writer(!isSrgb, 90, software);
        ASSERT_EQ(writer.Save(&picture, MakeSourceTags(size), output.get(), nullptr, &crop, 3, profile.get(),
                              false, nullptr),
                  XpOK);
        ASSERT_EQ(output->Close(), XpOK);

        const std::string command = std::string("djpeg -pnm ") + path.c_str() + " | head -c 15";
        EXPECT_EQ(Output(command), "P6\n1501 1001\n25");
        const std::string info = Output(std::string("exif -m ") + path.c_str());
        EXPECT_THAT(info, HasSubstr("Exposure Time\t1/250 sec."));
        EXPECT_THAT(info, HasSubstr("Manufacturer\tTRAVEN"));
        EXPECT_THAT(info, HasSubstr("Orientation\tRight-top"));
        EXPECT_THAT(info, HasSubstr(isSrgb ? "Color Space\tsRGB" : "Color Space\tUncalibrated"));
        EXPECT_THAT(info, HasSubstr("ThumbnailSize"));

        XpImageIoJpeg reader;
        EXPECT_EQ(LookAt(*reader.Load(path, 1, nullptr, false, false)), "BRWG") << "turned to the right";
        EXPECT_EQ(LookAt(*reader.LoadThumbnail(path)), "BRWG");
        const XpString extracted = folder / "a.icc";
        Output(std::string("djpeg -icc ") + extracted.c_str() + " -outfile /dev/null " + path.c_str());
        EXPECT_TRUE(ReadWholeFile(extracted) == (isSrgb ? "" : ReadWholeFile(adobeProfile)));
    }
}

TEST(XpImageIoJpegYCbCr, LinksTheScreenPictureBehindTheFirst)
{
    XpPixmapYCbCr8 picture;
    FillQuarters(picture, {600, 400});
    XpMemoryFile file;
    XpRect crop;
    ASSERT_EQ(
        XpImageIoJpegYCbCr(false, 75, software)
            .Save(&picture, MakeSourceTags({600, 400}), &file, nullptr, &crop, 0, nullptr, true, nullptr),
        XpOK);
    const std::string bytes(file.GetBuffer(), size_t(file.GetSize()));
    const size_t index = bytes.find(std::string("MPF\0", 4));
    ASSERT_NE(index, std::string::npos);
    const auto number = [&](size_t at) {
        uint32_t value = 0;
        std::memcpy(&value, &bytes[at], 4);
        return size_t(value);
    };
    const size_t second = index + 4 + number(index + 78);
    EXPECT_EQ(second + number(index + 74), bytes.size());
    EXPECT_LE(number(index + 58), second);
    EXPECT_EQ(bytes.substr(number(index + 58) - 2, 2), "\xFF\xD9");
    XpImageIoJpeg reader;
    EXPECT_EQ(LookAt(*reader.Load(&file, int64_t(second), 1, nullptr, false, false)), "RGBW");
    XpSize size;
    EXPECT_EQ(reader.GetDimension(&file, int64_t(second), &size), XpOK);
    EXPECT_EQ(size, (XpSize{1616, 1080}));

    // The maker note's preview is a record of 32 bytes and the same picture without its own tags.
    XpImageIoJpeg codec;
    const auto tags = codec.GetTiffTagManager(&file, 0);
    const XpTiffTagData* preview = tags->GetMakerNoteIFD()->FindTag(0x2001);
    ASSERT_TRUE(preview);
    EXPECT_EQ(preview->GetCount(), number(index + 74) - 110);
    EXPECT_FALSE(tags->GetMakerNoteIFD()->HasTag(0xB02C)) << "a part does not have the source's frame";
    FileOf inner({reinterpret_cast<const char*>(preview->GetRawData()) + 32, preview->GetCount() - 32});
    EXPECT_EQ(LookAt(*codec.Load(&inner, 0, 1, nullptr, false, false)), "RGBW");
}

// A JPEG file has 64 KB for all its tags.
TEST(XpImageIoJpegYCbCr, LeavesOutTheLargestTagsOfOtherPrograms)
{
    XpPixmapYCbCr8 picture;
    FillQuarters(picture, {4000, 8}); // the narrowest picture
    const std::string data(70000, 'x');
    for (const int32_t recordSize : {40000, 70000}) {
        SCOPED_TRACE(recordSize);
        const auto tags = MakeSourceTags({4000, 8});
        XpTiffTagIFD& source = *tags->GetIFD(0);
        source.SetUndefined(33723, data.data(), 1500);
        source.SetUndefined(37724, data.data(), 66000);
        source.SetUndefined(50000, data.data(), 60000);
        tags->GetExifIFD()->SetUndefined(37500, data.data(), recordSize);
        XpMemoryFile file;
        XpRect crop;
        ASSERT_EQ(XpImageIoJpegYCbCr(true, 75, software)
                      .Save(&picture, tags, &file, nullptr, &crop, 3, nullptr, false, nullptr),
                  XpOK);
        XpImageIoJpeg reader;
        EXPECT_EQ(LookAt(*reader.Load(&file, 0, 1, nullptr, false, false)), "BRWG");
        const auto written = reader.GetTiffTagManager(&file, 0);
        ASSERT_TRUE(written);
        EXPECT_TRUE(written->IsColorSpaceUncalibrated());
        EXPECT_TRUE(written->GetIFD(1)) << "the thumbnail";
        EXPECT_STREQ(written->GetIFD(0)->GetAscii(315), "The artist");
        EXPECT_TRUE(written->GetIFD(0)->HasTag(33723)) << "there is room for it";
        EXPECT_FALSE(written->GetIFD(0)->HasTag(37724));
        EXPECT_EQ(written->GetIFD(0)->HasTag(50000), recordSize == 70000) << "no room beside the record";
        EXPECT_EQ(written->GetExifIFD()->HasTag(37500), recordSize == 40000) << "left out last, if it fits";
    }
}

// If all that stays were copied for each one that is left out, that would take minutes.
TEST(XpImageIoJpegYCbCr, LeavesOutThousandsOfTagsAndSmallCopies)
{
    XpPixmapYCbCr8 picture;
    FillQuarters(picture, {60, 40});
    const auto tags = MakeSourceTags({60, 40});
    XpTiffTagIFD& others = AddDirectory(*tags->GetIFD(0), 50000);
    const std::string data(10000, 'x');
    for (uint16_t tag = 1; tag <= 10000; ++tag)
        others.SetUndefined(tag, data.data(), int32_t(data.size()));
    std::string smallCopies;
    for (int i = 0; i < 2'000'000; ++i)
        smallCopies += std::string("8BIM\4\x0C\0\0\0\0\0\0", 12);
    tags->GetIFD(0)->SetUndefined(34377, smallCopies.data(), int32_t(smallCopies.size()));
    XpMemoryFile file;
    XpRect crop;
    EXPECT_EQ(XpImageIoJpegYCbCr(true, 75, software)
                  .Save(&picture, tags, &file, nullptr, &crop, 3, nullptr, false, nullptr),
              XpOK);
}

// TIFF files have a tag for captions, JPEG files a place among the resources of editors.
TEST(XpImageIoJpegYCbCr, WritesCaptionsWhereOthersLookForThem)
{
    XpPixmapYCbCr8 picture;
    FillQuarters(picture, {60, 40});
    const std::string captions("\x1C\2\x19\0\3Elk\x1C\2\x78\0\4Wood", 17);
    const std::string asResource = std::string("8BIM\4\4\0\0\0\0\0\x11", 12) + captions + '\0';
    const std::string other("8BIM\3\xED\0\0\0\0\0\2ab", 14);
    for (const std::string& resources : {std::string(), other, other + asResource}) {
        XpTiffTagManager made;
        DescribePicture(made, 1);
        const auto tags = std::make_shared<XpTiffTagManager>(made);
        tags->GetIFD(0)->SetUndefined(33723, captions.data(), int32_t(captions.size()));
        if (!resources.empty())
            tags->GetIFD(0)->SetUndefined(34377, resources.data(), int32_t(resources.size()));
        XpMemoryFile file;
        XpRect crop;
        ASSERT_EQ(XpImageIoJpegYCbCr(false, 75, software)
                      .Save(&picture, tags, &file, nullptr, &crop, 0, nullptr, false, nullptr),
                  XpOK);
        const XpForeignSegments segments = ReadForeignSegments(&file, 0);
        ASSERT_EQ(segments.size(), 1u);
        const std::string written(segments[0].bytes.begin(), segments[0].bytes.end());
        const std::string expected = resources.size() > other.size() ? resources : resources + asResource;
        EXPECT_EQ(written, std::string("Photoshop 3.0\0", 14) + expected);
    }
}

// What editors have written about the old file is wrong for the new one: the orientation in XMP, which they
// believe, a small copy between two other resources, and the tiles.
TEST(Export, DescribesTheNewPicture)
{
    const std::string name("http://ns.adobe.com/xap/1.0/\0", 29);
    const std::string xmp =
        "<a xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='6' tiff:Make='6'>";
    const std::string turned =
        "<a xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='8' tiff:Make='6'>";
    XpTiffTagManager made;
    DescribePicture(made, 6);
    for (const uint16_t tag : {322, 323, 324, 325})
        made.GetIFD(0)->SetLong(tag, 16);
    made.GetIFD(0)->SetUndefined(37724, "layers", 6);
    XpForeignSegment segment{XpJpeg::app0 + 1, {name.begin(), name.end()}};
    segment.bytes.insert(segment.bytes.end(), xmp.begin(), xmp.end());
    const std::string resources("8BIM\3\xED\3abc\0\0\0\1a\0"
                                "8BIM\4\x0C\0\0\0\0\0\5small\0"
                                "8BIM\4\x0A\0\0\0\0\0\1b\0",
                                48);
    XpForeignSegment editor{XpJpeg::app0 + 13, {}};
    for (const std::string& part : {std::string("Photoshop 3.0\0", 14), resources})
        editor.bytes.insert(editor.bytes.end(), part.begin(), part.end());
    XpPixmapYCbCr8 picture;
    XpPixmapRGB8 rgb;
    FillQuarters(picture, {60, 40});
    FillQuarters(rgb, {60, 40});
    for (const bool isInTag : {false, true}) {
        const auto tags = std::make_shared<XpTiffTagManager>(made);
        if (isInTag) {
            tags->GetIFD(0)->SetUndefined(700, xmp.data(), int32_t(xmp.size()));
            tags->GetIFD(0)->SetUndefined(34377, resources.data(), int32_t(resources.size()));
        }
        const XpForeignSegments segments = isInTag ? XpForeignSegments() : XpForeignSegments{segment, editor};
        XpMemoryFile jpeg, tif;
        XpRect crop;
        ASSERT_EQ(XpImageIoJpegYCbCr(false, 90, software)
                      .Save(&picture, tags, &jpeg, nullptr, &crop, 1, nullptr, false, nullptr, segments),
                  XpOK);
        ASSERT_EQ(XpImageIoTiff(false, 8, software)
                      .Save(&rgb, tags, &tif, nullptr, &crop, 1, nullptr, nullptr, segments),
                  XpOK);
        for (XpMemoryFile* const file : {&jpeg, &tif}) {
            const std::string bytes(file->GetBuffer(), size_t(file->GetSize()));
            EXPECT_NE(bytes.find(turned), std::string::npos);
            EXPECT_EQ(bytes.find(xmp), std::string::npos);
            EXPECT_EQ(bytes.find("layers"), std::string::npos) << "they show the old picture";
            EXPECT_NE(bytes.find(resources.substr(0, 16) + resources.substr(34)), std::string::npos);
        }
        EXPECT_EQ(LookAt(*XpImageIoTiff().Load(&tif, 0, 1, nullptr, false, false)), "RGBW") << "no tiles";
    }
}

// Offsets in the records of other makers count from the start of the tags.
TEST(Export, KeepsTheRecordsOfOtherMakersInTheirPlace)
{
    struct Case
    {
        const char* name;
        size_t before; // bytes of a description
        size_t length;
        int32_t order;
    };
    const Case cases[] = {{"soon", 1, 300, XpByteOrderLittleEndian},
                          {"late", 9000, 45001, XpByteOrderBigEndian}};
    for (const Case& c : cases) {
        XpTiffTagManager made;
        DescribePicture(made, 1);
        made.SetByteOrder(c.order);
        made.GetIFD(0)->SetAscii(270, std::string(c.before, 'd').c_str());
        std::string record(c.length, '\0');
        for (size_t i = 0; i < record.size(); ++i)
            record[i] = char(i * 7 + i / 256);
        made.GetExifIFD()->SetUndefined(37500, record.data(), int32_t(record.size()));
        const std::string tiff = WriteTags(made);
        const size_t place = tiff.find(record);
        ASSERT_NE(place, std::string::npos);
        FileOf source(EncodeQuarters({60, 40}, {ExifSegment(made)}));
        const auto tags = XpImageIoJpeg().GetTiffTagManager(&source, 0);
        tags->GetIFD(0)->SetAscii(315, std::string(500, 'a').c_str()); // moves all that is behind it

        XpPixmapYCbCr8 picture;
        XpPixmapRGB16 rgb;
        FillQuarters(picture, {60, 40});
        FillQuarters(rgb, {60, 40});
        XpMemoryFile jpeg, tif;
        XpRect crop;
        ASSERT_EQ(XpImageIoJpegYCbCr(false, 90, software)
                      .Save(&picture, tags, &jpeg, nullptr, &crop, 0, nullptr, false, nullptr),
                  XpOK);
        ASSERT_EQ(
            XpImageIoTiff(false, 16, software).Save(&rgb, tags, &tif, nullptr, &crop, 0, nullptr, nullptr),
            XpOK);
        struct Written
        {
            XpMemoryFile* file;
            size_t header;
            XpSharedPtr<XpImageIo> codec;
        };
        for (const Written& w : {Written{&jpeg, 12, std::make_shared<XpImageIoJpeg>()},
                                 Written{&tif, 0, std::make_shared<XpImageIoTiff>()}}) {
            const std::string bytes(w.file->GetBuffer(), size_t(w.file->GetSize()));
            EXPECT_TRUE(bytes.substr(w.header + place, record.size()) == record) << c.name;
            const auto read = w.codec->GetTiffTagManager(w.file, 0);
            EXPECT_EQ(read->GetExifIFD()->FindTag(37500)->GetPlace(), int64_t(place)) << c.name;
            EXPECT_EQ(read->GetIFD(0)->GetAscii(315).GetLength(), 500) << c.name;
            EXPECT_EQ(read->IsBigEndian(), c.order == XpByteOrderBigEndian) << "as numbers in the record";
            EXPECT_EQ(LookAt(*w.codec->Load(w.file, 0, 1, nullptr, false, false)), "RGBW") << c.name;
        }
        EXPECT_TRUE(XpImageIoJpeg().LoadThumbnail(&jpeg, 0)) << c.name;
    }
}
