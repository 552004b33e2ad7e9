#include "XpImageIoKTF_RAW.h"

#include "Pictures.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "XpMakerNote.h"

#include <gtest/gtest.h>

namespace {

std::vector<uint8_t> Bytes(const std::string& text)
{
    return {text.begin(), text.end()};
}

RawFile MakeRaw(XpSize preview, XpSize thumbnail, int orientation = 1)
{
    RawFile raw({});
    raw.AddPreviews(Bytes(EncodeQuarters(preview)), preview.w, preview.h, Bytes(EncodeQuarters(thumbnail)));
    raw.header.Set(274, TagType::Short, {orientation});
    raw.thumbnail.Set(274, TagType::Short, {orientation});
    return raw;
}

XpString Save(const ScratchFolder& folder, const char* name, RawFile raw)
{
    const std::vector<uint8_t> bytes = raw.Bytes();
    return folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

} // namespace

TEST(XpImageIoKTF_RAW, ShowsThePreviewsOfRawFiles)
{
    const ScratchFolder folder;
    const XpString path = Save(folder, "a.pnx", MakeRaw({808, 540}, {160, 120}, 8));
    const XpString huge = Save(folder, "f.pnx", MakeRaw({8000, 4000}, {160, 120}, 8));
    XpImageIoKTF_RAW codec;
    struct Case
    {
        const char* name;
        XpImageIo::Picture picture;
        XpSize size;
    };
    const XpSize box{160, 160};
    const Case cases[] = {
        {"preview", codec.Load(path, 1, nullptr, true, true), {540, 808}},
        {"a quarter of it", codec.Load(path, 4, nullptr, true, true), {135, 202}},
        {"fitted", codec.LoadScaled(path, box, nullptr, true, true), {106, 160}},
        {"not enlarged", codec.LoadScaled(path, {2000, 2000}, nullptr, true, true), {540, 808}},
        {"thumbnail without bars", codec.LoadThumbnail(path), {106, 160}},
        {"in a frame", codec.LoadInFrame(path, {1000, 500}, 1, nullptr, true, true), {540, 1080}},
        {"of a size that would fill the memory", codec.Load(huge, 1, nullptr, true, true), {500, 1000}},
        {"in an endless one", codec.LoadInFrame(path, {1, 10000}, 1, nullptr, true, true), {540, 808}},
    };
    for (const Case& c : cases) {
        ASSERT_TRUE(c.picture) << c.name;
        EXPECT_EQ(SizeOf(*c.picture), c.size) << c.name;
        EXPECT_EQ(LookAt(*c.picture), "GWRB") << c.name;
    }

    const XpString large = Save(folder, "b.pnx", MakeRaw({808, 540}, {320, 240}));
    const auto thumbnail = codec.LoadThumbnail(large);
    ASSERT_TRUE(thumbnail);
    EXPECT_EQ(SizeOf(*thumbnail), (XpSize{160, 106}));

    // Cameras only tell how the picture is turned, and not its thumbnail.
    RawFile turned = MakeRaw({808, 540}, {160, 120}, 8);
    turned.thumbnail.Remove(274);
    EXPECT_EQ(LookAt(*codec.LoadThumbnail(Save(folder, "d.pnx", turned))), "GWRB");

    // The engine turns mirrored pictures, but shows them unmirrored: 5 as 8.
    const XpString mirrored = Save(folder, "e.pnx", MakeRaw({808, 540}, {160, 120}, 5));
    EXPECT_EQ(LookAt(*codec.LoadThumbnail(mirrored)), "GWRB");
    EXPECT_EQ(LookAt(*codec.Load(mirrored, 1, nullptr, true, true)), "GWRB");

    FileOf file("II*");
    EXPECT_FALSE(codec.LoadThumbnail(&file, 0));
    EXPECT_EQ(codec.GetLastError(), XpErrImageNotImplemented);
    RawFile bare({});
    EXPECT_FALSE(codec.Load(Save(folder, "c.pnx", bare), 1, nullptr, true, true));
    EXPECT_EQ(codec.GetLastError(), XpErrImageTagMissing);
}

TEST(XpImageIoKTF_RAW, KnowsTheSizeOfThePicture)
{
    struct Case
    {
        const char* name;
        std::function<void(RawFile&)> change;
        XpSize size;
    };
    const Case cases[] = {
        {"raw directory", [](RawFile&) {}, {64, 48}},
        {"model",
         [](RawFile& raw) {
             raw.header.Set(256, TagType::Short, {3264});
             raw.header.Set(257, TagType::Short, {2448});
             raw.header.SetText(272, "KPC-M2");
         },
         {3072, 2304}},
        {"model number",
         [](RawFile& raw) { raw.makerNote.Set(0xB001, TagType::Short, {256}); },
         {3872, 2592}},
        {"full size",
         [](RawFile& raw) {
             raw.makerNote.Set(0xB001, TagType::Short, {256});
             raw.makerNote.Set(0xB02B, TagType::Long, {2600, 3880});
         },
         {3880, 2600}},
        {"none", [](RawFile& raw) { raw.header.Remove(330); }, {0, 0}},
    };
    const ScratchFolder folder;
    for (const Case& c : cases) {
        RawFile raw({});
        raw.header.Set(274, TagType::Short, {8});
        c.change(raw);
        const XpString path = Save(folder, "a.pnx", raw);
        const auto codec = XpImageIo::CreateByPathname(path);
        XpSize size;
        EXPECT_EQ(codec->GetDimension(path, &size), c.size.w ? XpOK : XpErrImageUnsupported) << c.name;
        EXPECT_EQ(size, c.size) << c.name;
        EXPECT_EQ(codec->GetAvailableDimension(path, &size), c.size.w ? XpOK : XpErrImageUnsupported);
        EXPECT_EQ(size, (XpSize{c.size.h, c.size.w})) << c.name;
    }
}

TEST(XpImageIoKTF_RAW, TurnsOnlyFilesOfTheCurrentFormats)
{
    const ScratchFolder folder;
    RawFile raw = MakeRaw({80, 54}, {160, 120});
    RawFile old = raw;
    old.header.SetText(305, "KPRX-B200 v1.00");
    XpImageIoKTF_RAW codec;
    const XpString current = Save(folder, "a.pnx", raw);
    ASSERT_EQ(codec.SetOrientation(current, 3), XpOK);
    EXPECT_EQ(codec.GetTiffTagManager(current)->GetIFD(0)->GetShort(274), 6);
    EXPECT_FALSE(XpImageIoKTF_RAW::IsPnx10File(current));

    const XpString first = Save(folder, "b.PNX", old);
    EXPECT_TRUE(XpImageIoKTF_RAW::IsPnx10File(first));
    EXPECT_EQ(codec.SetOrientation(first, 3), XpErrImageNotImplemented);
    EXPECT_EQ(codec.SetOrientation(Save(folder, "c.ktf", raw), 3), XpErrImageNotImplemented);
    EXPECT_EQ(codec.SetOrientation(folder / "none.kt2", 3), XpErrFileNotFound);
}

TEST(XpMakerNote, DescribesOneSize)
{
    XpTiffTagManager tags;
    DescribePicture(tags, 1);
    XpTiffTagIFD& makerNote = AddDirectory(*tags.GetExifIFD(), 37500);
    const XpSize size{3872, 2592};
    struct Case
    {
        std::vector<uint32_t> values;
        bool matches;
    };
    const Case cases[] = {
        {{1, 3872, 2592, 9, 0, 0, 3872, 2592}, true},  {{1, 3872, 2592, 9, 0, 0, 3873, 2592}, false},
        {{0, 3872, 2592, 9, 0, 0, 3872, 2592}, false}, {{1, 3872, 2592, 9}, false},
        {{1, 3871, 2592, 9, 0, 0, 9, 9}, false},
    };
    for (const Case& c : cases) {
        auto data = std::make_unique<XpTiffTagData>(0x1003, XpTiffTagLong, uint32_t(c.values.size()));
        std::memcpy(data->GetRawData(), c.values.data(), c.values.size() * 4);
        makerNote.AddTag(std::move(data));
        EXPECT_EQ(MakerTag1003MatchesSize(size, tags), c.matches) << testing::PrintToString(c.values);
    }

    std::string record(72, 0);
    record.replace(0, 2, "MM").replace(26, 4, "\x0F\x20\x0A\x20");
    makerNote.SetUndefined(0x3000, record.data(), int32_t(record.size()));
    EXPECT_TRUE(MakerTag3000MatchesSize(size, *makerNote.FindTag(0x3000)));
    EXPECT_FALSE(MakerTag3000MatchesSize({2592, 3872}, *makerNote.FindTag(0x3000)));
    for (const char* littleEndian : {"\x20\x0F\x20\x0A", "\x20\x0A\x20\x0F"}) {
        record.replace(0, 2, "II").replace(26, 4, littleEndian);
        makerNote.SetUndefined(0x3000, record.data(), int32_t(record.size()));
        EXPECT_TRUE(MakerTag3000MatchesSize(size, *makerNote.FindTag(0x3000)));
        EXPECT_FALSE(MakerTag3000MatchesSize({1936, 1296}, *makerNote.FindTag(0x3000)));
    }
}

TEST(XpMakerNote, MovesItsDateWithThatOfThePicture)
{
    const char* const now = "2024:05:06 07:08:09";
    for (const char* stored : {"2001:01:01 00:00:00", "1999:09:09 00:00:00"}) {
        XpTiffTagManager tags;
        DescribePicture(tags, 1);
        tags.GetIFD(0)->SetAscii(306, "2001:01:01 00:00:00");
        std::string record(72, 'x');
        record.replace(6, 20, std::string(stored) + '\0');
        XpTiffTagIFD& makerNote = AddDirectory(*tags.GetExifIFD(), 37500);
        makerNote.SetUndefined(0x3000, record.data(), int32_t(record.size()));
        UpdateMakerNoteDate(&tags, now);
        const char* date = reinterpret_cast<const char*>(makerNote.FindTag(0x3000)->GetRawData()) + 6;
        EXPECT_STREQ(date, stored[0] == '2' ? now : stored);
        EXPECT_EQ(date[20], 'x');
    }
}
