#include "SourceTags.h"

#include "FirstGenerationFile.h"
#include "PNX10toKT2Converter.h"
#include "RawFile.h"
#include "ScratchFolder.h"

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>

using PNXWriter::SourceTags;
using PNXWriter::TagEntry;
using TIFFTagParser::TIFFSourceAccessorMemory;

namespace {

RawFile CameraFile()
{
    RawFile file({});
    file.AddStyle("Standard");
    file.AddStyle("Vivid");
    file.MakeRewritable();
    return file;
}

bool CanRead(RawFile& file, SourceTags& tags)
{
    const std::vector<uint8_t> bytes = file.Bytes();
    TIFFSourceAccessorMemory source(bytes);
    return tags.Read(source);
}

std::string Text(const TagEntry* entry)
{
    return entry ? std::string(entry->value.begin(), std::ranges::find(entry->value, 0)) : "missing";
}

} // namespace

TEST(SourceTags, FindsAllThatAFileSaysAboutItself)
{
    RawFile file = CameraFile();
    file.exif.SetText(0xA434, "50 mm");
    SourceTags tags;
    ASSERT_TRUE(CanRead(file, tags));
    EXPECT_EQ(Text(tags.exif.Find(0xA434)), "50 mm");
    EXPECT_EQ(tags.currentVersion.Find(0x8002)->field, 1U);
    EXPECT_EQ(Text(tags.interoperability.Find(1)), "R98");
    EXPECT_EQ(tags.gps.Find(0), nullptr);
    ASSERT_EQ(tags.styles.size(), 2U);
    EXPECT_EQ(Text(tags.styles[1].Find(0x7770)), "Vivid");
}

// A tag that is copied in part is lost to all other readers.
TEST(SourceTags, KeepsValuesOfEveryType)
{
    struct Case
    {
        uint16_t type;
        size_t size;
    };
    for (const auto& [type, size] :
         {Case{1, 4}, {3, 6}, {4, 12}, {5, 24}, {7, 4}, {9, 12}, {11, 12}, {99, 4}}) {
        RawFile file = CameraFile();
        file.makerNote.SetPlace(0x9400, static_cast<TagType>(type), 3, 8);
        SourceTags tags;
        ASSERT_TRUE(CanRead(file, tags));
        EXPECT_EQ(tags.makerNote.Find(0x9400)->value.size(), size) << "type " << type;
    }
}

TEST(SourceTags, RefusesFilesThatLackATable)
{
    const std::pair<const char*, std::function<void(RawFile&)>> cases[] = {
        {"Exif", [](RawFile& file) { file.header.Remove(34665); }},
        {"maker note", [](RawFile& file) { file.exif.Remove(37500); }},
        {"interoperability", [](RawFile& file) { file.exif.Remove(40965); }},
        {"developing information", [](RawFile& file) { file.header.Remove(50740); }},
        {"current version", [](RawFile& file) { file.information.Remove(0x7240); }},
        {"private block", [](RawFile& file) { file.information.Remove(0x7200); }},
        {"raw data", [](RawFile& file) { file.header.Remove(330); }},
        {"place of the samples", [](RawFile& file) { file.raw.Remove(273); }},
        {"a value inside the file",
         [](RawFile& file) { file.exif.SetPlace(0x9400, TagType::Long, 0x7FFFFFFF, 0x7FFFFFFF); }},
    };
    for (const auto& [name, change] : cases) {
        RawFile file = CameraFile();
        change(file);
        SourceTags tags;
        EXPECT_FALSE(CanRead(file, tags)) << name;
    }
}

// The cameras have this style, and the engine develops it, but they don't write it.
TEST(SourceTags, AddsTheSunsetStyleOfSomeCameras)
{
    struct Case
    {
        int model;
        int written;
        size_t expected;
    };
    for (const auto& [model, written, expected] :
         {Case{259, 7, 8}, {261, 7, 8}, {259, 6, 6}, {258, 7, 7}, {258, 13, 14}, {263, 7, 7}}) {
        RawFileOptions options;
        options.modelId = model;
        RawFile file(options);
        for (int i = 0; i < written; ++i)
            file.AddStyle("BW");
        file.MakeRewritable();
        SourceTags tags;
        ASSERT_TRUE(CanRead(file, tags));
        ASSERT_EQ(tags.styles.size(), expected) << "model " << model << " with " << written << " styles";
        EXPECT_EQ(Text(tags.styles.back().Find(0x7770)),
                  expected > static_cast<size_t>(written) ? "Sunset" : "BW");
        EXPECT_EQ(tags.styles.back().entries.size(), tags.styles.front().entries.size());
    }
}

TEST(SourceTags, ReadsConvertedFiles)
{
    const ScratchFolder folder;
    const XpString source = folder / "old.pnx";
    const XpString converted = folder / "new.kt2";
    ASSERT_TRUE(FirstGenerationFile().Save(source.c_str()));
    FILE* file = fopen(source.c_str(), "rb");
    ASSERT_EQ(quor_velmic::PNX10toKT2Converter().Convert(file, converted.c_str()), 0);
    fclose(file);

    const std::string bytes = ReadWholeFile(converted.c_str());
    TIFFSourceAccessorMemory accessor({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    SourceTags tags;
    ASSERT_TRUE(tags.Read(accessor));
    EXPECT_EQ(Text(tags.ifd0.Find(272)), "KPRX-B200");
    EXPECT_EQ(tags.raw.Find(279)->field, 20279808U);
    ASSERT_EQ(tags.styles.size(), 1U);
    EXPECT_EQ(Text(tags.styles[0].Find(0x7770)), "None");
}

// Saving asks the file for every one of its places and lengths.
TEST(SourceTags, SurvivesFalsePlacesAndLengths)
{
    const std::vector<uint8_t> good = CameraFile().Bytes();
    for (size_t place = 8; place < std::min<size_t>(good.size(), 6000); place += 2)
        for (const uint8_t value : {0xFF, 0x10}) {
            std::vector<uint8_t> bytes = good;
            std::fill_n(bytes.begin() + static_cast<ptrdiff_t>(place), 4, value);
            TIFFSourceAccessorMemory source(bytes);
            SourceTags tags;
            EXPECT_TRUE(!tags.Read(source) || tags.raw.Find(273));
        }
}
