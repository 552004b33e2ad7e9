#include "BcLbDocument.h"

#include "BcPreviewCache.h"
#include "FailingDisk.h"
#include "Pictures.h"
#include "VmEngine.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

namespace {

XpDisplayProfile GetProfile(const BcLbFrame& frame)
{
    return frame.pixmap->GetXpPixmap()->GetPrivateHandle()->GetProfile();
}

// The pixels of a frame that is shown in its own size.
std::vector<uint8_t> GetPart(const BfPixmap& pixmap, const XpRect& part)
{
    std::vector<uint8_t> pixels;
    for (xpint32 y = part.top; y < part.bottom; ++y) {
        const uint8_t* row = pixmap.GetXpPixmap()->Row(y);
        pixels.insert(pixels.end(), row + 4 * part.left, row + 4 * part.right);
    }
    return pixels;
}

class LbDocumentThreads : public testing::Test
{
protected:
    LbDocumentThreads() { (void)quor_velmic::InitializeEngine(4); }
    ~LbDocumentThreads() override { (void)quor_velmic::TerminateEngine(); }

    static void Open(BcLbDocument& document, const XpSize& pane)
    {
        EXPECT_TRUE(document.LoadProperties(false));
        document.LoadPreview();
        document.ChangeViewport([&](BcLbViewport& viewport) { return viewport.SetPaneSize(pane); });
    }

    const ScratchFolder m_folder;
};

} // namespace

TEST_F(LbDocumentThreads, DevelopOnceForAllZoomsAndPlaces)
{
    const XpString path = WriteRaw(m_folder, "a.PNX");
    BcLbDocument document(path);
    Open(document, {560, 528});
    EXPECT_EQ(document.GetImageSize(), (XpSize{560, 528}));
    const BcLbFrame preview = document.GetFrame();
    ASSERT_TRUE(preview.pixmap);
    EXPECT_EQ(GetProfile(preview), XpDisplayProfile::Srgb);

    EXPECT_TRUE(document.DevelopAndWait());
    EXPECT_FALSE(document.DevelopAndWait());
    const BcLbFrame whole = document.GetFrame();
    EXPECT_EQ(GetProfile(whole), XpDisplayProfile::WorkingSpace);
    EXPECT_EQ(whole.source, XpRectTemplate<double>(0, 0, 560, 528));
    EXPECT_EQ(document.GetFrame().pixmap, whole.pixmap);

    // From here on there is nothing left to read from, or to develop with.
    std::filesystem::remove(path.c_str());
    (void)quor_velmic::TerminateEngine();
    document.ChangeViewport([](BcLbViewport& viewport) {
        return viewport.SetPaneSize({100, 80}) && viewport.ActualPixels() && viewport.Scroll(-75, 61);
    });
    const BcLbFrame part = document.GetFrame();
    EXPECT_EQ(part.area.Size(), (XpSize{100, 80}));
    EXPECT_EQ(GetPart(*part.pixmap, {0, 0, 100, 80}), GetPart(*whole.pixmap, part.area));
    document.ChangeViewport(&BcLbViewport::ZoomOut);
    const BcLbFrame reduced = document.GetFrame();
    EXPECT_EQ((XpSize{reduced.pixmap->GetWidth(), reduced.pixmap->GetHeight()}), reduced.draw.Size());
    EXPECT_EQ(GetProfile(reduced), XpDisplayProfile::WorkingSpace);
}

TEST_F(LbDocumentThreads, ShowPicturesUpright)
{
    BcLbDocument jpeg(WriteJpeg(m_folder, "a.JPG", 80, 40, 6));
    Open(jpeg, {500, 500});
    EXPECT_TRUE(jpeg.DevelopAndWait());
    const BcLbFrame frame = jpeg.GetFrame();
    EXPECT_EQ(frame.imageSize, (XpSize{40, 80}));
    EXPECT_LT(frame.pixmap->GetXpPixmap()->Row(10)[0], 60); // what was on the left is above
    EXPECT_GT(frame.pixmap->GetXpPixmap()->Row(70)[0], 180);

    RawFile file = MakeRaw();
    file.header.Set(274, TagType::Short, {8});
    BcLbDocument raw(WriteRaw(m_folder, "a.PNX", std::move(file)));
    Open(raw, {500, 500});
    EXPECT_EQ(raw.GetImageSize(), (XpSize{528, 560}));
    const auto shapeOf = [](const BcLbFrame& shown) {
        return XpSize{shown.pixmap->GetWidth(), shown.pixmap->GetHeight()};
    };
    EXPECT_EQ(shapeOf(raw.GetFrame()), (XpSize{264, 280}));
    EXPECT_TRUE(raw.DevelopAndWait());
    EXPECT_EQ(shapeOf(raw.GetFrame()), (XpSize{471, 500}));
}

// Without a small picture, the canvas would flash between two pictures.
TEST_F(LbDocumentThreads, HaveASmallPictureOfEachFileAtOnce)
{
    const std::vector<uint8_t> tiff = EncodeTiff(std::vector<uint8_t>(size_t{900} * 600 * 3, 90), 900, 600);
    const BcPreviewCache cache;
    for (const XpString& path :
         {WriteJpeg(m_folder, "a.JPG", 900, 600),
          m_folder.Write("a.TIF", {reinterpret_cast<const char*>(tiff.data()), tiff.size()}),
          WriteRaw(m_folder, "a.PNX", MakeRaw(900, 600))}) {
        BcLbDocument document(path);
        Open(document, {300, 300});
        const BcLbFrame frame = document.GetFrame();
        ASSERT_TRUE(frame.pixmap) << path;
        EXPECT_EQ(frame.draw, XpRect(0, 50, 300, 250)) << path;
    }
}

TEST_F(LbDocumentThreads, DarkenWhatTheCameraLeavesOut)
{
    RawFileOptions options; // of one grey
    options.width = 320;
    options.height = 240;
    RawFile file(options);
    file.makerNote.Set(45100, TagType::Long, {1080, 1920}); // 16:9
    BcLbDocument document(WriteRaw(m_folder, "a.PNX", std::move(file)));
    Open(document, {320, 240});
    EXPECT_TRUE(document.DevelopAndWait());
    const XpRect aspect = document.GetAspectRect();
    EXPECT_EQ(aspect, XpRect(0, 24, 320, 208));
    const XpPixmapNSImageRGBA8& pixels = *document.GetHistogramPixmap()->GetXpPixmap();
    const int grey = pixels.Row(120)[400];
    EXPECT_GT(grey, 40);
    EXPECT_NEAR(pixels.Row(aspect.top - 1)[400], grey / 2.0, 1);
    EXPECT_NEAR(pixels.Row(aspect.bottom)[400], grey / 2.0, 1);
}

TEST_F(LbDocumentThreads, GiveBackTheMemoryAtAnyMoment)
{
    const XpString path = WriteRaw(m_folder, "a.PNX", MakeRaw(2048, 1536));
    for (const int delay : {0, 1, 2, 4, 7, 11}) {
        BcLbDocument document(path);
        Open(document, {300, 300});
        std::thread developer([&] { (void)document.DevelopAndWait(); });
        std::this_thread::sleep_for(std::chrono::milliseconds(delay));
        (void)document.ReleaseEngineImages();
        developer.join();
        EXPECT_EQ(GetProfile(document.GetFrame()), XpDisplayProfile::Srgb);
        EXPECT_FALSE(document.DevelopAndWait());
        EXPECT_FALSE(document.CreateDevelopedPixmap(2));
    }
}

TEST_F(LbDocumentThreads, TellWhyThereIsNoPicture)
{
    constexpr int64_t always = 1 << 20;
    const std::vector<uint8_t> tiff = EncodeTiff(std::vector<uint8_t>(size_t{300} * 200 * 3, 90), 300, 200);
    const struct
    {
        const char* name;
        XpString path;
        int64_t readable; // how many bytes can be read
        XpResult error;
    } cases[] = {
        {"good", WriteJpeg(m_folder, "a.JPG", 80, 40), always, XpOK},
        {"missing", m_folder / "b.JPG", always, XpErrFileNotFound},
        {"text", m_folder.Write("c.JPG", "no picture"), always, XpErrImageCodec},
        {"raw text", m_folder.Write("c.PNX", "no picture"), always, XpErrImageCodec},
        {"half copied",
         m_folder.Write("d.TIF", {reinterpret_cast<const char*>(tiff.data()), tiff.size() / 2}), always,
         XpErrFileEndOfFile},
        {"bad card", WriteJpeg(m_folder, "e.JPG", 2000, 1000), 300, XpErrFileRead},
        {"bad card, late", m_folder / "e.JPG", 10000, XpErrFileRead},
        {"raw, bad card", WriteRaw(m_folder, "e.PNX"), 300, XpErrFileRead},
        {"raw, bad card, late", m_folder / "e.PNX", 10000, XpErrFileRead},
    };
    for (const auto& c : cases) {
        const FailingDisk disk(c.path, c.readable);
        BcLbDocument document(c.path);
        const bool isKnown = document.LoadProperties(false);
        document.LoadPreview();
        EXPECT_EQ(isKnown && document.DevelopAndWait(), c.error == XpOK) << c.name;
        EXPECT_EQ(document.GetError(), c.error) << c.name;
        EXPECT_EQ(document.GetImageSize().w > 0, c.error == XpOK) << c.name;
        EXPECT_FALSE(document.IsLoading()) << c.name;
    }
}

TEST_F(LbDocumentThreads, TellThatAPartOfThePictureIsMissing)
{
    for (const XpString& path : {WriteJpeg(m_folder, "a.JPG", 800, 600), WriteRaw(m_folder, "a.PNX")}) {
        for (const bool isWhole : {true, false}) {
            if (!isWhole)
                std::filesystem::resize_file(path.c_str(), std::filesystem::file_size(path.c_str()) * 3 / 4);
            BcLbDocument document(path);
            EXPECT_TRUE(document.LoadProperties(false));
            document.LoadPreview();
            (void)document.DevelopAndWait();
            EXPECT_TRUE(document.GetNavigatorPixmap()) << path;
            EXPECT_EQ(document.IsIncomplete(), !isWhole) << path;
            EXPECT_EQ(document.GetError(), XpOK) << path;
        }
    }
}

TEST_F(LbDocumentThreads, MakePicturesForThePrinter)
{
    RawFile file = MakeRaw();
    file.header.Set(274, TagType::Short, {6});
    const struct
    {
        XpString path;
        int quality;
        XpSize size;
    } cases[] = {
        {WriteRaw(m_folder, "a.PNX", std::move(file)), 1, {66, 70}},
        {m_folder / "a.PNX", 2, {528, 560}},
        {WriteJpeg(m_folder, "a.JPG", 2000, 1000, 8), 1, {600, 1200}},
        {m_folder / "a.JPG", 2, {1000, 2000}},
    };
    for (const auto& [path, quality, size] : cases) {
        BcLbDocument document(path);
        EXPECT_TRUE(document.OpenEngineImage());
        const auto picture = document.CreateDevelopedPixmap(quality);
        ASSERT_TRUE(picture) << path;
        EXPECT_EQ((XpSize{picture->width, picture->height}), size) << path << quality;
        if (quality == 2) {
            EXPECT_EQ(document.GetImageSize(), size) << path;
        }
        EXPECT_EQ(document.ReleaseEngineImages(), document.IsRaw());
        EXPECT_FALSE(document.CreateDevelopedPixmap(quality)) << path;
    }
    EXPECT_FALSE(BcLbDocument(m_folder / "none.PNX").OpenEngineImage());
    EXPECT_FALSE(BcLbDocument(m_folder / "none.JPG").CreateDevelopedPixmap(2));
}
