#include "OpenImage.h"

#include "FirstGenerationFile.h"
#include "MemoryFile.h"
#include "OpenTags.h"
#include "Property.h"
#include "RawFile.h"
#include "TIFFSourceAccessorDecrypted.h"
#include "VmPNX.h"

#include <algorithm>
#include <functional>
#include <gmock/gmock.h>

using namespace quor_velmic;
using testing::ElementsAre;

namespace {

RawFile MakeRaw(int formatVersion, int modelId = 320, bool bigEndian = false)
{
    RawFileOptions options;
    options.formatVersion = formatVersion;
    options.modelId = modelId;
    options.bigEndian = bigEndian;
    return RawFile(options);
}

struct Opened
{
    explicit Opened(RawFile raw) : Opened(raw.Bytes()) {}
    explicit Opened(std::vector<uint8_t> bytes) : file(std::move(bytes))
    {
        code = OpenImage(image, file.Get(), 0x1000);
    }
    const VmPNX& Raw() const { return dynamic_cast<const VmPNX&>(*image); }

    MemoryFile file;
    std::unique_ptr<IVmImage> image;
    error code;
};

using Change = std::function<void(RawFile&)>;

} // namespace

TEST(OpenImage, OpensRawFilesOfEveryFormat)
{
    struct Case
    {
        int formatVersion;
        bool isBigEndian;
        bool isAsShotAvailable;
    };
    const Case cases[] = {
        {0x3210, false, true},  {0x3220, false, true}, {0x3230, false, true},  {0x3230, true, true},
        {0x3200, false, false}, {0x3FFF, true, false}, {0x2100, false, false}, {0, false, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.formatVersion);
        const Opened opened(MakeRaw(c.formatVersion, 320, c.isBigEndian));
        ASSERT_EQ(opened.code, 0);
        IVmImage& image = *opened.image;
        EXPECT_EQ(image.GetFormatVersion(), c.formatVersion);
        EXPECT_EQ(image.GetWidth(), 64);
        EXPECT_EQ(image.GetCropRect(), VmRectT<int>(0, 0, 63, 47));
        EXPECT_EQ(image.GetColorSpace(), XpColorSpaceAdobeRgb);
        EXPECT_EQ(image.IsColorModeAvailable(1), c.isAsShotAvailable);
        const Property* record = image.GetProperty(1);
        ASSERT_TRUE(record);
        EXPECT_EQ(record->m_level7311, 256);
        EXPECT_EQ(record->m_toneCurve2[255], 1020);
        EXPECT_THAT(record->m_tag7801, ElementsAre(19, 38, 7));

        ASSERT_EQ(image.Load(opened.file.Get()), 0);
        EXPECT_EQ(image.GetSourcePlanar()->GetRow(47)[63], 4096);
    }
}

TEST(OpenImage, TakesThePictureAreaInsideThePlane)
{
    struct Case
    {
        int modelId;
        std::vector<int64_t> stored;
        VmRectT<int> crop; // empty: refused
    };
    const VmRectT<int> refused(0, 0, -1, -1);
    const Case cases[] = {
        {320, {4, 6, 60, 40}, {4, 6, 59, 39}}, {320, {0, 0, 64, 49}, {0, 0, 63, 47}},
        {320, {0, 0, 64, 50}, refused},        {320, {8, 8, 400, 40}, {8, 8, 63, 39}},
        {320, {60, 0, 64, 40}, refused},       {320, {70, 0, 90, 40}, refused},
        {2, {0, 0, 64, 48}, {16, 8, 63, 47}},
    };
    for (const Case& c : cases) {
        RawFile raw = MakeRaw(0x3210, c.modelId);
        raw.camera.Set(0x74C3, TagType::Short, c.stored);
        const Opened opened(std::move(raw));
        SCOPED_TRACE(testing::PrintToString(c.stored));
        ASSERT_EQ(opened.code, c.crop.IsEmpty() ? 4 : 0);
        if (opened.image) {
            EXPECT_EQ(opened.image->GetCropRect(), c.crop);
        }
    }
}

TEST(OpenImage, ReadsHowThePictureWasTaken)
{
    RawFile raw = MakeRaw(0x3230, 259);
    raw.header.Set(274, TagType::Short, {6});
    raw.exif.Set(0x9209, TagType::Short, {1});
    raw.exif.Set(0x8827, TagType::Short, {6400});
    raw.raw.Set(33422, TagType::Byte, {0, 1, 1, 2});
    raw.makerNote.Set(0xB02C, TagType::Long, {1064, 1600});
    raw.makerNote.SetText(0xB020, "vivid");
    raw.AddStyle("Vivid").Set(0x7801, TagType::SShort, {20, 36, 8});
    raw.AddStyle("BW");
    raw.AddLens({});
    const Opened opened(std::move(raw));
    ASSERT_EQ(opened.code, 0);
    const VmPNX& image = opened.Raw();
    EXPECT_EQ(image.GetRotation(), 3);
    EXPECT_EQ(image.GetPreviewWidth(), 1600);
    EXPECT_EQ(image.GetPreviewHeight(), 1064);
    EXPECT_EQ(image.GetDefaultColorMode(), 4);
    EXPECT_EQ(image.m_cameraClass, 4);

    const Property* vivid = image.GetProperty(4);
    ASSERT_TRUE(vivid);
    EXPECT_THAT(vivid->m_tag7801, ElementsAre(20, 36, 8));
    EXPECT_THAT(vivid->m_colorMatrix, ElementsAre(1024, 0, 0, 0, 1024, 0, 0, 0, 1024)) << "shared by all";
    EXPECT_THAT(vivid->m_cfaPattern, ElementsAre(0, 1, 1, 2));
    EXPECT_EQ(vivid->m_exifIso, 6400);
    EXPECT_EQ(vivid->m_exifFlash, 1);
    EXPECT_EQ(vivid->m_distortionCount, 16);
    EXPECT_EQ(image.GetProperty(16)->m_styleMode, 16);
    EXPECT_EQ(image.GetProperty(3), nullptr);

    // This model has a "Sunset" that its files leave out.
    ASSERT_EQ(image.GetPropertyCount(), 3);
    EXPECT_THAT(image.GetProperty(13)->m_cameraGains, ElementsAre(2120, 1024, 1024, 1408));
}

TEST(OpenImage, RefusesWhatCannotBeDeveloped)
{
    struct Case
    {
        const char* name;
        Change change;
    };
    const Case cases[] = {
        {"no maker note", [](RawFile& raw) { raw.exif.Remove(37500); }},
        {"no raw directory", [](RawFile& raw) { raw.header.Remove(330); }},
        {"no developing information", [](RawFile& raw) { raw.header.Remove(50740); }},
        {"block in the clear", [](RawFile& raw) { raw.information.Set(0x7220, TagType::Short, {0}); }},
        {"another key",
         [](RawFile& raw) {
             raw.information.Set(0x7221, TagType::Undefined, {1, 2, 3, 4});
         }},
        {"no picture area", [](RawFile& raw) { raw.camera.Remove(0x74C3); }},
        {"a style nobody knows", [](RawFile& raw) { raw.AddStyle("Standart"); }},
        {"fifteen styles",
         [](RawFile& raw) {
             for (int i = 0; i < 15; ++i)
                 raw.AddStyle("Standard");
         }},
    };
    for (const Case& c : cases) {
        RawFile raw = MakeRaw(0x3210);
        c.change(raw);
        const Opened opened(std::move(raw));
        EXPECT_EQ(opened.code, 4) << c.name;
        EXPECT_FALSE(opened.image) << c.name;
    }

    std::unique_ptr<IVmImage> image;
    EXPECT_EQ(OpenImage(image, nullptr, 0x1000), 6);
    EXPECT_EQ(OpenImage(image, Opened(MakeRaw(0x3210)).file.Get(), 0x4000), 4);
}

TEST(OpenImage, SurvivesDamagedFiles)
{
    RawFile raw = MakeRaw(0x3230);
    raw.AddStyle("Standard");
    raw.AddLens({});
    raw.AddRangeAdjustment(RangeAdjustment::Automatic);
    raw.AddVersion("One", "2011:02:03 09:05:07").Set(0x9000, TagType::Short, {0, 200, 511});
    raw.AddVersion("Two", "2011:02:03 09:05:08").Set(0x9004, TagType::Short, {0, 300, 511});
    const std::vector<uint8_t> whole = raw.Bytes();

    const auto tryToOpen = [](std::vector<uint8_t> bytes) {
        Opened opened(std::move(bytes));
        if (opened.image && opened.image->Load(opened.file.Get()) == 0) {
            EXPECT_LT(opened.image->GetCropRect().bottom, opened.image->GetSourcePlanar()->height);
        }
        ReadCurrentVersion(opened.file.Get());
    };
    for (size_t length = 1; length < whole.size(); length += 23)
        tryToOpen({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)});
    // The cipher is an exclusive or, so this flips single bytes of the plain block too.
    for (size_t place = 0; place < whole.size(); place += 11) {
        std::vector<uint8_t> damaged = whole;
        damaged[place] ^= place % 2 ? 0xFF : 0x80;
        tryToOpen(std::move(damaged));
    }
}

TEST(OpenImage, TakesNoMemoryForPlanesThatTheFileCannotFill)
{
    RawFile raw = MakeRaw(0x3210);
    // So large that asking for the memory would give another result.
    raw.raw.Set(256, TagType::Long, {40000});
    raw.raw.Set(257, TagType::Long, {30000});
    const Opened opened(std::move(raw));
    ASSERT_EQ(opened.code, 0);
    EXPECT_EQ(opened.image->Load(opened.file.Get()), 4);
    EXPECT_EQ(opened.image->GetSourcePlanar()->width, 0);
}

TEST(OpenImage, DeciphersNoGigabytesOfHoles)
{
    struct EndlessFile : TIFFTagParser::ITIFFSourceAccessor
    {
        bool Read(void*, uint64_t, size_t length) override
        {
            longestPart = std::max(longestPart, length);
            return true;
        }
        size_t longestPart = 0;
    } file;
    TagSet information;
    information.Set(0x7200, TagType::Long, {8});
    information.Set(0x7201, TagType::Long, {100 << 20});
    information.Set(0x7220, TagType::Short, {1});
    EXPECT_TRUE(TIFFSourceAccessorDecrypted::Open(file, OpenTags(information)));
    EXPECT_LE(file.longestPart, 64u << 20);
}

TEST(OpenImage, MakesTwoVersionsWhenTheFileHasFewer)
{
    RawFile raw = MakeRaw(0x3230);
    raw.exif.SetText(0x9003, "2011:02:03 09:05:07");
    raw.camera.Set(0x78A0, TagType::Short, {0});
    raw.camera.Set(0x78A1, TagType::Short, {1});
    raw.AddRangeAdjustment(RangeAdjustment::Manual, 40);
    raw.AddLens({});
    raw.AddVersion("Only one", "");
    const Opened opened(std::move(raw));
    ASSERT_EQ(opened.code, 0);
    IVmImage& image = *opened.image;
    ASSERT_EQ(image.GetVersionCount(), 2);
    EXPECT_EQ(image.GetCurrentVersion(), 1);

    const VmUserParameter& camera = *image.GetVersion(0);
    EXPECT_EQ(camera.date, "2011:02:03 09:05:07");
    EXPECT_EQ(camera.name, camera.date);
    EXPECT_EQ(camera.ColorModeByNum, 1);
    EXPECT_EQ(camera.WhiteBalanceMode, 1);
    EXPECT_EQ(camera.enableNR, 1);
    EXPECT_EQ(camera.enableKVD, 2);
    EXPECT_EQ(camera.KVDAnkle, 40);
    EXPECT_EQ(camera.DistortionCorrection, -1);

    const VmUserParameter& copy = *image.GetVersion(1);
    EXPECT_EQ(copy.KVDAnkle, 40);
    EXPECT_EQ(copy.date.size(), 19u);
    EXPECT_NE(copy.date, camera.date);
    EXPECT_EQ(copy.name, copy.date);
}

TEST(OpenImage, ReadsStoredVersions)
{
    struct Case
    {
        int stored;
        int current;
    };
    for (const Case& c : {Case{1, 1}, Case{0, 0}, Case{7, 2}, Case{-2, 2}}) {
        RawFile raw = MakeRaw(0x3230, 320, c.stored == 1);
        raw.AddVersion("First", "2011:02:03 09:05:07");
        TagSet& edited = raw.AddVersion("Edited", "2011:02:03 09:05:08");
        edited.Set(0x8018, TagType::SLong, {-150});
        edited.Set(0x8021, TagType::Short, {10, 20, 30, 40});
        edited.Set(0x8031, TagType::Short, {25});
        edited.Remove(0xD101);
        raw.AddVersion("A name that is longer than 19 characters", "");
        raw.currentVersion = c.stored;
        const Opened opened(std::move(raw));
        ASSERT_EQ(opened.code, 0);
        ASSERT_EQ(opened.image->GetVersionCount(), 3);
        EXPECT_EQ(opened.image->GetCurrentVersion(), c.current);

        const VmUserParameter& version = *opened.image->GetVersion(1);
        EXPECT_EQ(version.name, "Edited");
        EXPECT_EQ(version.date, "");
        EXPECT_EQ(version.Exposure, -150);
        EXPECT_EQ(version.GrayPointY1, 40);
        int radius, central, peripheral;
        version.shadingCorrection.Get(&radius, &central, &peripheral);
        EXPECT_EQ(radius, 80);
        EXPECT_EQ(central, 25);
        EXPECT_EQ(opened.image->GetVersion(2)->name, "");

        const auto current = ReadCurrentVersion(opened.file.Get());
        ASSERT_EQ(current != nullptr, c.stored == c.current);
        if (current) {
            EXPECT_EQ(current->Exposure, c.stored == 1 ? -150 : 0);
        }
    }
    EXPECT_FALSE(ReadCurrentVersion(Opened(MakeRaw(0x3230)).file.Get()));
    EXPECT_FALSE(ReadCurrentVersion(nullptr));
}

TEST(OpenImage, KeepsTheEndsOfStoredCurves)
{
    struct Case
    {
        std::vector<int64_t> x;
        std::vector<int64_t> y;
        std::vector<VmCurvePoint> points;
    };
    const auto at = [](int x, int y) { return VmCurvePoint{x / 511.0, y / 511.0}; };
    const Case cases[] = {
        {{128, 384}, {100, 400}, {at(128, 100), at(384, 400)}},
        {{0, 128, 384}, {20, 100, 400}, {at(0, 20), at(128, 100), at(384, 400)}},
        {{0, 128, 511}, {0, 100, 500}, {at(0, 0), at(128, 100), at(511, 500)}},
        {{0, 128, 384, 511}, {0, 100, 512}, {at(0, 0), at(128, 100)}},
        {{0, 900, 511}, {0, 100, 511}, {at(0, 0), at(511, 511)}},
        {{128}, {100}, {at(0, 0), at(128, 100)}},
        {{0}, {20}, {at(0, 20), at(511, 511)}},
        {{511}, {400}, {at(0, 0), at(511, 400)}},
        // Steep curves used to be saved like this.
        {{0, 0, 256, 256, 257, 511},
         {0, 9, 10, 400, 410, 511},
         {at(0, 0), at(0, 9), at(256, 10), at(256, 400), at(257, 410), at(511, 511)}},
    };
    for (const Case& c : cases) {
        RawFile raw = MakeRaw(0x3230);
        raw.AddVersion("", "");
        TagSet& version = raw.AddVersion("", "");
        version.Set(0x9002, TagType::Short, c.x);
        version.Set(0x9006, TagType::Short, c.y);
        const Opened opened(std::move(raw));
        ASSERT_EQ(opened.code, 0);
        EXPECT_EQ(opened.image->GetVersion(1)->toneCurves[2].GetPoints(), c.points)
            << testing::PrintToString(c.x);
        EXPECT_TRUE(opened.image->GetVersion(1)->toneCurves[0].IsIdentity());
    }
}

TEST(OpenImage, ConvertsFirstGenerationFiles)
{
    FirstGenerationFile source;
    source.sensorData = EncodeScene([](int row, int column) { return (row + column) % 4096; });
    const Opened opened(source.Bytes());
    ASSERT_EQ(opened.code, 0);
    EXPECT_EQ(opened.image->GetFormatVersion(), 0x3100);
    EXPECT_GT(opened.image->GetPropertyCount(), 0);
    ASSERT_EQ(opened.image->Load(opened.file.Get()), 0);
    EXPECT_FALSE(opened.Raw().m_convertedFile);
    const VmPlanar& plane = *opened.image->GetSourcePlanar();
    EXPECT_EQ(plane.GetRow(100)[301] - plane.GetRow(100)[300],
              plane.GetRow(100)[303] - plane.GetRow(100)[302]);

    source.sensorData.resize(source.sensorData.size() / 2);
    const Opened cut(source.Bytes());
    ASSERT_EQ(cut.code, 0);
    EXPECT_EQ(cut.image->Load(cut.file.Get()), VmErrorIncomplete);
}
