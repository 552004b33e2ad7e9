#include "BfDocument.h"
#include "BfConfiguration.h"
#include "BfDisplayPixels.h"
#include "BfEngineRequest.h"
#include "BfNotificationManager.h"
#include "FirstGenerationFile.h"
#include "IVmRendererCallback.h"
#include "OpenPicture.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "WaitFor.h"
#include "XpImageIoKTF_RAW.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <gmock/gmock.h>
#include <random>
#include <span>
#include <thread>

using namespace quor_velmic;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(BfDocument, KnowsTheKindOfItsFile)
{
    struct Case
    {
        const char* path;
        int kind;
        uint32_t engineType;
    };
    const Case cases[] = {{"/a.KT2", 1, 0x1000},  {"/a.pnx", 1, 0x1000}, {"/a.JPEG", 2, 0x2000},
                          {"/a.jfif", 2, 0x2000}, {"/a.Tif", 3, 0x3000}, {"/a.ktf", 0, 0},
                          {"/a.jpg/b", 0, 0}};
    for (const Case& c : cases) {
        const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(c.path));
        EXPECT_EQ(document->GetFileKind(), c.kind) << c.path;
        EXPECT_EQ(EngineImageTypeFromFileKind(document->GetFileKind()), c.engineType) << c.path;
    }
    const std::pair<int, uint32_t> versions[] = {{0x3100, 0x1000}, {0x3230, 0x1000}, {0x2100, 0x1000},
                                                 {0x2000, 0},      {0x5000, 0x2000}, {0x4000, 0x3000}};
    for (const auto& [version, type] : versions)
        EXPECT_EQ(EngineImageTypeFromFormatVersion(version), type) << version;
}

TEST(BfDocument, KnowsRawFilesOfOlderFormats)
{
    const ScratchFolder folder;
    const XpString old = folder / "old.PNX";
    const XpString present = folder / "present.PNX";
    ASSERT_TRUE(FirstGenerationFile::Small().Save(old.c_str()));
    ASSERT_TRUE(RawFile(RawFileOptions()).Save(present.c_str()));
    const std::pair<XpString, bool> cases[] = {
        {old, true}, {present, false}, {"/a.kt2", true}, {"/a.jpg", false}};
    for (const auto& [path, isLegacy] : cases)
        EXPECT_EQ(BfDocument::Create(std::make_shared<BfDocSummary>(path))->IsLegacyRaw(), isLegacy) << path;
}

TEST(BfDocument, IsNeverDeletedByTheThreadThatTheEngineCalls)
{
    const auto deleter = std::make_shared<std::promise<std::thread::id>>();
    const auto remove = [deleter](BfDocSummary* summary) {
        delete summary;
        deleter->set_value(std::this_thread::get_id());
    };
    auto document = BfDocument::Create(XpSharedPtr<BfDocSummary>(new BfDocSummary("/a.PNX"), remove));
    {
        const BfEngineCall call;
        document.reset();
    }
    EXPECT_NE(deleter->get_future().get(), std::this_thread::get_id());
}

TEST(BfDocument, MakesAPreviewOfAVersionFromACopyOfTheDisplay)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.PNX";
    RawFile file{RawFileOptions()};
    file.makerNote.Set(45100, TagType::Long, {1080, 1920});
    ASSERT_TRUE(file.Save(path.c_str()));
    const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
    document->GetImageInformation()->SetTagManager(XpImageIoKTF_RAW().GetTiffTagManager(path));

    // Upright it is 600 x 400 with a dark upper half.
    const auto display = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    ASSERT_EQ(display->Resize(600, 400), XpOK);
    std::fill_n(display->GetXpPixmap()->buffer, 600 * 200 * 4, 0);
    display->Rotate(1);
    document->GetImage(0)->SetPixmap(display, BF_RESOLUTION_FULL);
    const auto before = GetDisplay(*document);

    const auto preview = document->MakeVersionPreview();
    ASSERT_TRUE(preview);
    EXPECT_EQ((XpSize{preview->width, preview->height}), (XpSize{1920, 1080}));
    EXPECT_EQ(preview->Row(530)[0], 0);
    EXPECT_EQ(preview->Row(550)[0], 255);
    EXPECT_EQ(GetDisplay(*document), before);
}

namespace {

// What the documents tell the rest of the program.
class Recorder : public IBfNotificationObserver
{
public:
    Recorder() { m_manager.AddObserver(this); }

    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        const auto* progress = dynamic_cast<const BfNotificationProgress*>(notification.get());
        const std::scoped_lock lock(m_mutex);
        if (progress)
            m_percents.push_back(progress->GetValue());
        else
            m_codes.push_back(notification->GetCode());
    }

    // Returns the codes of all events that were posted before the call.
    std::vector<int> TakeCodes()
    {
        Flush();
        const std::scoped_lock lock(m_mutex);
        return std::exchange(m_codes, {});
    }
    std::vector<int> TakePercents()
    {
        Flush();
        const std::scoped_lock lock(m_mutex);
        return std::exchange(m_percents, {});
    }

private:
    void Flush()
    {
        constexpr bfNotificationCode mark = BF_COMMAND_PRINT;
        BfPostEvent(nullptr, mark);
        for (;;) {
            {
                const std::scoped_lock lock(m_mutex);
                if (const auto found = std::ranges::find(m_codes, mark); found != m_codes.end()) {
                    m_codes.erase(found);
                    return;
                }
            }
            std::this_thread::yield();
        }
    }

    std::mutex m_mutex;
    std::vector<int> m_codes;
    std::vector<int> m_percents;
    BfNotificationManager m_manager; // goes first, and calls nobody any more
};

// The picture as the engine delivers it, with the 8 bits that windows show.
class Reference : private IVmRendererCallback
{
public:
    Reference(IVmImage& image, int exposure) : m_clip(image.GetCropRect())
    {
        VmUserParameter settings = *image.GetVersion(0);
        settings.Exposure = exposure;
        EXPECT_EQ(m_picture.Create(m_clip.GetWidth(), m_clip.GetHeight()), XpOK);
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &settings;
        request.callback = this;
        request.requestWord = EngineImageTypeFromFormatVersion(image.GetFormatVersion()) | VmRenderModeFull;
        VmHandle handle = 0;
        EXPECT_EQ(StartRendering(&request, &handle), VmErrorNone);
        WaitRendering(handle);
    }
    std::vector<uint8_t> GetPixels() const { return {m_picture.buffer, m_picture.buffer + m_picture.bytes}; }

private:
    void OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        CopyPlanesToPixmapArea(&m_picture, 0, planes, *rectInSet, *rectInImage, m_clip, nullptr);
    }
    void OnProgressRendering(VmHandle, uint32_t, double) override {}
    void OnErrorRendering(VmHandle, uint32_t, error code) override { ADD_FAILURE() << "error " << code; }

    const VmRectT<int> m_clip;
    XpPixmapNSImageRGBA8 m_picture;
};

class DocumentThreads : public testing::Test
{
protected:
    ~DocumentThreads() override
    {
        BfDocument::SetCurrent(nullptr);
        TerminateEngine();
        BfDocument::FinishDeletions();
    }
    static void StartEngine(unsigned executorCount = 8) { ASSERT_EQ(InitializeEngine(executorCount), 0); }

    Recorder m_recorder; // hears of documents until the last one is gone
};

} // namespace

TEST_F(DocumentThreads, ShowTheRoughPictureFirstAndThenTheFullOne)
{
    StartEngine(1);
    const auto image = OpenEngineImage(MakeRawBytes(), VmImageTypePNX);
    const auto document = OpenPicture("/a.PNX", image);
    BfDocument::SetCurrent(document);
    EXPECT_FALSE(document->HasRenderedImage());
    document->StartRendering();
    document->WaitForFullRendering();
    EXPECT_FALSE(document->IsRendering());
    EXPECT_TRUE(document->HasRenderedImage());

    // The rough picture, and four tiles.
    EXPECT_THAT(m_recorder.TakeCodes(),
                ElementsAre(BF_NOTIFY_RENDERING_COMPLETED, BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED,
                            BF_NOTIFY_VERSION_THUMBNAIL_UPDATED, BF_NOTIFY_HISTOGRAM_UPDATED,
                            BF_NOTIFY_RENDERING_COMPLETED, BF_NOTIFY_RENDERING_COMPLETED,
                            BF_NOTIFY_RENDERING_COMPLETED, BF_NOTIFY_RENDERING_COMPLETED));
    const auto percents = m_recorder.TakePercents();
    EXPECT_EQ(percents.back(), 100);
    EXPECT_EQ(std::ranges::count(percents, 100), 1);

    const auto upright = GetDisplay(*document);
    EXPECT_EQ(upright, Reference(*image, 0).GetPixels());
    const auto small = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_SMALL);
    ASSERT_TRUE(small);
    EXPECT_EQ((XpSize{small->GetWidth(), small->GetHeight()}), (XpSize{70, 66}));
    const BfVersionStack& versions = *document->GetVersionStack();
    EXPECT_TRUE(versions.Find(versions.GetEditedId())->GetThumbnail());

    // The same, turned.
    const auto display = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    display->Rotate(1);
    const auto turned = GetDisplay(*document);
    std::fill_n(display->GetXpPixmap()->buffer, display->GetXpPixmap()->bytes, 0);
    document->GetImageInformation()->SetOrientation(1);
    document->StartRendering();
    document->WaitForFullRendering();
    EXPECT_EQ(GetDisplay(*document), turned);
}

TEST_F(DocumentThreads, PaintNoRoughPictureWhenTheUserSeesASharpOne)
{
    StartEngine(1);
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(), VmImageTypePNX));
    BfDocument::SetCurrent(document);
    document->StartRendering();
    document->WaitForFullRendering();
    document->GetViewSettings()->SetScale(1);
    // Tiles share the display with this thread. The rough picture would need it alone, and wait.
    (void)document->GetRenderResultLock()->RdLock(-1);
    document->StartRendering();
    EXPECT_TRUE(WaitFor([&] { return !document->IsRendering(); }));
    EXPECT_TRUE(document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_SMALL));
    (void)document->GetRenderResultLock()->Unlock();
    document->WaitForFullRendering();
}

TEST_F(DocumentThreads, KeepTheOldPictureUntilTheNewOneIsFinishedIfTheUserWantsThat)
{
    StartEngine(1);
    BfConfiguration configuration;
    configuration.SetUsePreDevelopment(false);
    const auto image = OpenEngineImage(MakeRawBytes(), VmImageTypePNX);
    const auto document = OpenPicture("/a.PNX", image);
    BfDocument::SetCurrent(document);
    const XpPixmapNSImageRGBA8& display =
        *document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)->GetXpPixmap();
    std::fill_n(display.buffer, display.bytes, 7);

    (void)document->GetRenderResultLock()->RdLock(-1); // tiles could be written all the same
    document->StartRendering();
    for (int percent = 0; percent < 75;) // three of four tiles
        for (const int reported : m_recorder.TakePercents())
            percent = std::max(percent, reported);
    EXPECT_EQ(std::count(display.buffer, display.buffer + display.bytes, 7), display.bytes);
    EXPECT_FALSE(document->HasRenderedImage());
    (void)document->GetRenderResultLock()->Unlock();
    document->WaitForFullRendering();
    EXPECT_TRUE(document->HasRenderedImage());
    EXPECT_EQ(GetDisplay(*document), Reference(*image, 0).GetPixels());
}

TEST_F(DocumentThreads, ShowNothingOldWhereADevelopmentThatWasGivenUpHasNoTiles)
{
    StartEngine(1);
    const auto image = OpenEngineImage(MakeRawBytes(), VmImageTypePNX);
    const auto document = OpenPicture("/a.PNX", image);
    BfDocument::SetCurrent(document);
    const XpPixmapNSImageRGBA8& display =
        *document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)->GetXpPixmap();
    std::fill_n(display.buffer, display.bytes, 0);
    document->StartRendering();
    while (!document->IsRoughPictureShown())
        std::this_thread::yield();
    document->StopRendering();
    {
        const BfDisplayLock lock(*document);
        const std::span pixels(reinterpret_cast<const uint32_t*>(display.buffer), size_t(display.bytes) / 4);
        EXPECT_EQ(std::ranges::count(pixels, 0U), 0);
    }
    document->StartRendering();
    document->WaitForFullRendering();
    EXPECT_EQ(GetDisplay(*document), Reference(*image, 0).GetPixels());
}

TEST_F(DocumentThreads, ShowAJpegPictureInOneStep)
{
    StartEngine();
    std::vector<uint8_t> rgb(size_t{600} * 400 * 3, 90);
    const auto image = OpenEngineImage(EncodeJpeg(rgb, 600, 400, 90), VmImageTypeJPEG);
    const auto document = OpenPicture("/a.jpg", image);
    BfDocument::SetCurrent(document);
    document->StartRendering();
    document->WaitForFullRendering();
    EXPECT_THAT(m_recorder.TakeCodes(),
                ElementsAre(BF_NOTIFY_HISTOGRAM_UPDATED, BF_NOTIFY_RENDERING_COMPLETED,
                            BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED));
    EXPECT_EQ(GetDisplay(*document), Reference(*image, 0).GetPixels());
    EXPECT_EQ(document->GetImage(0)->GetHistogram(0).GetMaxFrequency(0, 256), 240000U);
    // The navigator gets a smaller picture.
    const auto small = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_SMALL);
    ASSERT_TRUE(small);
    EXPECT_EQ((XpSize{small->GetWidth(), small->GetHeight()}), (XpSize{480, 320}));
    // There is no rough picture of such a file, so none is made for output either.
    EXPECT_FALSE(BfDocument::DevelopForOutput(document, image.get(), BF_PIXMAP_RGB8, XpColorSpaceSrgb, 0,
                                              image->GetVersion(0), VmRenderModeRough, 0));
}

TEST_F(DocumentThreads, BeginNothingAnewThatIsDone)
{
    StartEngine();
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(300, 200), VmImageTypePNX));
    BfDocument::SetCurrent(document);
    for (const bool isChanged : {true, false, true}) {
        if (isChanged)
            document->StopRendering();
        document->ContinueRendering();
        document->WaitForFullRendering();
        EXPECT_EQ(m_recorder.TakeCodes().empty(), !isChanged);
    }
}

TEST_F(DocumentThreads, TellWhenAVersionHasItsThumbnail)
{
    StartEngine();
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(300, 200), VmImageTypePNX));
    BfDocument::SetCurrent(document);
    const BfVersionStack& versions = *document->GetVersionStack();
    ASSERT_EQ(versions.GetCount(), 2U);
    document->StartVersionThumbnails();
    std::vector<int> codes;
    while (codes.empty())
        codes = m_recorder.TakeCodes();
    // The edited version is developed for the display instead.
    EXPECT_THAT(codes, ElementsAre(BF_NOTIFY_VERSION_THUMBNAIL_UPDATED));
    EXPECT_TRUE(versions.Find(0)->GetThumbnail());
    EXPECT_FALSE(versions.Find(versions.GetEditedId())->GetThumbnail());
}

TEST_F(DocumentThreads, ChangeNothingForADocumentThatIsNoLongerCurrent)
{
    StartEngine();
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(300, 200), VmImageTypePNX));
    const auto before = GetDisplay(*document);
    BfDocument::SetCurrent(BfDocument::Create(std::make_shared<BfDocSummary>("/b.PNX")));
    document->StartVersionThumbnails();
    document->StartRendering();
    document->WaitForFullRendering();
    EXPECT_THAT(m_recorder.TakeCodes(), IsEmpty());
    EXPECT_EQ(GetDisplay(*document), before);
}

TEST_F(DocumentThreads, ShowTheLastPositionOfASlider)
{
    StartEngine();
    const auto image = OpenEngineImage(MakeRawBytes(), VmImageTypePNX);
    const auto document = OpenPicture("/a.PNX", image);
    BfDocument::SetCurrent(document);
    std::mt19937 random(1);
    int exposure = 0;
    for (int i = 0; i < 20; ++i) {
        document->StopRendering();
        exposure = int(random() % 600);
        SetExposure(*document, exposure);
        document->StartRendering();
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    }
    document->WaitForFullRendering();
    EXPECT_EQ(GetDisplay(*document), Reference(*image, exposure).GetPixels());
}

TEST_F(DocumentThreads, ExportTheSamePictureWhateverTheDisplayDoes)
{
    StartEngine();
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(), VmImageTypePNX));
    BfDocument::SetCurrent(document);
    const auto develop = [&] {
        const auto picture =
            BfDocument::DevelopDocumentForOutput(document, BF_PIXMAP_RGB16, XpColorSpaceSrgb, 0, 0);
        return picture ? std::vector<uint8_t>(picture->buffer, picture->buffer + picture->bytes)
                       : std::vector<uint8_t>();
    };
    const auto inPeace = develop();
    ASSERT_EQ(inPeace.size(), size_t{560} * 528 * 6);

    std::atomic<bool> isDone = false;
    std::thread display([&] {
        while (!isDone) {
            document->StartRendering();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            document->StopRendering();
        }
    });
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(develop() == inPeace);

    // A cancelled export is whole or not there at all.
    std::thread user([&] {
        while (!isDone) {
            std::this_thread::sleep_for(std::chrono::milliseconds(3));
            document->StopOutput();
        }
    });
    for (int i = 0; i < 4; ++i) {
        const auto picture = develop();
        EXPECT_TRUE(picture.empty() || picture == inPeace);
    }
    isDone = true;
    display.join();
    user.join();
}

TEST_F(DocumentThreads, GiveNoPictureWhenTheEngineRefusesIt)
{
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(64, 48), VmImageTypePNX));
    // The engine has not been started.
    EXPECT_FALSE(BfDocument::DevelopDocumentForOutput(document, BF_PIXMAP_RGB8, XpColorSpaceSrgb, 0, 0));
    document->StartRendering();
    EXPECT_FALSE(document->IsRendering());
    EXPECT_FALSE(BfDocument::DevelopDocumentForOutput(nullptr, BF_PIXMAP_RGB8, XpColorSpaceSrgb, 0, 0));
    StartEngine();
    EXPECT_FALSE(BfDocument::DevelopDocumentForOutput(document, BF_PIXMAP_RAW, XpColorSpaceSrgb, 0, 0));
}

TEST_F(DocumentThreads, TurnPicturesForOutput)
{
    StartEngine();
    const auto document = OpenPicture("/a.PNX", OpenEngineImage(MakeRawBytes(300, 200), VmImageTypePNX));
    const auto develop = [&](int orientation) {
        return std::dynamic_pointer_cast<XpPixmapNSImageRGBA8>(BfDocument::DevelopDocumentForOutput(
            document, BF_PIXMAP_DISPLAY, XpColorSpaceSrgb, 0, orientation));
    };
    const auto upright = develop(0);
    ASSERT_TRUE(upright);
    for (int orientation = 1; orientation < 4; ++orientation) {
        BfPixmapCache turned(develop(orientation));
        turned.SetRotateDirection(orientation);
        turned.Rotate(0);
        const std::span pixels(turned.GetXpPixmap()->buffer, 300 * 200 * 4);
        EXPECT_TRUE(std::ranges::equal(pixels, std::span(upright->buffer, pixels.size()))) << orientation;
    }
}

TEST_F(DocumentThreads, OpenChangeAndCloseAtAnyMoment)
{
    StartEngine();
    const auto bytes = MakeRawBytes();
    std::atomic<bool> isDone = false;
    // A window that paints, and a palette with the versions.
    std::thread window([&] {
        while (!isDone) {
            if (const auto document = BfDocument::GetCurrent()) {
                const BfDisplayLock lock(*document);
                EXPECT_FALSE(GetDisplay(*document).empty());
                if (const auto version = document->GetVersionStack()->Find(0))
                    (void)version->GetThumbnail();
                (void)document->GetImage(0)->GetHistogram(3);
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });
    std::mt19937 random(1);
    const auto pause = [&] { std::this_thread::sleep_for(std::chrono::microseconds(random() % 4000)); };
    for (int i = 0; i < 20; ++i) {
        const auto document = OpenPicture("/a.PNX", OpenEngineImage(bytes, VmImageTypePNX));
        BfDocument::SetCurrent(document);
        document->StartVersionThumbnails();
        for (int change = int(random() % 5); change > 0; --change) {
            document->StopRendering();
            SetExposure(*document, int(random() % 600));
            document->StartRendering();
            pause();
        }
        if (random() % 3 == 0)
            document->SetEngineImage(OpenEngineImage(bytes, VmImageTypePNX));
        if (random() % 2 == 0)
            document->ReleaseRenderBuffers();
        BfDocument::SetCurrent(nullptr);
    }
    isDone = true;
    window.join();
}
