#include "Pictures.h"
#include "ScratchFolder.h"
#include "TagSet.h"
#include "XpDateTime.h"
#include "XpFile.h"
#include "XpFileExtras.h"
#include "XpMemoryFile.h"
#include "XpTiffTagManager.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <functional>
#include <string>

using namespace std::string_view_literals;

namespace {

std::string Written(XpTiffTagManager& tags)
{
    XpMemoryFile file;
    const int64_t count = tags.Write(&file);
    EXPECT_EQ(count, file.GetSize());
    return {file.GetBuffer(), size_t(count)};
}

bool Load(XpTiffTagManager& tags, std::string bytes, int32_t kind = XpTiffTagKindExif)
{
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    return tags.Load(&file, kind);
}

// A picture's structure as cameras write it: IFD0 with Exif and a maker note, and IFD1.
void MakePictureTags(XpTiffTagManager& tags, int32_t order)
{
    tags.Clear();
    tags.SetByteOrder(order);
    XpTiffTagIFD& ifd0 = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd0.SetAscii(306, "2009:03:07 08:05:09");
    ifd0.SetShort(274, 1);
    ifd0.SetRational(282, 72, 1);
    XpTiffTagIFD& exif = AddDirectory(ifd0, 34665);
    exif.SetAscii(36867, "2009:03:07 08:05:09");
    exif.SetRational(33434, 1, 250);
    XpTiffTagIFD& makerNote = AddDirectory(exif, 37500);
    makerNote.isMakerNote = true;
    makerNote.SetLong(0x2002, 3);
    makerNote.SetUndefined(0x2001, "preview", 7);
    std::string record(80, '\7');
    record.replace(6, 20, std::string("2009:03:07 08:05:09") + '\0');
    makerNote.SetUndefined(0x3000, record.data(), int32_t(record.size()));
    XpTiffTagIFD& ifd1 = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd1.SetShort(274, 6);
    ifd1.SetAscii(306, "2001:01:01 00:00:00");
}

} // namespace

TEST(XpTiffTagManager, WritesTheDocumentedBytes)
{
    XpTiffTagManager tags;
    tags.Clear();
    tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>())->SetShort(274, 1);
    const std::string little("II*\0\10\0\0\0\1\0\x12\1\3\0\1\0\0\0\1\0\0\0\0\0\0\0", 26);
    const std::string big("MM\0*\0\0\0\10\0\1\1\x12\0\3\0\0\0\1\0\1\0\0\0\0\0\0", 26);
    EXPECT_EQ(Written(tags), little);
    tags.SetByteOrder(1);
    EXPECT_EQ(Written(tags), big);
}

TEST(XpTiffTagManager, ReadsBackWhatItWrote)
{
    for (const int32_t order : {1, 2}) {
        XpTiffTagManager made, read;
        MakePictureTags(made, order);
        const std::string bytes = Written(made);
        ASSERT_EQ(int64_t(bytes.size()),
                  8 + made.GetIFD(0)->GetSerializedSize(true) + made.GetIFD(1)->GetSerializedSize(true));
        ASSERT_TRUE(Load(read, bytes));
        EXPECT_EQ(read.GetIFDCount(), 2);
        EXPECT_EQ(read.GetIFD(1)->GetShort(274), 6);
        EXPECT_STREQ(read.GetExifIFD()->FindTag(33434)->ToString(), "1/250");
        EXPECT_EQ(read.GetIFD(0)->FindTag(0x2002, true), nullptr) << "a search stays out of maker notes";
        EXPECT_EQ(read.GetMakerNoteIFD()->GetLong(0x2002), 3u);
        bool matches = false;
        EXPECT_TRUE(read.MakerDateMatchesDateTime(&matches));
        EXPECT_TRUE(matches);
        EXPECT_EQ(Written(read), bytes);
        XpTiffTagManager copy(read);
        EXPECT_EQ(Written(copy), bytes);
    }
}

TEST(XpTiffTagManager, PatchesOneValueAndNoOtherByte)
{
    using Patch = std::function<XpResult(XpAbstractFile*, int64_t)>;
    struct Case
    {
        const char* name;
        Patch patch;
        std::function<void(XpTiffTagManager&)> change; // what the patched file must read as
        std::function<void(XpTiffTagManager&)> prepare = [](auto&) {};
    };
    XpDateTime date;
    ASSERT_TRUE(date.Parse("2026:12:25 10:11:12", "%d:%d:%d %d:%d:%d"));
    uint32_t rating = 5;
    const Case cases[] = {
        {"orientation",
         [](auto* f, auto at) { return XpTiffTagManager::SetOrientationInPlace(f, at, 1, false); },
         [](auto& tags) {
             tags.GetIFD(0)->SetShort(274, 8);
             tags.GetIFD(1)->SetShort(274, 1);
         }},
        {"orientation of another type",
         [](auto* f, auto at) { return XpTiffTagManager::SetOrientationInPlace(f, at, 1, false); },
         [](auto& tags) {
             tags.GetIFD(0)->SetLong(274, 8);
             tags.GetIFD(1)->SetShort(274, 1);
         },
         [](auto& tags) { tags.GetIFD(0)->SetLong(274, 1); }},
        {"orientation, mirrored",
         [](auto* f, auto at) { return XpTiffTagManager::SetOrientationInPlace(f, at, 3, false); },
         [](auto& tags) {
             tags.GetIFD(0)->SetShort(274, 2);
             tags.GetIFD(1)->SetShort(274, 5);
         },
         [](auto& tags) {
             tags.GetIFD(0)->SetShort(274, 5);
             tags.GetIFD(1)->SetShort(274, 4);
         }},
        {"orientation, absolute",
         [](auto* f, auto at) { return XpTiffTagManager::SetOrientationInPlace(f, at, 2, true); },
         [](auto& tags) {
             tags.GetIFD(0)->SetShort(274, 3);
             tags.GetIFD(1)->SetShort(274, 3);
         }},
        {"rating",
         [&](auto* f, auto at) { return XpTiffTagManager::AccessRatingInPlace(f, at, true, &rating, true); },
         [](auto& tags) { tags.GetMakerNoteIFD()->SetLong(0x2002, 5); }},
        {"thumbnail",
         [](auto* f, auto at) { return XpTiffTagManager::SetThumbnailLocationInPlace(f, at, 4711, 815); },
         [](auto& tags) {
             tags.GetIFD(0)->SetLong(513, 4711);
             tags.GetIFD(0)->SetLong(514, 815);
         }},
        {"date taken",
         [&](auto* f, auto at) { return XpTiffTagManager::SetDateTimeOriginalInPlace(f, at, date); },
         [](auto& tags) { tags.GetExifIFD()->SetAscii(36867, "2026:12:25 10:11:12"); }},
        {"date", [&](auto* f, auto at) { return XpTiffTagManager::SetDateTimeInPlace(f, at, date, false); },
         [](auto& tags) {
             tags.GetIFD(0)->SetAscii(306, "2026:12:25 10:11:12");
             tags.GetIFD(1)->SetAscii(306, "2026:12:25 10:11:12");
             XpTiffTagData* record = tags.GetMakerNoteIFD()->FindTag(0x3000);
             std::copy_n("2026:12:25 10:11:12", 20, record->GetRawData() + 6);
         }},
    };
    for (const int32_t order : {1, 2}) {
        for (const Case& c : cases) {
            XpTiffTagManager tags;
            MakePictureTags(tags, order);
            tags.GetIFD(0)->SetLong(513, 1000);
            tags.GetIFD(0)->SetLong(514, 2000);
            c.prepare(tags);
            std::string bytes = "before" + Written(tags);
            XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
            EXPECT_EQ(c.patch(&file, 6), XpOK) << c.name;
            c.change(tags);
            EXPECT_TRUE(bytes == "before" + Written(tags)) << c.name << ", order " << order;
        }
    }
}

// Some programs add a second entry instead of changing the first.
TEST(XpTiffTagManager, TurnsPicturesWithTwoOrientations)
{
    char bytes[] = "II*\0\x08\0\0\0\x02\0"
                   "\x12\x01\x03\0\x01\0\0\0\x01\0\0\0"
                   "\x12\x01\x03\0\x01\0\0\0\x06\0\0\0"
                   "\0\0\0";
    XpMemoryFile file(bytes, sizeof(bytes), false);
    EXPECT_EQ(XpTiffTagManager::SetOrientationInPlace(&file, 0, 2, false), XpOK);
    EXPECT_EQ(bytes[18], 8);
    EXPECT_EQ(bytes[30], 8);
}

// Programs store whole numbers in any type.
TEST(XpTiffTagManager, TurnsAndFollowsNumbersOfAnyType)
{
    for (const bool isBigEndian : {false, true}) {
        for (const uint32_t type : {1, 3, 4, 6, 8, 9, 13, 16, 17, 18}) {
            SCOPED_TRACE(type);
            ByteWriter bytes(isBigEndian);
            const auto putEntry = [&](uint32_t tag, uint32_t value, uint32_t place) {
                bytes.Put16(tag);
                bytes.Put16(type);
                bytes.Put32(1);
                const size_t end = bytes.Size() + 4;
                if (type == 1 || type == 6)
                    bytes.Bytes().push_back(uint8_t(value));
                else if (type == 3 || type == 8)
                    bytes.Put16(value);
                else
                    bytes.Put32(type >= 16 ? place : value);
                bytes.PadTo(end);
            };
            bytes.Put16(isBigEndian ? 0x4D4D : 0x4949);
            bytes.Put16(42);
            bytes.Put32(8);
            bytes.Put16(2);
            putEntry(274, 6, 56);
            putEntry(34853, 38, 64);
            bytes.Put32(0);
            bytes.Put16(0); // the GPS directory, at 38
            bytes.PadTo(56);
            for (const uint32_t value : {6, 38}) {
                bytes.Put32(isBigEndian ? 0 : value);
                bytes.Put32(isBigEndian ? value : 0);
            }
            std::string file(bytes.Bytes().begin(), bytes.Bytes().end());
            XpMemoryFile patched(file.data(), int64_t(file.size()), false);
            ASSERT_EQ(XpTiffTagManager::SetOrientationInPlace(&patched, 0, 2, false), XpOK);
            XpTiffTagManager tags;
            ASSERT_TRUE(Load(tags, file));
            EXPECT_EQ(tags.GetIFD(0)->GetShort(274), 8);
            EXPECT_EQ(tags.GetGPSIFD() != nullptr, type != 1 && type != 6) << "places need more than a byte";
        }
    }
}

TEST(XpTiffTagManager, KeepsValuesOfEveryKnownType)
{
    XpTiffTagManager tags;
    tags.Clear();
    XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    for (const uint16_t type : {13, 16, 17, 18, 129}) {
        ifd.AddTag(std::make_unique<XpTiffTagData>(uint16_t(50000 + type), XpTiffTagType(type), 3));
        std::ranges::fill(std::span(ifd.GetTagAt(ifd.GetTagCount() - 1)->GetRawData(), 3), 'x');
    }
    for (const int32_t order : {1, 2}) {
        tags.SetByteOrder(order);
        const std::string bytes = Written(tags);
        XpTiffTagManager read;
        ASSERT_TRUE(Load(read, bytes));
        EXPECT_EQ(Written(read), bytes);
        EXPECT_EQ(read.GetIFD(0)->GetTagCount(), 5);
        EXPECT_STREQ(read.GetIFD(0)->GetAscii(50129), "xxx");
    }
}

// Only the type of a private tag tells that it holds a directory.
TEST(XpTiffTagManager, KeepsDirectoriesOfUnknownTags)
{
    XpTiffTagManager tags;
    tags.Clear();
    AddDirectory(*tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>()), 50000).SetAscii(1, "inside it");
    const std::string bytes = Written(tags);
    XpTiffTagManager read;
    ASSERT_TRUE(Load(read, bytes));
    EXPECT_STREQ(read.GetIFD(0)->GetAscii(1, true), "inside it");
    EXPECT_EQ(Written(read), bytes);
}

TEST(XpTiffTagManager, TurnsSmallCopiesButNoFurtherPage)
{
    for (const bool isSmallCopy : {false, true}) {
        XpTiffTagManager tags;
        tags.Clear();
        for (const bool isFirst : {true, false}) {
            XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
            ifd.SetLong(254, !isFirst && isSmallCopy);
            ifd.SetLong(273, 8);
            ifd.SetShort(274, 1);
        }
        std::string bytes = Written(tags);
        XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
        ASSERT_EQ(XpTiffTagManager::SetOrientationInPlace(&file, 0, 1, false), XpOK);
        ASSERT_TRUE(Load(tags, bytes));
        EXPECT_EQ(tags.GetIFD(0)->GetShort(274), 8);
        EXPECT_EQ(tags.GetIFD(1)->GetShort(274), isSmallCopy ? 8 : 1);
    }
}

TEST(XpTiffTagManager, PatchesNothingWhenTheValueIsNotThere)
{
    XpTiffTagManager tags;
    tags.Clear();
    XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd.SetAscii(274, "1");
    ifd.SetAscii(306, "2009:03:07 08:05:9");
    std::string bytes = Written(tags);
    const std::string before = bytes;
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    uint32_t rating = 2;
    EXPECT_EQ(XpTiffTagManager::SetOrientationInPlace(&file, 0, 1, false), XpErrImageTagMissing);
    EXPECT_EQ(XpTiffTagManager::SetDateTimeInPlace(&file, 0, XpDateTime::GetCurrentTime(), false),
              XpErrImageTagMissing);
    EXPECT_EQ(XpTiffTagManager::SetDateTimeOriginalInPlace(&file, 0, XpDateTime::GetCurrentTime()), XpOK);
    EXPECT_EQ(XpTiffTagManager::SetMakerPreviewInPlace(&file, 0, 7, 8), XpOK);
    EXPECT_EQ(XpTiffTagManager::AccessRatingInPlace(&file, 0, true, &rating, true), XpErrImageTagMissing);
    EXPECT_EQ(XpTiffTagManager::SetOrientationInPlace(&file, 4, 1, false), XpErrImageUnsupported);
    EXPECT_EQ(bytes, before);
}

TEST(XpTiffTagManager, KeepsWhatDamageLeaves)
{
    XpTiffTagManager tags;
    MakePictureTags(tags, 2);
    const std::string good = Written(tags);
    struct Case
    {
        const char* name;
        size_t at;
        char byte;
        int ifds;
        int tagsOfIFD0;
    };
    const Case cases[] = {
        {"whole", 0, 'I', 2, 4},
        {"an unknown type in the third entry", 10 + 24 + 2, 14, 2, 3},
        {"a value beyond the end", 10 + 12 + 11, 0x7F, 2, 3},
        {"a directory chained to itself", 10 + 48, 8, 1, 4},
    };
    for (const Case& c : cases) {
        std::string bytes = good;
        bytes[c.at] = c.byte;
        if (c.at == 58)
            bytes.replace(58, 4, std::string("\10\0\0\0", 4));
        XpTiffTagManager read;
        ASSERT_TRUE(Load(read, bytes)) << c.name;
        EXPECT_EQ(read.GetIFDCount(), c.ifds) << c.name;
        EXPECT_EQ(read.GetIFD(0)->GetTagCount(), c.tagsOfIFD0) << c.name;
    }
    for (const char* header : {"IM*\0\10\0\0\0", "II+\0\10\0\0\0", "II*\0\x12\0\0\0"}) {
        XpTiffTagManager read;
        EXPECT_FALSE(Load(read, std::string(header, 8) + "          "));
    }
}

TEST(XpTiffTagManager, EndsOnEndlessNesting)
{
    // Each directory holds one Exif pointer to the next, 18 bytes on.
    std::string chain("II*\0\10\0\0\0", 8);
    for (uint32_t i = 0; i < 200000; ++i) {
        const uint32_t next = 8 + 18 * (i + 1);
        chain += std::string("\1\0\x69\x87\4\0\1\0\0\0", 10) +
                 std::string(reinterpret_cast<const char*>(&next), 4) + std::string(4, '\0');
    }
    XpTiffTagManager tags;
    EXPECT_TRUE(Load(tags, chain + std::string(100, '\0')));
    EXPECT_NE(tags.GetExifIFD(), nullptr);

    // Empty directories, each of which is followed by the next, 6 bytes on.
    std::string list("II*\0\10\0\0\0", 8);
    for (uint32_t next = 14; list.size() < 1'000'000; next += 6)
        list += std::string(2, '\0') + std::string(reinterpret_cast<const char*>(&next), 4);
    EXPECT_TRUE(Load(tags, list));
    EXPECT_LT(tags.GetIFDCount(), 20000) << "more take minutes";
}

TEST(XpTiffTagManager, ReadsNoMoreThanTheFileHolds)
{
    // A thousand directories that share most of their entries: the count of each is the value before it.
    constexpr uint32_t valueCount = 1000;
    const auto number = [](uint32_t value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    std::string bytes =
        std::string("II*\0\10\0\0\0\1\0\x4A\1\4\0", 14) + number(valueCount) + number(26) + number(0);
    for (uint32_t i = 1; i <= valueCount; ++i)
        bytes += number(26 + 4 * valueCount + 12 * i - 2);
    for (uint32_t i = 0; i < 65535 + valueCount; ++i)
        bytes += number((i & 0xFFFF) | 1 << 16) + number(0) + number(0xFFFFFFFF);
    struct : XpMemoryFile
    {
        XpResult Read(void* buffer, int64_t length, int64_t* count) override
        {
            readBytes += length;
            ++readCount;
            return XpMemoryFile::Read(buffer, length, count);
        }
        int64_t readBytes = 0;
        int readCount = 0;
    } file;
    ASSERT_EQ(file.Attach(bytes.data(), int64_t(bytes.size()), false), XpOK);
    XpTiffTagManager tags;
    EXPECT_TRUE(tags.Load(&file, XpTiffTagKindExif));
    EXPECT_TRUE(tags.GetIFD(0)->HasTag(330));
    EXPECT_LT(file.readBytes, 3 * file.GetSize());
    file.readBytes = 0;
    (void)XpFileExtras::Find(&file);
    EXPECT_LT(file.readBytes, 100 * file.GetSize()) << "single tags are looked for again and again";

    // Pointers to each place in the file.
    constexpr uint32_t pointerCount = 100'000;
    bytes = std::string("II*\0\10\0\0\0\1\0\x4A\1\4\0", 14) + number(pointerCount) + number(26) + number(0);
    for (uint32_t i = 1; i <= pointerCount; ++i)
        bytes += number(26 + 4 * i);
    ASSERT_EQ(file.Attach(bytes.data(), int64_t(bytes.size()), false), XpOK);
    ASSERT_EQ(file.Seek(0), XpOK);
    file.readCount = 0;
    EXPECT_TRUE(tags.Load(&file, XpTiffTagKindExif));
    EXPECT_LT(file.readCount, 20000) << "a disk needs minutes for some millions";
}

TEST(XpTiffTagManager, LeavesOutAValueThatWouldFillTheMemory)
{
    // A description of 1 GB, which takes no room on the disk, and an orientation.
    const ScratchFolder folder;
    const XpString path =
        folder.Write("a.tif", "II*\0\10\0\0\0\2\0\x0E\1\2\0\0\0\0\x40\x64\0\0\0\x12\1\3\0\1\0\0\0\6\0\0\0"sv);
    std::filesystem::resize_file(path.c_str(), uintmax_t{2} << 30);
    XpFile file(path);
    ASSERT_EQ(file.Open(XpOpenRead), XpOK);
    XpTiffTagManager tags;
    ASSERT_TRUE(tags.Load(&file, XpTiffTagKindExif));
    EXPECT_FALSE(tags.GetIFD(0)->HasTag(270));
    EXPECT_EQ(tags.GetIFD(0)->GetShort(274), 6);

    // Four values of 60 MB each, which would fill it when several files are read at once.
    std::string bytes("II*\0\10\0\0\0\4\0", 10);
    for (const char tag : {'a', 'b', 'c', 'd'})
        bytes += tag + std::string("\0\7\0\0\0\xC0\3\x64\0\0\0", 11);
    const XpString several = folder.Write("b.tif", bytes);
    std::filesystem::resize_file(several.c_str(), uintmax_t{2} << 30);
    XpFile other(several);
    ASSERT_EQ(other.Open(XpOpenRead), XpOK);
    ASSERT_TRUE(tags.Load(&other, XpTiffTagKindExif));
    EXPECT_EQ(tags.GetIFD(0)->GetTagCount(), 2);
}

TEST(XpTiffTagManager, WritesDamagedMakerNotesInTheSizeItTells)
{
    for (const int directories : {0, 1, 2}) {
        XpTiffTagManager tags;
        MakePictureTags(tags, 2);
        auto pointer = std::make_unique<XpTiffTagDataIFD>(uint16_t{37500});
        for (int i = 0; i < directories; ++i)
            pointer->AddIFD(std::make_unique<XpTiffTagIFD>())->SetLong(0x2002, 3);
        tags.GetExifIFD()->AddTag(std::move(pointer));
        const int64_t size =
            8 + tags.GetIFD(0)->GetSerializedSize(true) + tags.GetIFD(1)->GetSerializedSize(true);
        EXPECT_EQ(int64_t(Written(tags).size()), size) << directories;
    }
}

TEST(XpTiffTagManager, NamesLensesByTheirDescriptor)
{
    struct Case
    {
        std::array<uint8_t, 8> descriptor;
        const char* name;
    };
    const Case cases[] = {
        {{0x00, 0x00, 0x18, 0x00, 0x55, 0x35, 0x56, 0x00}, "18-55mm F3.5-5.6"},
        {{0x00, 0x00, 0x50, 0x00, 0x00, 0x14, 0x00, 0x00}, "50mm F1.4"},
        {{0x00, 0x00, 0x50, 0x00, 0x00, 0x14, 0x20, 0x00}, "50mm F1.4"},
        {{0x89, 0x01, 0x00, 0x00, 0x00, 0x28, 0x00, 0x24}, "C 100mm F2.8 Silent Cine Sealed Macro"},
    };
    for (const Case& c : cases) {
        XpString name;
        EXPECT_EQ(XpTiffTagManager::FormatLensName(&name, c.descriptor.data(), 8), XpOK);
        EXPECT_STREQ(name, c.name);
    }
    XpString name = "as before";
    const uint8_t nothing[8] = {};
    EXPECT_EQ(XpTiffTagManager::FormatLensName(&name, nothing, 8), XpErrImageTagMissing);
    EXPECT_STREQ(name, "as before");
}
