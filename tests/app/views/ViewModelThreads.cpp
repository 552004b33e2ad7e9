#include "BfDocument.h"
#include "BfLensTable.h"
#include "BfPixelInformation.h"
#include "BfShell.h"
#include "BfViewDevelopment.h"
#include "BfViewFrame.h"
#include "BfViewHistogram.h"
#include "BfViewImage.h"
#include "BfViewInformation.h"
#include "BfViewNavigator.h"
#include "BfViewRenderPlan.h"
#include "Program.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "Window.h"

#include <gtest/gtest.h>

#include <chrono>
#include <optional>
#include <random>
#include <thread>

namespace {

// All that the edit layout shows.
struct EditLayout
{
    EditLayout()
    {
        EXPECT_EQ(histogram->CreateImage(258, 100), XpOK);
        palettes->CreateHistogramImage(258, 258);
    }

    Window<BfViewImage> pane;
    Window<BfViewHistogram> histogram;
    Window<BfViewNavigator> navigator;
    Window<BfViewInformation> information;
    Window<BfViewFrame> frame;
    Window<BfViewDevelopment> palettes;
};

class ViewModelThreads : public testing::Test
{
protected:
    ViewModelThreads()
    {
        EXPECT_EQ(quor_velmic::InitializeEngine(4), 0);
        RawFile raw(MakeVariedOptions(300, 280)); // several tiles
        raw.AddWhiteBalancePresets();
        EXPECT_TRUE(raw.Save(m_path.c_str()));
        m_layout.emplace();
    }
    ~ViewModelThreads() override
    {
        m_layout.reset();
        m_program.reset();
        quor_velmic::TerminateEngine();
    }

    XpSharedPtr<BfDocument> Open()
    {
        XpResult result = XpErrGeneric;
        XpSharedPtr<BfDocument> document = m_program->controller.OpenDocument(m_path, result);
        EXPECT_EQ(result, XpOK);
        m_layout->pane->SetDocument(document);
        m_layout->frame->SetDocument(document);
        m_layout->pane->RequestRendering();
        return document;
    }
    // What the window shows in the end.
    std::vector<xpint8u> GetPicture(BfDocument& document, int pane = 0)
    {
        (void)m_program->log.Take();
        document.WaitForFullRendering();
        const BfDisplayLock lock(document);
        const auto pixmap = document.GetImage(pane)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
        const XpPixmapNSImageRGBA8& pixels = *pixmap->GetXpPixmap();
        return {pixels.buffer, pixels.buffer + pixels.bytes};
    }

    const ScratchFolder m_folder;
    const XpString m_path = m_folder / "IMG_1.PNX";
    BfLensTable m_lenses;
    std::optional<Program> m_program{std::in_place};
    std::optional<EditLayout> m_layout;
};

} // namespace

TEST_F(ViewModelThreads, ShowTheLastChangeOfAUserInAHurry)
{
    m_program->settings.SetViewMode(BF_VIEW_MODE_EDIT);
    XpSharedPtr<BfDocument> document = Open();
    const std::vector<xpint8u> unchanged = GetPicture(*document);
    m_layout->palettes->SetExposure(150);
    const std::vector<xpint8u> expected = GetPicture(*document);
    EXPECT_NE(expected, unchanged);

    std::mt19937 random(1);
    for (int i = 0; i < 12; ++i) {
        m_program->controller.CloseDocument(document);
        if (i % 3 == 0)
            m_layout.emplace();
        document = Open();
        for (int change = int(random() % 8); change >= 0; --change) {
            m_layout->palettes->SetExposure(int(random() % 600));
            (void)m_layout->palettes->GetToneCurveAt(0);
            m_layout->pane->PickGrayPoint({int(random() % 300), 100});
            if (random() % 4 == 0)
                (void)m_program->controller.Undo(document);
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 3000));
            (void)m_layout->navigator->GetThumbnailPixmap();
            (void)m_layout->histogram->GetImage();
        }
    }
    (void)m_program->log.Take();
    m_layout->palettes->SetWhiteBalanceType(BF_WHITE_BALANCE_CAMERA);
    m_layout->palettes->SetExposure(0);
    m_layout->palettes->SetExposure(150);
    EXPECT_EQ(GetPicture(*document), expected);
    m_program->controller.CloseDocument(document);
}

TEST_F(ViewModelThreads, TellTheColourUnderThePointerWhileTheDisplayChanges)
{
    m_program->settings.SetViewMode(BF_VIEW_MODE_EDIT);
    const XpSharedPtr<BfDocument> document = Open();
    const auto getRed = [&] {
        (void)GetPicture(*document);
        m_layout->pane->PostPixelInformation({30, 20});
        int red = -1;
        for (const XpSharedPtr<BfNotification>& event : m_program->log.Take()) // others may come after it
            if (const auto* pixel = dynamic_cast<const BfPixelInformation*>(event->GetData().get()))
                red = pixel->red;
        return red;
    };
    const int expected = getRed();
    EXPECT_GT(expected, 0);
    for (int i = 1; i <= 60; ++i) {
        m_layout->pane->PostPixelInformation({30, 20});
        m_program->controller.SetDisplayColorSpace(document, XpColorSpace(XpColorSpaceSrgb + i % 3));
        m_program->controller.ToggleWholeArea(document);
        m_program->controller.Rotate(document, i % 4);
    }
    EXPECT_EQ(getRed(), expected);
    m_program->controller.CloseDocument(document);
}

TEST_F(ViewModelThreads, CompareWithTheWholePictureOfTheLastChange)
{
    const XpSharedPtr<BfDocument> document = Open();
    // The window lives on while the picture is developed, and changes the document.
    int waits = 0;
    BfSetSlowWork([&](const XpString&, const auto& work) {
        std::jthread{[&] { m_program->controller.SetAspectMode(document, BF_ASPECT_FULL); }};
        work();
        ++waits;
    });
    m_layout->palettes->SetExposure(150);
    EXPECT_EQ(m_program->controller.EnterTwoPane(document), XpOK);
    EXPECT_EQ(GetPicture(*document, 1), GetPicture(*document));
    m_layout->palettes->SetExposure(300);
    EXPECT_EQ(m_program->controller.SyncPanes(document, false), XpOK);
    EXPECT_EQ(GetPicture(*document, 1), GetPicture(*document));
    BfSetSlowWork({});
    EXPECT_EQ(waits, 2);
    m_program->controller.CloseDocument(document);
}

TEST_F(ViewModelThreads, DarkenWhatAnotherShapeLeavesOut)
{
    const XpSharedPtr<BfDocument> document = Open();
    const std::vector<xpint8u> whole = GetPicture(*document);
    m_program->controller.SetAspectMode(document, BF_ASPECT_1_1);
    const std::vector<xpint8u> square = GetPicture(*document);
    EXPECT_EQ(square[0], whole[0] / 2);
    EXPECT_EQ(square[size_t{4} * 150], whole[size_t{4} * 150]);
    // An event from before the change may still ask for the former shape.
    BfViewRenderPlan late;
    m_program->controller.PrepareViewPixmap(document, late);
    late.aspectMode = BF_ASPECT_1_1;
    m_program->controller.PrepareViewPixmap(document, late);
    EXPECT_EQ(GetPicture(*document), square);
    m_program->controller.CloseDocument(document);
}
