#include "CPNXWriter.h"

#include "FirstGenerationFile.h"
#include "OpenedFile.h"
#include "PXDecoder.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "StoredVersions.h"
#include "VmEngine.h"

#include <algorithm>

using namespace quor_velmic;

namespace {

class CPNXWriterThreads : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(InitializeEngine(), 0); }
    static void TearDownTestSuite() { TerminateEngine(); }

    const ScratchFolder m_folder;
};

// Every setting that a user can make, each with a value of its own.
VmUserParameter ChangedSettings(int seed)
{
    VmUserParameter settings;
    for (const VersionTag& entry : versionTags)
        settings.*entry.setting = ++seed;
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
    for (const VersionTag& entry : versionTags)
        EXPECT_EQ(a.*entry.setting, b.*entry.setting) << std::hex << entry.tag;
    EXPECT_EQ(a.GrayPointX0, b.GrayPointX0);
    EXPECT_EQ(a.GrayPointY0, b.GrayPointY0);
    EXPECT_EQ(a.GrayPointX1, b.GrayPointX1);
    EXPECT_EQ(a.GrayPointY1, b.GrayPointY1);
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
        return *PNXWriter::DevelopPreview(image, settings, [](double) { return true; });
    };
    const PNXWriter::PXPixmapT first = develop(a);
    const PNXWriter::PXPixmapT second = develop(b);
    int largest = 0;
    for (int y = 0; y < first.GetHeight(); ++y)
        for (int x = 0; x < 4 * first.GetWidth(); ++x)
            largest = std::max(largest, std::abs(first.GetRow(y)[x] - second.GetRow(y)[x]));
    return largest;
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

} // namespace

TEST_F(CPNXWriterThreads, KeepsAllOfAFirstGenerationFileThroughTwoSaves)
{
    const XpString path = m_folder / "old.pnx";
    FirstGenerationFile file;
    file.sensorData = EncodeScene(Colours);
    ASSERT_TRUE(file.Save(path.c_str()));

    const OpenedFile first(path);
    ASSERT_EQ(first.Image().AddVersion(ChangedSettings(10)), 0);
    ASSERT_EQ(first.Image().AddVersion(ChangedSettings(90)), 0);
    first.Image().SetCurrentVersion(2);
    ASSERT_EQ(first.SaveTo(path), 0);

    const OpenedFile second(path);
    ExpectEqualVersions(second.Image(), first.Image());
    EXPECT_EQ(LargestDifference(first.Image(), second.Image(), *first.Image().GetVersion(0)), 0);
    const std::string samples = SamplesOf(path, second.Image());
    ASSERT_EQ(second.SaveTo(path), 0);

    const OpenedFile third(path);
    ExpectEqualVersions(third.Image(), first.Image());
    EXPECT_EQ(SamplesOf(path, third.Image()), samples);
    EXPECT_EQ(LargestDifference(first.Image(), third.Image(), *first.Image().GetVersion(0)), 0);

    // The document that is still open may be saved again, too.
    ASSERT_EQ(first.SaveTo(path), 0);
    EXPECT_EQ(SamplesOf(path, OpenedFile(path).Image()), samples);
    EXPECT_EQ(m_folder.List(), "old.pnx ");
}

TEST_F(CPNXWriterThreads, KeepsTheLookOfEveryFormatAndStyle)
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
