#include "BfCommandDevelopment.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BfViewRenderPlan.h"
#include "BuildDisplayPixmap.h"
#include "XpSingleLock.h"

namespace {

constexpr bfImageResolution resolutions[] = {BF_RESOLUTION_SMALL, BF_RESOLUTION_PREVIEW, BF_RESOLUTION_FULL};

// Changes how the picture is shown. What is on the screen is then outdated.
template <class Change>
void ChangeDisplay(const XpSharedPtr<BfDocument>& document, Change change)
{
    document->StopRendering();
    {
        const XpSingleLock lock(document->GetStateLock());
        change();
        document->GetImage(0)->InvalidatePixmapType(BF_PIXMAP_DISPLAY);
        document->GetImage(1)->InvalidatePixmapType(BF_PIXMAP_DISPLAY);
    }
    BfPostEvent(document, BF_NOTIFY_DEVELOPMENT_CHANGED, BfMakeData(BF_EFFECT_DISPLAY));
}

// Turns the selected and the visible area with the picture.
void TurnPlaces(BfDocument& document, int quarterTurns)
{
    const XpSharedPtr<BfPixmap> pixmap =
        document.GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    if (!pixmap)
        return;
    const auto turn = [&](XpRect rect) {
        rect.RotateQuadrant(quarterTurns, pixmap->GetWidth(), pixmap->GetHeight());
        return rect;
    };
    BfImageSelection& selection = *document.GetSelection();
    if (selection.IsValid())
        selection.Set(selection.GetPane(), turn(selection.GetRect()));
    BfViewSettings& view = *document.GetViewSettings();
    view.SetVisibleRect(turn(view.GetVisibleRect()));
}

void TurnPixmaps(BfImage& image, int orientation)
{
    if (!image.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL))
        return;
    for (const bfImageResolution resolution : resolutions)
        if (const XpSharedPtr<BfPixmap> pixmap = image.GetPixmap(BF_PIXMAP_DISPLAY, resolution))
            pixmap->Rotate(orientation);
    image.InvalidatePixmapType(BF_PIXMAP_DISPLAY);
}

// Makes the copy in the compare view. It has pixels of its own, which no later development changes.
XpResult CopyPane(const XpSharedPtr<BfDocument>& document)
{
    document->ContinueRendering();
    document->WaitForFullRendering();
    const XpSingleLock lock(document->GetStateLock());
    const BfDisplayLock pixels(*document);
    return document->GetImage(0)->CloneTo(*document->GetImage(1));
}

void WarnOfPoorMemory(bfNotificationCode code)
{
    BfPostNotification(
        BfMakePrompt<BfNotificationWarning>(nullptr, code, BfGetString("Warnings/Platform/PoorMemory")));
}

void ReportNoMemory(const XpSharedPtr<BfDocument>& document)
{
    BfPostNotification(BfMakePrompt<BfNotificationError>(
        document, BF_COMMAND_OPEN, BfGetErrorString(XpErrNoMemory, document->GetName())));
}

} // namespace

void BfDocumentController::Rotate(const XpSharedPtr<BfDocument>& document, int orientation)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfImageInformation& information = *document->GetImageInformation();
    const int oldOrientation = information.GetOrientation();
    if (oldOrientation == orientation)
        return;
    document->StopRendering();
    {
        const XpSingleLock lock(document->GetStateLock());
        const BfDisplayLock pixels(*document);
        information.SetOrientation(orientation);
        TurnPlaces(*document, orientation - oldOrientation);
        TurnPixmaps(*document->GetImage(0), orientation);
        TurnPixmaps(*document->GetImage(1), orientation);
    }
    BfPostEvent(document, BF_NOTIFY_IMAGE_ROTATED);
}

void BfDocumentController::SetAspectMode(const XpSharedPtr<BfDocument>& document, uint32_t aspectMode)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfImageInformation& information = *document->GetImageInformation();
    if (information.GetAspectMode() != aspectMode)
        ChangeDisplay(document, [&] { information.SetAspectMode(aspectMode); });
}

void BfDocumentController::ToggleWholeArea(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const BfImageInformation& information = *document->GetImageInformation();
    const bool isFramed = IsFramed(information.GetAspectMode());
    SetAspectMode(document, isFramed ? uint32_t{BF_ASPECT_FULL} : information.GetAspectClass());
}

void BfDocumentController::SetDisplayColorSpace(const XpSharedPtr<BfDocument>& document,
                                                XpColorSpace colorSpace)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfImageInformation& information = *document->GetImageInformation();
    if (information.GetDisplayColorSpace() != colorSpace)
        ChangeDisplay(document, [&] { information.SetDisplayColorSpace(colorSpace); });
}

void BfDocumentController::SetDisplayWarnings(const XpSharedPtr<BfDocument>& document, int setBits,
                                              int clearBits)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfViewSettings& view = *document->GetViewSettings();
    const int warnings = setBits | (view.GetDisplayWarnings() & ~clearBits);
    if (view.GetDisplayWarnings() != warnings)
        ChangeDisplay(document, [&] { view.SetDisplayWarnings(warnings); });
}

void BfDocumentController::ToggleDisplayWarning(const XpSharedPtr<BfDocument>& document, int warning)
{
    if (!document)
        return;
    const bool isOn = document->GetViewSettings()->GetDisplayWarnings() & warning;
    SetDisplayWarnings(document, isOn ? 0 : warning, isOn ? warning : 0);
}

void BfDocumentController::RefreshDisplay(const XpSharedPtr<BfDocument>& document)
{
    if (!document || !document->IsOpen())
        return;
    const XpSingleLock operation(document->GetOperationLock());
    ChangeDisplay(document, [] {});
}

void BfDocumentController::WaitForPicture(const XpSharedPtr<BfDocument>& document)
{
    {
        const XpSingleLock operation(document->GetOperationLock());
        document->ContinueRendering();
    }
    BfRunSlowWork(BfGetString("Messages/DocumentPrint/20009"), [&] { document->WaitForFullRendering(); });
}

XpResult BfDocumentController::EnterTwoPane(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return XpOK;
    WaitForPicture(document);
    const XpSingleLock operation(document->GetOperationLock());
    if (document->GetViewSettings()->IsTwoPane())
        return XpErrGeneric;
    const XpResult result = CopyPane(document);
    document->GetViewSettings()->SetTwoPane(true);
    BfPostEvent(document, BF_NOTIFY_TWO_PANE_CHANGED, BfMakeData(true));
    if (result != XpOK)
        WarnOfPoorMemory(BF_NOTIFY_TWO_PANE_CHANGED);
    return result;
}

XpResult BfDocumentController::LeaveTwoPane(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return XpOK;
    const XpSingleLock operation(document->GetOperationLock());
    if (!document->GetViewSettings()->IsTwoPane())
        return XpErrGeneric;
    {
        const XpSingleLock lock(document->GetStateLock());
        document->GetImage(1)->Clear();
        document->GetImage(1)->ClearHistograms();
        document->GetViewSettings()->SetTwoPane(false);
    }
    BfPostEvent(document, BF_NOTIFY_TWO_PANE_CHANGED, BfMakeData(false));
    return XpOK;
}

XpResult BfDocumentController::SyncPanes(const XpSharedPtr<BfDocument>& document, bool fromPane1)
{
    if (!document)
        return XpOK;
    if (!fromPane1)
        WaitForPicture(document);
    const XpSingleLock operation(document->GetOperationLock());
    if (!document->GetViewSettings()->IsTwoPane())
        return XpErrGeneric;

    XpResult result = XpOK;
    if (fromPane1) {
        document->StopRendering();
        const BfDevelopmentParameters& parameters = document->GetImage(1)->GetDevelopmentParameters();
        const auto command =
            std::make_shared<BfCommandDevelopment>(document, BF_COMMAND_DEVELOP_SYNC, parameters);
        {
            const XpSingleLock lock(document->GetStateLock());
            document->GetImage(0)->SetDevelopmentParameters(parameters);
            document->GetImage(0)->InvalidateDerivedPixmaps();
            StoreInEditedVersion(document, parameters);
        }
        BfExecuteCommand(command);
    } else {
        result = CopyPane(document);
    }
    BfPostEvent(document, BF_NOTIFY_VIEW_SYNC);
    if (result != XpOK)
        WarnOfPoorMemory(BF_COMMAND_DEVELOP_SYNC);
    return result;
}

XpSharedPtr<BfPixmap> BfDocumentController::GetViewPixmap(const XpSharedPtr<BfDocument>& document,
                                                          bfPixmapType type, int imageIndex,
                                                          bfImageResolution resolution, bool fallBack)
{
    if (!document || !document->IsOpen())
        return {};
    const BfImage& image = *document->GetImage(imageIndex);
    XpSharedPtr<BfPixmap> pixmap = image.GetPixmap(type, resolution);
    while (!pixmap && fallBack && resolution > BF_RESOLUTION_SMALL) {
        resolution = bfImageResolution(resolution - 1);
        pixmap = image.GetPixmap(type, resolution);
    }
    return pixmap;
}

void BfDocumentController::PrepareViewPixmap(const XpSharedPtr<BfDocument>& document,
                                             const BfViewRenderPlan& plan)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    if (!document->IsOpen())
        return;
    BfImage& image = *document->GetImage(plan.imageIndex);
    if (plan.imageIndex == 0 && image.GetAspectMode() != plan.aspectMode)
        document->StopRendering();
    {
        const XpSingleLock lock(document->GetStateLock());
        image.SetAspectMode(plan.aspectMode);
        const XpSharedPtr<BfPixmap> pixmap = image.GetPixmap(plan.pixmapType, plan.resolution);
        if (!pixmap) {
            if (!BuildDisplayPixmap(document, plan.pixmapType, plan.imageIndex))
                ReportNoMemory(document);
            return;
        }
        if (pixmap->GetColorSpace() != plan.colorSpace) {
            image.SetColorSpace(plan.pixmapType, plan.colorSpace);
            image.InvalidatePixmapType(plan.pixmapType);
        }
    }
    // The copy in the compare view isn't developed again.
    if (plan.imageIndex == 0)
        document->ContinueRendering();
}
