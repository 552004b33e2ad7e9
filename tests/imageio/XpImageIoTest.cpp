#include "XpImageIo.h"

#include "Pictures.h"
#include "ScratchFolder.h"
#include "XpDateTime.h"
#include "XpFileRevision.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoKTF_RAW.h"
#include "XpImageIoTiff.h"
#include "XpSrgbConversion.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <chrono>
#include <functional>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// Set by the test that watches the disk: answers instead of fsync, with 0 or an error number.
static std::function<int()> flush;

extern "C" int fsync(int file)
{
    if (!flush)
        return int(syscall(SYS_fsync, file));
    errno = flush();
    return errno == 0 ? 0 : -1;
}

// Set by a test: called before anything is written into a file.
static std::function<void()> beginWriting;

extern "C" ssize_t write(int file, const void* data, size_t count)
{
    if (beginWriting)
        beginWriting();
    return syscall(SYS_write, file, data, count);
}

namespace {

enum Codec
{
    None,
    Jpeg,
    Tiff,
    Raw
};

Codec CodecOf(const char* path)
{
    const auto codec = XpImageIo::CreateByPathname(path);
    return !codec                                            ? None
           : std::dynamic_pointer_cast<XpImageIoJpeg>(codec) ? Jpeg
           : std::dynamic_pointer_cast<XpImageIoTiff>(codec) ? Tiff
                                                             : Raw;
}

} // namespace

TEST(XpImageIo, FindsTheCodecOfEveryFile)
{
    struct Case
    {
        const char* path;
        Codec codec;
    };
    const Case cases[] = {
        {"a.jpg", Jpeg}, {"a.JPE", Jpeg}, {"a.thm", Jpeg}, {"a.tif", Tiff}, {"a.ktf", Raw}, {"a.kt2", Raw},
        {"a.PNX", Raw},  {"a.qlb", None}, {"a.gif", None}, {"a", None},     {"/tmp", None},
    };
    for (const Case& c : cases)
        EXPECT_EQ(CodecOf(c.path), c.codec) << c.path;
    EXPECT_FALSE(XpImageIo::CreateByFileType(XpFileTypePnxX));
}

TEST(XpImageIo, FitsPicturesIntoABox)
{
    const ScratchFolder folder;
    const XpString path = folder.Write("a.jpg", EncodeQuarters({400, 300}));
    struct Case
    {
        XpSize box;
        XpSize size;
    };
    const Case cases[] = {
        {{50, 38}, {50, 38}},     {{200, 200}, {200, 150}}, {{100, 400}, {100, 75}},
        {{640, 640}, {640, 480}}, {{300, 1}, {1, 1}},
    };
    for (const Case& c : cases) {
        const auto codec = XpImageIo::CreateByPathname(path);
        const auto picture = codec->LoadScaled(path, c.box, nullptr, true, true);
        ASSERT_TRUE(picture) << c.box.w;
        EXPECT_EQ(codec->GetLastError(), XpOK);
        EXPECT_EQ(SizeOf(*picture), c.size);
        if (c.size.h > 1) {
            EXPECT_EQ(LookAt(*picture), "RGBW");
        }
    }
    XpImageIoJpeg codec;
    EXPECT_FALSE(codec.LoadScaled(path, {0, 10}, nullptr, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrImageBadParameter);
    EXPECT_FALSE(codec.LoadScaled(folder / "none.jpg", {9, 9}, nullptr, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrFileNotFound);
}

TEST(XpImageIo, ChangesValuesInsideTheFile)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    tags.GetIFD(0)->SetAscii(306, "2001:01:01 00:00:00");
    tags.GetExifIFD()->SetAscii(36867, "2001:01:01 00:00:00");
    const std::string before = EncodeQuarters({40, 30}, {ExifSegment(tags)});
    const XpString path = folder.Write("a.jpg", before);
    XpImageIoJpeg codec;

    ASSERT_EQ(codec.SetOrientation(path, 1), XpOK);
    XpSize size;
    ASSERT_EQ(codec.GetAvailableDimension(path, &size), XpOK);
    EXPECT_EQ(size, (XpSize{30, 40}));
    ASSERT_EQ(codec.GetDimension(path, &size), XpOK);
    EXPECT_EQ(size, (XpSize{40, 30}));
    auto read = codec.GetTiffTagManager(path);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->GetIFD(0)->GetShort(274), 8);
    EXPECT_NE(read->GetIFD(0)->GetAscii(306), "2001:01:01 00:00:00") << "stamped with the present time";

    XpDateTime date;
    ASSERT_TRUE(date.Parse("2012:03:04 05:06:07", "%d:%d:%d %d:%d:%d"));
    ASSERT_EQ(codec.SetDateTimeOriginal(path, date), XpOK);
    ASSERT_EQ(codec.SetDateTime(path, date, false), XpOK);
    read = codec.GetTiffTagManager(path);
    EXPECT_EQ(read->GetIFD(0)->GetAscii(306), "2012:03:04 05:06:07");
    EXPECT_EQ(read->GetExifIFD()->GetAscii(36867), "2012:03:04 05:06:07");
    EXPECT_EQ(ReadWholeFile(path).size(), before.size());

    for (const XpString& missing : {folder / "none.jpg", folder.GetPath()}) {
        EXPECT_EQ(codec.SetOrientation(missing, 1), XpErrFileNotFound);
        EXPECT_EQ(codec.SetDateTime(missing, date, false), XpErrFileNotFound);
        EXPECT_EQ(codec.SetDateTimeOriginal(missing, date), XpErrFileNotFound);
    }
}

// A scanned picture often has no other date than that of its last change.
TEST(XpImageIo, LeavesTheOnlyDateOfAPictureWhenItIsTurned)
{
    const ScratchFolder folder;
    constexpr const char* scanned = "1998:05:06 07:08:09";
    const std::pair<const char*, bool> taken[] = {
        {nullptr, true}, {"0000:00:00 00:00:00", true}, {"    :  :     :  :  ", true}, {scanned, false}};
    for (const auto& [date, isKept] : taken)
        for (const int32_t order : {XpByteOrderBigEndian, XpByteOrderLittleEndian}) {
            XpTiffTagManager tags;
            DescribePicture(tags, 1);
            tags.SetByteOrder(order);
            tags.GetIFD(0)->SetAscii(306, scanned);
            if (date)
                tags.GetExifIFD()->SetAscii(36867, date);
            for (const XpString& path : {folder.Write("a.jpg", EncodeQuarters({8, 8}, {ExifSegment(tags)})),
                                         folder.Write("a.tif", WriteTags(tags))}) {
                const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
                ASSERT_EQ(codec->SetOrientation(path, 1), XpOK);
                const auto turned = codec->GetTiffTagManager(path);
                EXPECT_EQ(turned->GetIFD(0)->GetShort(274), 8);
                EXPECT_EQ(turned->GetIFD(0)->GetAscii(306) == scanned, isKept)
                    << path << ", taken " << (date ? date : "some day");
            }
        }
}

TEST(XpImageIo, GivesUpWhatNobodyWaitsForAnyMore)
{
    struct User : XpImageIoProgressCallback
    {
        int OnProgress(int percent) override
        {
            lastPercent = percent;
            stop.request_stop();
            return 0;
        }
        std::stop_source stop;
        int lastPercent = 0;
    } user;
    const ScratchFolder folder;
    const XpString path = folder.Write("a.jpg", EncodeQuarters({4000, 3000})); // more than is read at once
    XpImageIoJpeg codec;
    codec.SetStop(user.stop.get_token());
    EXPECT_FALSE(codec.Load(path, 1, &user, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrCancelled);
    EXPECT_LT(user.lastPercent, 90);
}

// All selected pictures are turned at the same time, and some may be names of one file.
TEST(XpImageIoThreads, TurnAPictureOnceForEachOfItsNames)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    for (const auto& [type, content] :
         {std::pair(".jpg", EncodeQuarters({8, 8}, {ExifSegment(tags)})), {".kt2", WriteTags(tags)}}) {
        const XpString path = folder.Write(XpString("a") + type, content);
        const XpString second = folder / (XpString("b") + type);
        const XpString third = folder / (XpString("c") + type);
        ASSERT_EQ(link(path, second), 0);
        ASSERT_EQ(symlink(path, third), 0);
        beginWriting = [] { std::this_thread::sleep_for(std::chrono::milliseconds(10)); };
        {
            std::vector<std::jthread> threads;
            for (const XpString& name : {path, second, third})
                threads.emplace_back(
                    [=] { EXPECT_EQ(XpImageIo::CreateByPathname(name)->SetOrientation(name, 1), XpOK); });
        }
        beginWriting = nullptr;
        EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetTiffTagManager(path)->GetIFD(0)->GetShort(274), 6);
    }
}

// Editors believe the copy of the orientation that they keep in XMP.
TEST(XpImageIo, TurnsTheOrientationInXmpToo)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 6);
    const struct
    {
        const char* name;
        const char* description; // with a "%" for the digit
    } forms[] = {
        {"attribute", "<rdf:Description tiff:Make='tiff:Orientation=\"6\"' tiff:Orientation=\"%\" b='6'/>"},
        {"element", "<rdf:Description><tiff:Orientation>%</tiff:Orientation></rdf:Description>6"},
        {"own prefix", "<rdf:Description xmlns:t='http://ns.adobe.com/tiff/1.0/' t:Orientation = '%'/>"},
        {"no prefix", "<Orientation xmlns='http://ns.adobe.com/tiff/1.0/'> %\n</Orientation>"},
        {"qualified", "<tiff:Orientation rdf:parseType='Resource'><rdf:value>%</rdf:value><q>6</q>"
                      "</tiff:Orientation><rdf:value>6</rdf:value>"},
        {"short qualified", "<tiff:Orientation rdf:value='%' q='6'/>"},
        {"after a caption in Latin-1", "<t>\xE4</t><tiff:Orientation>%</tiff:Orientation>"},
        {"foreign", "<x:Orientation xmlns:x='other'>6</x:Orientation>"},
        {"none", "<rdf:Description tiff:Make='1'/>"},
    };
    for (const auto& [name, description] : forms) {
        const auto xmpOf = [&, text = description](char orientation) {
            std::string xmp = std::string("<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>"
                                          "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#' "
                                          "xmlns:tiff='http://ns.adobe.com/tiff/1.0/'>") +
                              text + "</rdf:RDF>\n<?xpacket end='w'?>";
            std::ranges::replace(xmp, '%', orientation);
            return xmp;
        };
        const std::string old = xmpOf('6'), turned = xmpOf('1');
        const JpegSegment segment{1, std::string("http://ns.adobe.com/xap/1.0/\0", 29) + old};
        const XpString jpeg = folder.Write("a.jpg", EncodeQuarters({8, 8}, {ExifSegment(tags), segment}));
        XpTiffTagManager withXmp(tags);
        withXmp.GetIFD(0)->SetUndefined(700, old.data(), int32_t(old.size()));
        const XpString tiff = folder.Write("a.tif", WriteTags(withXmp));
        for (const XpString& path : {jpeg, tiff}) {
            const std::string before = ReadWholeFile(path);
            ASSERT_EQ(XpImageIo::CreateByPathname(path)->SetOrientation(path, 1), XpOK);
            const std::string after = ReadWholeFile(path);
            EXPECT_NE(after.find(turned), std::string::npos) << path << ", " << name;
            EXPECT_EQ(after.size(), before.size());
        }
    }
}

TEST(XpImageIo, KeepsTheRatingInTheMakerNote)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    const XpString without = folder.Write("without.jpg", EncodeQuarters({8, 8}, {ExifSegment(tags)}));
    XpTiffTagIFD& makerNote = AddDirectory(*tags.GetExifIFD(), 37500);
    makerNote.isMakerNote = true;
    makerNote.SetLong(0x2002, 0);
    const XpString path = folder.Write("a.jpg", EncodeQuarters({8, 8}, {ExifSegment(tags)}));

    XpImageIoJpeg codec;
    uint32_t rating = 9;
    ASSERT_EQ(codec.SetRating(path, 4), XpOK);
    ASSERT_EQ(codec.GetRating(path, &rating), XpOK);
    EXPECT_EQ(rating, 4u);
    EXPECT_EQ(codec.GetRating(without, &rating), XpErrImageTagMissing);
    EXPECT_EQ(codec.SetRating(folder / "none.ktf", 4), XpErrImageTagMissing) << "not even opened";
}

// As soon as a change is reported, the label file takes it for done.
TEST(XpImageIo, HasChangesOnTheDiskBeforeItTellsSo)
{
    const ScratchFolder folder;
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    XpTiffTagIFD& makerNote = AddDirectory(*tags.GetExifIFD(), 37500);
    makerNote.isMakerNote = true;
    makerNote.SetLong(0x2002, 0);
    const XpString jpeg = folder.Write("a.jpg", EncodeQuarters({8, 8}, {ExifSegment(tags)}));
    const XpString raw = folder.Write("a.kt2", WriteTags(tags));
    uint32_t stars = 0;
    const std::pair<const XpString&, std::function<XpResult()>> changes[] = {
        {jpeg, [&] { return XpImageIoJpeg().SetRating(jpeg, ++stars); }},
        {jpeg, [&] { return XpImageIoJpeg().SetOrientation(jpeg, 1); }},
        {raw, [&] { return XpImageIo::CreateByPathname(raw)->SetOrientation(raw, 1); }},
    };
    const std::pair<int, XpResult> answers[] = {
        {0, XpOK}, {EOPNOTSUPP, XpOK}, {EIO, XpErrFile}}; // some servers can't be asked
    for (const auto& [path, change] : changes)
        for (const auto& [error, result] : answers) {
            const std::string before = ReadWholeFile(path);
            const XpString revision = XpGetFileRevision(path);
            std::string flushed;
            flush = [&, error = error] {
                flushed = ReadWholeFile(path);
                EXPECT_TRUE(XpIsOwnChange(revision, XpGetFileRevision(path))) << "others may look meanwhile";
                return error;
            };
            EXPECT_EQ(change(), result) << path << ", " << error;
            flush = nullptr;
            EXPECT_NE(ReadWholeFile(path), before);
            EXPECT_EQ(ReadWholeFile(path), flushed);
        }
}

TEST(XpImageIo, ReadsWholeNumbersOfAnyType)
{
    XpTiffTagIFD ifd;
    for (const XpTiffTagType type :
         {XpTiffTagByte, XpTiffTagShort, XpTiffTagLong, XpTiffTagSByte, XpTiffTagSShort, XpTiffTagSLong,
          XpTiffTagPointer, XpTiffTagLong8, XpTiffTagSLong8, XpTiffTagPointer8}) {
        ifd.AddTag(std::make_unique<XpTiffTagData>(uint16_t{256}, type, 2));
        XpTiffTagData& data = *ifd.FindTag(256);
        data.GetRawData()[0] = 7;
        data.GetRawData()[data.GetSize()] = 100;
        uint32_t value = 0;
        std::vector<uint32_t> values;
        EXPECT_EQ(ReadIntegerTag(ifd, 256, &value), XpOK) << type;
        EXPECT_EQ(value, 7u) << type;
        EXPECT_EQ(ReadIntegerArrayTag(ifd, 256, &values), XpOK) << type;
        EXPECT_EQ(values, (std::vector<uint32_t>{7, 100})) << type;
        EXPECT_EQ(ifd.GetShort(256, false, 1), 100) << type;
    }
    uint32_t value = 1;
    ifd.SetAscii(258, "8");
    EXPECT_EQ(ReadIntegerTag(ifd, 258, &value), XpErrImageTagMissing);
    EXPECT_EQ(value, 1u);
    ifd.SetLong(259, 70000);
    EXPECT_EQ(ifd.GetShort(259), 0) << "doesn't fit";
}

TEST(XpSrgbConversion, KeepsNeutralsAndAlpha)
{
    struct Case
    {
        Colour before;
        Colour fromAdobe;
        Colour fromWideGamut;
    };
    const Case cases[] = {
        {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}},
        {{255, 255, 255}, {255, 255, 255}, {255, 255, 255}},
        {{0, 255, 0}, {0, 255, 0}, {0, 255, 0}},
        {{255, 0, 0}, {255, 0, 0}, {255, 0, 0}},
        {{120, 100, 90}, {128, 100, 89}, {135, 96, 88}},
    };
    for (const Case& c : cases) {
        for (const auto& [convert, expected] : {std::pair(&ConvertAdobeRGBToSrgb, c.fromAdobe),
                                                std::pair(&ConvertWideGamutToSrgb, c.fromWideGamut)}) {
            XpPixmapNSImageRGBA8 picture;
            ASSERT_EQ(picture.Create(1, 1), XpOK);
            std::copy(c.before.begin(), c.before.end(), picture.buffer);
            picture.buffer[3] = 77;
            convert(&picture);
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(picture.buffer[i], expected[i], 1) << int(c.before[0]) << ' ' << i;
            EXPECT_EQ(picture.buffer[3], 77);
        }
    }
}
