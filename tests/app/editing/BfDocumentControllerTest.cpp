#include "BfCommandColorMode.h"
#include "BfCommandDevelopment.h"
#include "BfCommandRotate.h"
#include "BfCommandTrimming.h"
#include "BfCommandVersionAdd.h"
#include "BfCommandVersionDelete.h"
#include "BfCommandVersionEdit.h"
#include "BfDocument.h"
#include "BfPixelInformation.h"
#include "BfPixmapCache.h"
#include "BfPointImage.h"
#include "BfViewRenderPlan.h"
#include "BuildDisplayPixmap.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "Program.h"
#include "RawFile.h"
#include "VmRenderRequest.h"

#include <gmock/gmock.h>
#include <limits>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

class BfDocumentControllerTest : public testing::Test
{
protected:
    BfDocumentControllerTest() { BfDocument::SetCurrent(m_document); }

    // A picture of which every pixel is (x, y, 0), both modulo 256.
    void ShowPicture(xpint32 width, xpint32 height)
    {
        const auto pixmap = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
        ASSERT_EQ(pixmap->Resize(width, height), XpOK);
        for (xpint32 y = 0; y < height; ++y) {
            xpint8u* pixel = pixmap->GetXpPixmap()->Row(y);
            for (xpint32 x = 0; x < width; ++x, pixel += 4) {
                pixel[0] = xpint8u(x);
                pixel[1] = xpint8u(y);
                pixel[2] = 0;
            }
        }
        m_document->GetImage(0)->SetPixmap(pixmap, BF_RESOLUTION_FULL);
    }

    template <class Command, class... Arguments>
    void Execute(Arguments... arguments)
    {
        BfExecuteCommand(std::make_shared<Command>(m_document, arguments...));
    }
    void Expose(int exposure)
    {
        BfDevelopmentParameters parameters(Settings());
        parameters.GetUserParameter()->Exposure = exposure;
        BfExecuteCommand(
            std::make_shared<BfCommandDevelopment>(m_document, BF_COMMAND_DEVELOP_EXPOSURE, parameters));
    }
    const BfDevelopmentParameters& Settings() { return m_document->GetImage(0)->GetDevelopmentParameters(); }
    int Exposure() { return Settings().GetUserParameter()->Exposure; }

    Program m_program;
    BfDocumentController& m_controller = m_program.controller;
    XpSharedPtr<BfDocument> m_document =
        BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    BfViewSettings& m_view = *m_document->GetViewSettings();
    BfVersionStack& m_versions = *m_document->GetVersionStack();
};

TEST_F(BfDocumentControllerTest, ZoomsInStepsThatTheUserCanSee)
{
    struct Case
    {
        double scale;
        double larger;
        double smaller;
    };
    const Case cases[] = {
        {0.04, 1 / 20.0, 0.04},
        {1 / 16.0, 1 / 15.0, 1 / 16.0},
        {0.07, 1 / 13.0, 1 / 16.0},
        {0.3, 1 / 3.0, 0.25},
        {0.499, 1, 1 / 3.0},
        {0.5, 1, 1 / 3.0},
        {1, 2, 0.5},
        {2.5, 3, 2},
        {4, 4, 3},
    };
    m_view.SetFitScale(0.1);
    for (const Case& c : cases) {
        m_view.SetScale(c.scale);
        m_controller.ZoomIn(m_document);
        EXPECT_EQ(m_view.GetScale(), c.larger) << c.scale;
        m_view.SetScale(c.scale);
        m_controller.ZoomOut(m_document);
        EXPECT_EQ(m_view.GetScale(), c.smaller) << c.scale;
    }
}

TEST_F(BfDocumentControllerTest, KeepsWhatIsVisibleAroundTheZoomedPoint)
{
    ShowPicture(1600, 1200);
    m_view.SetScale(1);
    m_view.SetVisibleRect({600, 500, 1400, 1100});
    m_controller.SetZoom(m_document, 2, 1000, 800);
    EXPECT_EQ(m_view.GetVisibleRect(), XpRect(800, 650, 1200, 950));
    m_controller.SetZoom(m_document, 0.5, 1000, 800);
    EXPECT_EQ(m_view.GetVisibleRect(), XpRect(200, 200, 1600, 1200));

    (void)m_program.log.Take();
    for (const double nothing : {0.5, 0.0, -1.0, std::numeric_limits<double>::quiet_NaN()})
        m_controller.SetZoom(m_document, nothing, 0, 0);
    EXPECT_THAT(m_program.log.TakeCodes(), IsEmpty());
    EXPECT_EQ(m_view.GetScale(), 0.5);
}

TEST_F(BfDocumentControllerTest, KnowsWhetherThePictureFitsItsWindow)
{
    m_controller.ZoomToFit(m_document);
    m_controller.ZoomToFit(m_document);
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_ZOOM_FIT));
    m_controller.FitImage(m_document, 0.3);
    m_view.SetFitScale(0.3);
    EXPECT_EQ(m_view.GetZoomMode(), BF_ZOOM_FIT);
    m_controller.ZoomTo100(m_document);
    EXPECT_EQ(m_view.GetZoomMode(), BF_ZOOM_ACTUAL_PIXELS);
    m_controller.SetZoomRatio(m_document, 0.4);
    EXPECT_EQ(m_view.GetZoomMode(), BF_ZOOM_FREE);
    m_controller.SetZoomRatio(m_document, 0.3);
    EXPECT_EQ(m_view.GetZoomMode(), BF_ZOOM_FIT);
}

TEST_F(BfDocumentControllerTest, TurnsThePictureWithItsSelection)
{
    ShowPicture(400, 300);
    m_document->GetSelection()->Set(0, {10, 20, 110, 70});
    Execute<BfCommandRotateLeft90>();
    EXPECT_EQ(m_document->GetSelection()->GetRect(), XpRect(20, 290, 70, 390));
    const auto pixmap = m_document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    EXPECT_EQ(pixmap->GetWidth(), 300);
    EXPECT_EQ(pixmap->GetXpPixmap()->Row(399)[0], 0);
    EXPECT_THAT(m_program.log.TakeCodes(),
                UnorderedElementsAre(BF_NOTIFY_TOOL_CHANGED, BF_NOTIFY_IMAGE_ROTATED,
                                     BF_NOTIFY_IMAGE_GEOMETRY_CHANGED, BF_NOTIFY_COMMAND_HISTORY_CHANGED));

    Execute<BfCommandRotateRight90>();
    Execute<BfCommandRotateRight90>();
    EXPECT_EQ(m_document->GetImageInformation()->GetOrientation(), 3);
    EXPECT_EQ(m_controller.MultiUndo(m_document, 5), XpOK);
    EXPECT_EQ(m_document->GetImageInformation()->GetOrientation(), 0);
    EXPECT_EQ(m_document->GetSelection()->GetRect(), XpRect(10, 20, 110, 70));
    EXPECT_EQ(m_controller.MultiRedo(m_document, 1), XpOK);
    EXPECT_EQ(m_document->GetImageInformation()->GetOrientation(), 1);
}

TEST_F(BfDocumentControllerTest, PicksGreyWhereTheUserPointsOnATurnedPicture)
{
    ShowPicture(400, 300);
    m_controller.Rotate(m_document, 1);
    (void)m_program.log.Take();
    EXPECT_EQ(m_controller.PickImageArea(m_document, 0, {-5, 390, 10, 420}), XpOK);
    const auto events = m_program.log.Take();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(*events[0]->GetValueOf<XpRect>(), XpRect(0, 0, 10, 10));
    EXPECT_EQ(m_controller.PickImageArea(m_document, 0, {300, 0, 310, 10}), XpErrGeneric);
    EXPECT_THAT(m_program.log.TakeCodes(), IsEmpty());
}

TEST_F(BfDocumentControllerTest, PicksGreyOnTheSensor)
{
    RawFileOptions options;
    options.width = 160;
    options.height = 128;
    options.modelId = 2; // its pictures begin at column 16 and row 8 of the sensor
    RawFile raw(options);
    raw.AddStyle("Standard");
    raw.makerNote.SetText(0xB020, "Standard");
    LensCorrection lens;
    for (int i = 0; i < 16; ++i)
        lens.green[i] = -300 * i;
    raw.AddLens(lens);
    const MemoryFile file(raw.Bytes());
    std::unique_ptr<quor_velmic::IVmImage> image;
    ASSERT_EQ(quor_velmic::OpenImage(image, file.Get(), quor_velmic::VmImageTypePNX), 0);
    m_document->SetEngineImage(std::move(image));
    ShowPicture(144, 120);
    const auto pick = [this](int pane) {
        EXPECT_EQ(m_controller.PickImageArea(m_document, pane, {40, 40, 41, 42}), XpOK);
        const auto events = m_program.log.Take();
        return events.empty() ? XpRect() : *events[0]->GetValueOf<XpRect>();
    };
    // The copy of the compare view stays as it was, with the lens corrected.
    ASSERT_EQ(m_document->GetImage(0)->CloneTo(*m_document->GetImage(1)), XpOK);
    m_document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->DistortionCorrection = 2;
    EXPECT_EQ(pick(0), XpRect(56, 48, 57, 50));
    EXPECT_EQ(pick(1), XpRect(53, 46, 54, 48));
}

TEST_F(BfDocumentControllerTest, TellsTheColourUnderThePointer)
{
    ShowPicture(400, 300);
    BfPostEvent(m_document, BF_NOTIFY_PIXEL_INFO_REQUEST, std::make_shared<BfPointImage>(0, 400, 10));
    BfPostEvent(m_document, BF_NOTIFY_PIXEL_INFO_REQUEST, std::make_shared<BfPointImage>(0, 255, 255));
    const auto events = m_program.log.Take();
    ASSERT_EQ(events.size(), 3u); // the first point lies beside the picture
    const auto* information = dynamic_cast<const BfPixelInformation*>(events[2]->GetData().get());
    ASSERT_TRUE(information);
    EXPECT_EQ(information->point, (XpPoint{255, 255}));
    EXPECT_EQ(information->size, (XpSize{400, 300}));
    // The yellow of the working space is a less strong one in sRGB.
    EXPECT_GT(information->red, 240);
    EXPECT_EQ(information->green, 255);
    EXPECT_LT(information->blue, 100);
}

TEST_F(BfDocumentControllerTest, StoresSettingsInTheEditedVersion)
{
    m_versions.Insert(*std::make_shared<BfVersionData>(), true);
    Expose(150);
    EXPECT_EQ(m_versions.Find(0)->GetParameters()->GetUserParameter()->Exposure, 150);
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(m_versions.Find(0)->GetParameters()->GetUserParameter()->Exposure, 0);

    std::vector<int> effects;
    for (const auto& event : m_program.log.Take())
        if (const auto* effect = event->GetValueOf<bfDevelopmentEffectFlags>())
            effects.push_back(*effect);
    EXPECT_THAT(effects, ElementsAre(BF_EFFECT_ALL_TILES, BF_EFFECT_PICTURE));
}

TEST_F(BfDocumentControllerTest, ChangesThePictureStyleAndBack)
{
    BfDevelopmentParameters& settings = m_document->GetImage(0)->GetDevelopmentParameters();
    settings.AddColorMode(2, XpColorSpaceUnknown);
    settings.AddColorMode(3, XpColorSpaceAdobeRgb);
    settings.SetColorModeByNum(1); // as shot: not among the styles
    m_document->GetImageInformation()->SetColorSpace(XpColorSpaceSrgb);

    Execute<BfCommandColorMode>(2);
    EXPECT_EQ(m_document->GetImageInformation()->GetColorSpace(), XpColorSpaceSrgb);
    Execute<BfCommandColorMode>(3);
    EXPECT_EQ(m_document->GetImageInformation()->GetColorSpace(), XpColorSpaceAdobeRgb);
    m_document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Hue = 5;
    EXPECT_EQ(m_controller.MultiUndo(m_document, 2), XpOK);
    EXPECT_EQ(Settings().GetColorModeByNum(), 1);
    EXPECT_EQ(Settings().GetUserParameter()->Hue, 0);
}

TEST_F(BfDocumentControllerTest, PassesTheRoleOfADeletedVersionOn)
{
    for (int id = 0; id < 6; ++id) {
        m_versions.Insert(*std::make_shared<BfVersionData>(), true);
        m_versions.Find(id)->GetParameters()->GetUserParameter()->Exposure = id * 100;
    }
    for (const int id : {1, 3, 4})
        m_versions.Erase(id);
    m_versions.SetCurrentId(2);
    Execute<BfCommandVersionEdit>(5);
    EXPECT_EQ(Exposure(), 500);

    Execute<BfCommandVersionDelete>(5);
    EXPECT_EQ(m_versions.GetCount(), 2u);
    EXPECT_EQ(m_versions.GetEditedId(), 2);
    EXPECT_EQ(Exposure(), 200);
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(m_versions.GetEditedId(), 5);
    EXPECT_EQ(m_versions.GetCurrentId(), 2);
    EXPECT_EQ(Exposure(), 500);

    // A copy of a version that isn't the shown one.
    Execute<BfCommandVersionAdd>(2);
    EXPECT_EQ(m_versions.GetEditedId(), 6);
    EXPECT_EQ(Exposure(), 200);
    Expose(250);
    Execute<BfCommandVersionEdit>(0);
    EXPECT_EQ(Exposure(), 0);
    EXPECT_EQ(m_controller.MultiUndo(m_document, 3), XpOK);
    EXPECT_EQ(m_versions.Find(6), nullptr);
    EXPECT_EQ(Exposure(), 500);
    EXPECT_EQ(m_controller.MultiRedo(m_document, 2), XpOK);
    EXPECT_EQ(m_versions.Find(6)->GetParameters()->GetUserParameter()->Exposure, 250);
}

// Otherwise the next click in the picture would change the version as shot.
TEST_F(BfDocumentControllerTest, EndsThePickingOfAGreyPointWithItsVersion)
{
    m_versions.Insert(*std::make_shared<BfVersionData>(), true);
    Execute<BfCommandVersionAdd>(0);
    m_view.SetPickMode(BF_PICK_GRAY_POINT);
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(m_versions.GetEditedId(), 0);
    EXPECT_EQ(m_view.GetPickMode(), BF_PICK_NONE);
}

TEST_F(BfDocumentControllerTest, TakesNoVersionAwayWhenNoneWasAdded)
{
    m_versions.Insert(*std::make_shared<BfVersionData>(), true);
    Execute<BfCommandVersionAdd>(7); // there is none to copy
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(m_versions.GetCount(), 1u);
}

TEST_F(BfDocumentControllerTest, ComparesWithACopyThatStaysAsItIs)
{
    ShowPicture(40, 30);
    EXPECT_EQ(m_controller.LeaveTwoPane(m_document), XpErrGeneric);
    Expose(100);
    EXPECT_EQ(m_controller.EnterTwoPane(m_document), XpOK);
    EXPECT_EQ(m_controller.EnterTwoPane(m_document), XpErrGeneric);
    const auto copy = m_controller.GetViewPixmap(m_document, BF_PIXMAP_DISPLAY, 1, BF_RESOLUTION_FULL, false);
    ASSERT_TRUE(copy);
    m_document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)->GetXpPixmap()->Row(0)[0] = 99;
    EXPECT_EQ(copy->GetXpPixmap()->Row(0)[0], 0);

    Expose(200);
    EXPECT_EQ(m_controller.SyncPanes(m_document, true), XpOK);
    EXPECT_EQ(Exposure(), 100);
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(Exposure(), 200);
    EXPECT_EQ(m_controller.SyncPanes(m_document, false), XpOK);
    EXPECT_EQ(m_document->GetImage(1)->GetDevelopmentParameters().GetUserParameter()->Exposure, 200);

    EXPECT_EQ(m_controller.LeaveTwoPane(m_document), XpOK);
    EXPECT_FALSE(m_controller.GetViewPixmap(m_document, BF_PIXMAP_DISPLAY, 1, BF_RESOLUTION_FULL, true));
}

TEST_F(BfDocumentControllerTest, TellsOfDisplaySettingsOnlyWhenTheyChange)
{
    m_controller.SetDisplayWarnings(m_document, 4, 0);
    m_controller.SetDisplayWarnings(m_document, 4, 0);
    m_controller.SetDisplayWarnings(m_document, 0, 4);
    m_controller.SetAspectMode(m_document, BF_ASPECT_16_9);
    m_controller.SetAspectMode(m_document, BF_ASPECT_16_9);
    const auto events = m_program.log.Take();
    ASSERT_EQ(events.size(), 3u);
    for (const auto& event : events)
        EXPECT_EQ(*event->GetValueOf<bfDevelopmentEffectFlags>(), BF_EFFECT_DISPLAY);
}

TEST_F(BfDocumentControllerTest, MissesThePixmapsThatAPaneLacks)
{
    EXPECT_TRUE(BuildDisplayPixmap(m_document, BF_PIXMAP_DISPLAY, 0));
    const auto source = std::make_shared<BfPixmapCache>(BF_PIXMAP_RGB8);
    ASSERT_EQ(source->Resize(600, 300), XpOK);
    m_document->GetImage(0)->SetPixmap(source, BF_RESOLUTION_PREVIEW);
    EXPECT_FALSE(BuildDisplayPixmap(m_document, BF_PIXMAP_DISPLAY, 0));
    EXPECT_EQ(source->GetTileArray()->GetTiles().size(), 6u);
    EXPECT_TRUE(source->GetTileArray()->AreAllValid());

    m_controller.PrepareViewPixmap(m_document, {});
    EXPECT_EQ(m_program.log.TakeMessages().size(), 1u);
}

TEST_F(BfDocumentControllerTest, RecordsNoTrimming)
{
    ShowPicture(400, 300);
    m_controller.Rotate(m_document, 1);
    const BfCommandTrimming command(m_document, {0, 390, 10, 400});
    EXPECT_EQ(command.GetRect(), XpRect(0, 0, 10, 10));
    Execute<BfCommandTrimming>(XpRect(0, 0, 10, 10));
    EXPECT_FALSE(m_document->GetCommandHistory()->CanUndo());
}

} // namespace
