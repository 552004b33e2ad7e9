#include "CPNXWriter.h"

#include "FirstGenerationFile.h"
#include "OpenedFile.h"
#include "PXDecoder.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "SingleSettings.h"
#include "TIFFTagParser.h"
#include "VmEngine.h"
#include "XpFile.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoKTF_RAW.h"
#include "XpImageProperty.h"

#include <algorithm>
#include <ios>
#include <thread>

using namespace quor_velmic;

namespace {

class SavedRawFile : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(InitializeEngine(), 0); }
    static void TearDownTestSuite() { TerminateEngine(); }

    const ScratchFolder m_folder;
};

class SavedRawFileThreads : public SavedRawFile
{
};

// Every setting that a user can make, each with a value of its own.
VmUserParameter ChangedSettings(int seed)
{
    VmUserParameter settings;
    settings.EffectMode = ++seed;
    for (const auto setting : singleSettings)
        settings.*setting = ++seed;
    for (auto place : {&VmUserParameter::GrayPointX0, &VmUserParameter::GrayPointY0,
                       &VmUserParameter::GrayPointX1, &VmUserParameter::GrayPointY1})
        settings.*place = 5000 + ++seed;
    settings.ColorModeByNum = VmColorModeVivid;
    settings.TemperatureAdjust = -seed;
    settings.Exposure = -300;
    settings.shadingCorrection.Set(70, -30, 40 + seed);
    for (VmToneCurve& curve : settings.toneCurves)
        for (int i = 0; i < 4; ++i)
            curve.AddPoint({(100 + 77 * i + ++seed) / 511.0, (5 + 99 * i + seed) / 511.0});
    settings.name = "Abend " + std::to_string(seed);
    settings.date = "2024:09:21 17:42:08";
    return settings;
}

void ExpectEqual(const VmUserParameter& a, const VmUserParameter& b)
{
    EXPECT_EQ(a.EffectMode, b.EffectMode);
    for (size_t i = 0; i < std::size(singleSettings); ++i)
        EXPECT_EQ(a.*singleSettings[i], b.*singleSettings[i]) << "the setting in place " << i;
    EXPECT_EQ(a.shadingCorrection.GetFactor(0.5), b.shadingCorrection.GetFactor(0.5));
    EXPECT_EQ(a.shadingCorrection.GetFactor(1), b.shadingCorrection.GetFactor(1));
    for (size_t i = 0; i < a.toneCurves.size(); ++i)
        EXPECT_EQ(a.toneCurves[i].GetPoints(), b.toneCurves[i].GetPoints());
    EXPECT_EQ(a.name, b.name);
    EXPECT_EQ(a.date, b.date);
}

void ExpectEqualVersions(VmPNX& a, VmPNX& b)
{
    ASSERT_EQ(a.GetVersionCount(), b.GetVersionCount());
    EXPECT_EQ(a.GetCurrentVersion(), b.GetCurrentVersion());
    for (int i = 0; i < a.GetVersionCount(); ++i) {
        SCOPED_TRACE("version " + std::to_string(i));
        ExpectEqual(*a.GetVersion(i), *b.GetVersion(i));
    }
}

// The stored samples, byte for byte.
std::string SamplesOf(const XpString& path, const VmPNX& image)
{
    return ReadWholeFile(path).substr(image.GetRawOffset(), image.GetRawLength());
}

int LargestDifference(VmPNX& a, VmPNX& b, VmUserParameter settings)
{
    const auto develop = [&settings](VmPNX& image) {
        const auto crop = image.GetCropRect();
        return *PNXWriter::DevelopPreview(image, settings, {crop.GetWidth(), crop.GetHeight()},
                                          [](double) { return true; });
    };
    const PNXWriter::PXPixmapT first = develop(a);
    const PNXWriter::PXPixmapT second = develop(b);
    int largest = 0;
    for (int y = 0; y < first.GetHeight(); ++y)
        for (int x = 0; x < 4 * first.GetWidth(); ++x)
            largest = std::max(largest, std::abs(first.GetRow(y)[x] - second.GetRow(y)[x]));
    return largest;
}

// What a file says about itself, without the engine's understanding of it.
PNXWriter::SourceTags TagsOf(const XpString& path)
{
    const FileHandle file(fopen(path, "rb"));
    TIFFTagParser::TIFFSourceAccessorFILE source(file.get());
    PNXWriter::SourceTags tags;
    EXPECT_TRUE(tags.Read(source));
    return tags;
}

std::string Text(const PNXWriter::TagTable& table, uint16_t tag)
{
    const PNXWriter::TagEntry* entry = table.Find(tag);
    return entry ? std::string(entry->value.begin(), std::ranges::find(entry->value, 0)) : "";
}

void ExpectEqualEntry(const PNXWriter::TagTable& a, const PNXWriter::TagTable& b, uint16_t tag)
{
    const PNXWriter::TagEntry* first = a.Find(tag);
    const PNXWriter::TagEntry* second = b.Find(tag);
    ASSERT_TRUE(first && second) << tag;
    EXPECT_EQ(first->type, second->type) << tag;
    EXPECT_EQ(first->count, second->count) << tag;
    EXPECT_EQ(first->value, second->value) << tag;
}

// Soft colours, which all corrections of colour touch.
int Colours(int row, int column)
{
    const int grey = 200 + row / 256 * 180;
    const int place = row % 2 * 2 + column % 2;
    const int red = grey * (70 + column / 64) / 200;
    const int blue = grey * (130 - row / 64) / 150;
    return 128 + (place == 1 ? red : place == 2 ? blue : grey);
}

// The place of a version's own preview.
uint32_t PreviewPlace(const XpString& path, uint32_t version)
{
    const FileHandle file(fopen(path, "rb"));
    TIFFTagParser::TIFFSourceAccessorFILE source(file.get());
    TIFFTagParser::TIFF tiff(source);
    const uint32_t directory = tiff.OpenIFD(tiff.OpenFirstIFD().GetOffset(50740)).GetLong(0x7241);
    const uint32_t place = directory + tiff.OpenIFD(directory, directory).GetLong(0xD001, version);
    return place + tiff.OpenIFD(place).GetLong(513);
}

int GreyAt(const XpImageIo::Picture& picture, double x, double y)
{
    const int column = static_cast<int>(x * (picture->width - 1));
    return picture->Row(static_cast<int>(y * (picture->height - 1)))[4 * column + 1];
}

} // namespace

TEST_F(SavedRawFile, KeepsAllOfAFirstGenerationFileThroughTwoSaves)
{
    const XpString path = m_folder / "old.pnx";
    FirstGenerationFile file;
    file.sensorData = EncodeScene(Colours);
    file.owner = "Ada L.";
    ASSERT_TRUE(SaveBytes(path.c_str(), WithMovedDirectory(file.Bytes())));

    const OpenedFile first(path);
    ASSERT_EQ(first.Image().AddVersion({}), 0);
    *first.Image().GetVersion(2) = ChangedSettings(10); // also what AddVersion would change
    first.Image().SetCurrentVersion(2);
    ASSERT_EQ(first.SaveTo(path), 0);

    const OpenedFile second(path);
    ExpectEqualVersions(second.Image(), first.Image());
    const std::string samples = SamplesOf(path, second.Image());
    ASSERT_EQ(second.SaveTo(path), 0);

    const OpenedFile third(path);
    ExpectEqualVersions(third.Image(), first.Image());
    EXPECT_EQ(SamplesOf(path, third.Image()), samples);
    EXPECT_EQ(LargestDifference(first.Image(), third.Image(), *first.Image().GetVersion(0)), 0);
    const PNXWriter::SourceTags tags = TagsOf(path);
    EXPECT_EQ(Text(tags.ifd0, 270), "TEST IMAGE DESCRIPTION");
    EXPECT_EQ(Text(tags.ifd0, 315), "Ada L.");
    EXPECT_EQ(Text(tags.exif, 0x9286), "Ada L.");
    EXPECT_EQ(tags.exif.Find(0xA002)->field, 3880U) << "the width of the picture";

    // The document that is still open may be saved again, too.
    ASSERT_EQ(first.SaveTo(path), 0);
    EXPECT_EQ(SamplesOf(path, OpenedFile(path).Image()), samples);
    EXPECT_EQ(m_folder.List(), "old.pnx ");
    XpImageProperty property;
    ASSERT_TRUE(property.Open(path));
    EXPECT_EQ(property.GetImageSize(false), (XpSize{3872, 2592}));
}

TEST_F(SavedRawFile, KeepsTheLookOfEveryFormatAndStyle)
{
    struct Case
    {
        int formatVersion;
        int modelId;
        int savedAs;
    };
    const Case cases[] = {
        {0x3230, 320, 0x3230}, {0x3220, 294, 0x3220}, {0x3210, 297, 0x3210}, {0x3210, 259, 0x3210},
        {0x3200, 259, 0x3210}, {0x3200, 260, 0x3210}, {0x3FFF, 320, 0x3230},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.formatVersion << " model " << std::dec << c.modelId);
        RawFileOptions options;
        options.formatVersion = c.formatVersion;
        options.modelId = c.modelId;
        for (int i = 0; i < options.width * options.height; ++i)
            options.mosaic.push_back(static_cast<uint16_t>(2000 + i * 3 + i % 7 * 300));
        RawFile raw(options);
        raw.AddStyle("Sepia");
        raw.AddStyle("BW");
        raw.AddStyle("Vivid").Set(0x7842, TagType::SShort, {-100, -200, -300, -400, 500, 600, 700, 800});
        raw.camera.Set(0x74C4, TagType::Short, {c.modelId == 260 ? 3 : 0});
        raw.camera.Set(0x74C5, TagType::SShort, {-30, 20});
        raw.camera.Set(0x7882, TagType::SShort, {9000});
        raw.AddWhiteBalancePresets();
        // The engine corrects the white balance of flash pictures by this firmware.
        raw.header.SetText(305, "MVT-D51Q v1.00");
        raw.exif.Set(0x9209, TagType::Short, {1});
        raw.AddRangeAdjustment(RangeAdjustment::Manual, 50);
        raw.AddChromaNoiseReduction();
        if (c.savedAs == 0x3230)
            raw.AddLens({.red = std::vector<int64_t>(16, 3000)});
        raw.MakeRewritable();
        raw.makerNote.SetText(0xB020, "Vivid");
        const XpString path = m_folder / "a.pnx";
        ASSERT_TRUE(raw.Save(path.c_str()));

        const OpenedFile before(path);
        ASSERT_EQ(before.SaveTo(path), 0);
        const OpenedFile after(path);
        EXPECT_EQ(after.Image().GetFormatVersion(), c.savedAs);
        for (const int mode : {VmColorModeAsShot, VmColorModeVivid, VmColorModeBW, VmColorModeSepia}) {
            VmUserParameter settings;
            settings.ColorModeByNum = mode;
            settings.WhiteBalanceMode = mode == VmColorModeVivid ? 5 : 1;
            settings.enableNR = 1;
            settings.enableKVD = mode == VmColorModeAsShot ? 2 : 1;
            settings.KVDAnkle = 40;
            settings.DistortionCorrection = 1;
            EXPECT_EQ(LargestDifference(before.Image(), after.Image(), settings), 0) << "mode " << mode;
        }
    }
}

// Cameras leave out what others write, and old ones write what the engine does not heed.
TEST_F(SavedRawFile, KeepsThePictureOfUnusualFiles)
{
    struct Case
    {
        const char* name;
        int formatVersion;
        void (*change)(RawFile&);
    };
    const Case cases[] = {
        {"no byte order of the samples", 0x3210, [](RawFile& raw) { raw.raw.Remove(0x7001); }},
        {"no colours of the sensor", 0x3210, [](RawFile& raw) { raw.raw.Remove(33422); }},
        {"packing that old formats don't have", 0x2100,
         [](RawFile& raw) {
             raw.raw.Set(259, TagType::Short, {32767});
             raw.raw.Set(0x7000, TagType::Short, {1});
         }},
        {"length that old formats don't need", 0x2100,
         [](RawFile& raw) { raw.raw.Set(279, TagType::Long, {0}); }},
        {"lens data", 0x3210,
         [](RawFile& raw) {
             raw.AddLens({.green = std::vector<int64_t>(16, 3000), .red = std::vector<int64_t>(16, 30000)});
         }},
        {"lens data in an old format", 0x3200,
         [](RawFile& raw) {
             raw.AddLens({.green = std::vector<int64_t>(16, 3000), .red = std::vector<int64_t>(16, 30000)});
         }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        RawFileOptions options;
        options.formatVersion = c.formatVersion;
        // These samples make a picture in either byte order.
        for (int i = 0; i < options.width * options.height; ++i)
            options.mosaic.push_back(static_cast<uint16_t>(0x1020 + i / options.width % 16 * 0xFF));
        RawFile raw(options);
        c.change(raw);
        raw.MakeRewritable();
        const XpString path = m_folder / "a.pnx";
        ASSERT_TRUE(raw.Save(path.c_str()));
        const OpenedFile before(path);
        ASSERT_EQ(before.SaveTo(path), 0);
        const OpenedFile after(path);
        VmUserParameter settings = *before.Image().GetVersion(0);
        settings.DistortionCorrection = 1;
        EXPECT_EQ(LargestDifference(before.Image(), after.Image(), settings), 0);
    }
}

TEST_F(SavedRawFile, ShowsTheVersionsInPreviews)
{
    // A dark picture in a bright frame: the frame shows what was cut off.
    RawFileOptions options;
    options.width = 960;
    options.height = 640;
    for (int y = 0; y < options.height; ++y)
        for (int x = 0; x < options.width; ++x)
            options.mosaic.push_back(x < 24 || x >= 936 || y < 24 || y >= 616 ? 12000 : 3000);
    struct Case
    {
        XpSize size;
        bool hasSides;
        bool hasTop;
    };
    const Case cases[] = {
        {{1616, 1080}, true, true},
        {{1920, 1080}, true, false},
        {{1600, 1200}, false, true},
        {{1080, 1080}, false, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.size.w);
        RawFile raw(options);
        raw.MakeRewritable();
        raw.makerNote.Set(0xB02C, TagType::Long, {c.size.h, c.size.w});
        const XpString path = m_folder / "a.kt2";
        ASSERT_TRUE(raw.Save(path.c_str()));
        const OpenedFile file(path);
        file.Image().GetVersion(0)->Exposure = 300;
        file.Image().GetVersion(1)->Exposure = -300;
        file.Image().SetCurrentVersion(1);
        ASSERT_EQ(file.SaveTo(path), 0);

        XpImageIoKTF_RAW codec(XpFileTypeKT2);
        const auto preview = codec.Load(path, 1, nullptr, false, true);
        const auto thumbnail = codec.LoadThumbnail(path);
        XpImageIoJpeg jpeg;
        XpFile saved(path);
        ASSERT_EQ(saved.Open(XpOpenRead), XpOK);
        const auto bright = jpeg.Load(&saved, PreviewPlace(path, 0), 1, nullptr, false, false);
        const auto dark = jpeg.Load(&saved, PreviewPlace(path, 1), 1, nullptr, false, false);
        ASSERT_TRUE(preview && thumbnail && bright && dark);

        EXPECT_EQ(preview->width, c.size.w);
        EXPECT_EQ(dark->height, c.size.h);
        const int middle = GreyAt(preview, 0.5, 0.5);
        EXPECT_NEAR(GreyAt(dark, 0.5, 0.5), middle, 2);
        EXPECT_NEAR(GreyAt(thumbnail, 0.5, 0.5), middle, 2);
        EXPECT_GT(GreyAt(bright, 0.5, 0.5), middle + 50);
        EXPECT_EQ(GreyAt(preview, 0.005, 0.5) > middle + 50, c.hasSides);
        EXPECT_EQ(GreyAt(preview, 0.5, 0.005) > middle + 50, c.hasTop);
    }
}

// Pictures are made smaller tile by tile, where their area allows it.
TEST_F(SavedRawFile, ShrinksPreviewsAsOnePicture)
{
    const std::vector<int64_t> areas[] = {
        {0, 0, 1200, 800}, {4, 8, 1191, 795}, {6, 4, 1200, 800}, {3, 5, 1200, 800}};
    for (const auto& area : areas) {
        RawFile raw(MakeVariedOptions(1200, 800));
        raw.camera.Set(0x74C3, TagType::Short, area);
        const XpString path = m_folder / "a.pnx";
        ASSERT_TRUE(raw.Save(path.c_str()));
        const OpenedFile file(path);
        const auto crop = file.Image().GetCropRect();
        const auto develop = [&](int width, int height) {
            return *PNXWriter::DevelopPreview(file.Image(), *file.Image().GetVersion(0), {width, height},
                                              [](double) { return true; });
        };
        for (const auto& [width, height] : {std::pair(500, 350), {270, 170}, {160, 120}, {1100, 180}}) {
            PNXWriter::PXPixmapT whole = develop(crop.GetWidth(), crop.GetHeight());
            whole.Resize(width, height);
            const PNXWriter::PXPixmapT preview = develop(width, height);
            for (int y = 0; y < height; ++y)
                ASSERT_TRUE(std::equal(whole.GetRow(y), whole.GetRow(y) + 4 * width, preview.GetRow(y)))
                    << crop.left << ": " << width << " x " << height << ", row " << y;
        }
    }
}

TEST_F(SavedRawFile, KeepsThePreviewsOfVersionsThatHaveNotChanged)
{
    RawFile raw({});
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {96, 128});
    const XpString path = m_folder / "a.pnx";
    ASSERT_TRUE(raw.Save(path.c_str()));
    const auto save = [&](const std::function<void(VmPNX&)>& change) {
        const OpenedFile file(path);
        change(file.Image());
        ASSERT_EQ(file.SaveTo(path), 0);
    };
    save([](VmPNX& image) { image.GetVersion(1)->Exposure = 300; });

    // A mark in the preview's header shows whether a save has kept it or made a new one.
    constexpr char mark = 77;
    const size_t place = PreviewPlace(path, 0) + 12;
    std::string bytes = ReadWholeFile(path);
    bytes[place] = mark;
    m_folder.Write("a.pnx", bytes);
    const auto hasMark = [&](uint32_t version) {
        return ReadWholeFile(path)[PreviewPlace(path, version) + 12] == mark;
    };
    save([](VmPNX& image) {
        VmUserParameter dark;
        dark.Exposure = -300;
        ASSERT_EQ(image.AddVersion(dark), VmErrorNone);
        image.SetCurrentVersion(2);
    });
    EXPECT_TRUE(hasMark(0));
    EXPECT_FALSE(hasMark(2));
    save([](VmPNX& image) { image.GetVersion(0)->Exposure = 150; });
    EXPECT_FALSE(hasMark(0));
}

// The browser shows each version of a file without developing any.
TEST_F(SavedRawFile, LetsTheBrowserSeeItsVersions)
{
    RawFileOptions options;
    options.width = 960;
    options.height = 640;
    options.mosaic.assign(size_t(options.width) * size_t(options.height), 3000);
    RawFile raw(options);
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {1080, 1616});
    const XpString path = m_folder / "a.pnx";
    ASSERT_TRUE(raw.Save(path.c_str()));
    const OpenedFile file(path);
    file.Image().GetVersion(0)->Exposure = 300;
    file.Image().GetVersion(1)->Exposure = -300;
    ASSERT_EQ(file.SaveTo(path), 0);

    XpImageProperty property;
    ASSERT_TRUE(property.Open(path));
    EXPECT_EQ(property.GetFileType(), XpFileTypePnxX);
    ASSERT_EQ(property.GetVersionCount(), 2);
    ASSERT_TRUE(property.LoadThumbnails(path));
    const auto& thumbnails = property.GetThumbnails();
    ASSERT_TRUE(thumbnails.size() == 2 && thumbnails[0] && thumbnails[1]);
    EXPECT_EQ(thumbnails[0]->width, 1616 / 8);
    EXPECT_GT(GreyAt(thumbnails[0], 0.5, 0.5), GreyAt(thumbnails[1], 0.5, 0.5) + 50);
}

TEST_F(SavedRawFile, KeepsWhatItsOwnerWroteThroughManySaves)
{
    struct Case
    {
        int formatVersion;
        int longestText;
        bool isDirectoryMoved;
    };
    // Short texts have room in the header, a long one goes to the end of the file.
    for (const Case& c :
         {Case{0x3210, 40, false}, {0x3210, 5001, false}, {0x3230, 300, false}, {0x3230, 40, true}}) {
        SCOPED_TRACE(testing::Message() << std::hex << c.formatVersion << std::dec << ", " << c.longestText);
        RawFileOptions options;
        options.formatVersion = c.formatVersion;
        RawFile raw(options);
        raw.MakeRewritable();
        raw.makerNote.Set(0xB02C, TagType::Long, {96, 128}); // small previews make for quick saves
        const uint16_t mainTags[] = {269,   270,   315,   700,   18246, 18249, 33432,
                                     33723, 34377, 40091, 40092, 40093, 40094, 40095};
        const uint16_t exifTags[] = {0x9010, 0x9286, 0x9290, 0x9291, 0x9292,
                                     0xA430, 0xA431, 0xA433, 0xA434, 0xFDE8};
        const auto textOf = [&](uint16_t tag) {
            return std::string(size_t(tag % c.longestText), char('a' + tag % 26));
        };
        for (const uint16_t tag : mainTags)
            raw.header.SetText(tag, textOf(tag));
        raw.header.Set(18246, TagType::Short, {4});
        for (const uint16_t tag : exifTags)
            raw.exif.SetText(tag, textOf(tag).substr(0, 250));
        const XpString path = m_folder / "a.pnx";
        const std::vector<uint8_t> bytes = raw.Bytes();
        ASSERT_TRUE(SaveBytes(path.c_str(), c.isDirectoryMoved ? WithMovedDirectory(bytes) : bytes));

        const PNXWriter::SourceTags before = TagsOf(path);
        const std::string samples = SamplesOf(path, OpenedFile(path).Image());
        int64_t size = 0;
        for (int i = 0; i < 10; ++i) {
            ASSERT_EQ(OpenedFile(path).SaveTo(path), 0);
            const int64_t newSize = XpFile(path).GetSize();
            EXPECT_TRUE(i == 0 || newSize == size) << newSize - size;
            size = newSize;
        }
        const PNXWriter::SourceTags after = TagsOf(path);
        for (const uint16_t tag : mainTags)
            ExpectEqualEntry(after.ifd0, before.ifd0, tag);
        for (const uint16_t tag : exifTags)
            ExpectEqualEntry(after.exif, before.exif, tag);
        EXPECT_EQ(SamplesOf(path, OpenedFile(path).Image()), samples);

        // The readers of the application have parsers of their own.
        XpImageIoKTF_RAW codec(XpFileTypePNX);
        const auto tree = codec.GetTiffTagManager(path);
        ASSERT_TRUE(tree && tree->GetIFD(0) && tree->GetExifIFD());
        EXPECT_EQ(tree->GetIFD(0)->GetAscii(315), textOf(315).c_str());
        EXPECT_EQ(tree->GetExifIFD()->GetAscii(0xA431), textOf(0xA431).substr(0, 250).c_str());
        EXPECT_TRUE(codec.Load(path, 1, nullptr, false, true));
    }
}

// Some programs mirror pictures by their orientation alone, which the engine can't show.
TEST_F(SavedRawFile, KeepsTheMirroringWhileItIsTurned)
{
    struct Case
    {
        int stored;
        int turns;
        uint32_t saved;
    };
    for (const auto& [stored, turns, saved] : {Case{2, 0, 2}, {5, 0, 5}, {5, 1, 4}, {7, 1, 2}, {8, 1, 3}}) {
        RawFile raw({});
        raw.MakeRewritable();
        raw.header.Set(274, TagType::Short, {stored});
        const XpString path = m_folder / "a.kt2";
        ASSERT_TRUE(raw.Save(path.c_str()));
        const OpenedFile file(path);
        file.Image().SetRotation((file.Image().GetRotation() + turns) % 4);
        ASSERT_EQ(file.SaveTo(path), 0);
        EXPECT_EQ(TagsOf(path).ifd0.Find(274)->field, saved) << stored;
        EXPECT_EQ(TagsOf(path).ifd1.Find(274)->field, saved) << stored;
        EXPECT_EQ(OpenedFile(path).Image().GetRotation(), file.Image().GetRotation()) << stored;
    }
}

// Other programs look for the samples and the previews at these places.
TEST_F(SavedRawFile, PutsEverythingWhereItBelongs)
{
    struct Case
    {
        int formatVersion;
        bool hasGps;
        uint32_t preview;
        uint32_t samples;
    };
    const Case cases[] = {
        {0x3210, false, 174659, 576032},
        {0x3210, true, 176719, 578092},
        {0x3220, false, 178387, 579760},
        {0x3230, false, 299425, 700798},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.samples);
        RawFileOptions options;
        options.formatVersion = c.formatVersion;
        RawFile raw(options);
        // As many styles as a camera can have fill their place nearly to the last byte.
        for (std::string style : {"Standard", "Real", "Vivid", "AdobeRGB", "None", "Neutral", "Portrait",
                                  "Landscape", "Clear", "Deep", "Light", "Sunset", "Nightview", "BW"}) {
            TagSet& tags = raw.AddStyle(style);
            style.resize(15);
            tags.SetText(0x7770, style);
        }
        raw.camera.Set(0x74C4, TagType::Short, {0});
        raw.MakeRewritable();
        raw.header.SetText(272, "KPC-TQ400J6");
        raw.exif.SetText(0xA434, "50mm F1.4");
        raw.makerNote.SetText(0x2003, "Sonnenuntergang");
        raw.makerNote.Remove(0xB020); // the picture style: not all cameras name one
        raw.makerNote.Set(0xB028, TagType::Long, {4711});
        TagSet gps;
        gps.SetText(29, "2024:09:21");
        gps.Set(31, TagType::Short, {1});
        if (c.hasGps)
            raw.header.SetPlace(34853, TagType::Long, 1, 0);
        const auto end = static_cast<uint32_t>(raw.Bytes().size());
        raw.header.Locate(34853, end);
        ByteWriter writer(false);
        writer.Bytes() = raw.Bytes();
        gps.Write(writer, end);
        const XpString path = m_folder / "a.kt2";
        ASSERT_TRUE(SaveBytes(path.c_str(), writer.Bytes()));
        ASSERT_EQ(OpenedFile(path).SaveTo(path), 0);

        const PNXWriter::SourceTags tags = TagsOf(path);
        EXPECT_EQ(tags.styles.size(), 14U);
        EXPECT_EQ(tags.ifd0.Find(513)->field, c.preview);
        EXPECT_EQ(tags.raw.Find(273)->field, c.samples);
        EXPECT_EQ(Text(tags.ifd0, 272), "KPC-TQ400J6");
        EXPECT_EQ(Text(tags.ifd0, 305), "Luvara Ver. 4.2");
        EXPECT_EQ(Text(tags.exif, 0xA434), "50mm F1.4");
        EXPECT_EQ(Text(tags.makerNote, 0x2003), "Sonnenuntergang");
        EXPECT_EQ(tags.makerNote.Find(0xB028)->field, 0U) << "was a place in the old file";
        EXPECT_EQ(Text(tags.gps, 29), c.hasGps ? "2024:09:21" : "");
        EXPECT_EQ(tags.gps.entries.size(), c.hasGps ? 2U : 0U);
    }
}

// The application opened the file while it was whole.
TEST_F(SavedRawFile, SurvivesASourceThatWasDamagedSince)
{
    RawFile raw({});
    raw.AddStyle("Vivid");
    raw.MakeRewritable();
    const XpString path = m_folder / "a.kt2";
    ASSERT_TRUE(raw.Save(path.c_str()));
    const OpenedFile file(path);
    const std::vector<uint8_t> good = raw.Bytes();
    int builtCount = 0;
    for (size_t place = 8; place + 4 < std::min<size_t>(good.size(), 4000); place += 21)
        for (const uint8_t value : {0xFF, 0x01}) {
            std::vector<uint8_t> bytes = good;
            std::fill_n(bytes.begin() + static_cast<ptrdiff_t>(place), 4, value);
            TIFFTagParser::TIFFSourceAccessorMemory source(bytes);
            PNXWriter::CHeaderBuilder header;
            builtCount += header.ReadSource(source, file.Image()) && header.Build(file.Image(), "Luvara");
        }
    EXPECT_GT(builtCount, 20);
}

TEST_F(SavedRawFileThreads, SavesSeveralFilesOfAFolderAtOnce)
{
    RawFile raw({});
    raw.MakeRewritable();
    // Two threads save the same file.
    constexpr std::array names{"a.kt2", "b.kt2", "c.kt2", "c.kt2"};
    for (const char* name : names)
        ASSERT_TRUE(raw.Save((m_folder / name).c_str()));
    std::vector<std::thread> threads;
    threads.reserve(names.size());
    for (const char* name : names)
        threads.emplace_back([path = m_folder / name] {
            const OpenedFile file(path);
            for (int i = 0; i < 3; ++i)
                EXPECT_EQ(file.SaveTo(path), 0);
        });
    for (std::thread& thread : threads)
        thread.join();
    for (const char* name : names)
        EXPECT_EQ(OpenedFile(m_folder / name).Image().GetVersionCount(), 2);
    EXPECT_EQ(m_folder.List().size(), std::string("a.kt2 b.kt2 c.kt2 ").size());
}

// An unknown lens is not the first of the list, nor an unnamed picture style "Standard", and the camera's
// clock may never have been set.
TEST_F(SavedRawFile, InventsNoFacts)
{
    RawFile raw({});
    raw.MakeRewritable();
    raw.header.SetText(306, "2006:05:04 03:02:01");
    raw.exif.SetText(36867, "0000:00:00 00:00:00");
    const XpString path = m_folder / "a.pnx";
    ASSERT_TRUE(raw.Save(path.c_str()));
    ASSERT_EQ(OpenedFile(path).SaveTo(path), 0);
    const PNXWriter::SourceTags tags = TagsOf(path);
    const PNXWriter::TagTable& makerNote = tags.makerNote;
    EXPECT_STREQ(reinterpret_cast<const char*>(tags.ifd0.Find(306)->value.data()), "2006:05:04 03:02:01");
    EXPECT_EQ(makerNote.Find(0xB027), nullptr);
    EXPECT_EQ(makerNote.Find(0xB029), nullptr);
    EXPECT_EQ(makerNote.Find(0x2002), nullptr); // stars
}
