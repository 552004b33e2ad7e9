#include "BfDocument.h"
#include "BfDocumentController.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <cmath>

// Scales go in steps of whole factors: 1/20, 1/19 ... 1/2, 1, 2, 3, 4.

namespace {

constexpr int largestDivisor = 20;

double StepUp(double scale)
{
    if (scale >= 1)
        return std::floor(scale) + 1;
    for (int divisor = 2; divisor <= largestDivisor; ++divisor)
        if (scale >= 1.0 / divisor)
            return 1.0 / (divisor - 1);
    return 1.0 / largestDivisor;
}

double StepDown(double scale)
{
    if (scale > 1)
        return std::ceil(scale) - 1;
    for (int divisor = largestDivisor - 1; divisor > 1; --divisor)
        if (scale <= 1.0 / divisor)
            return 1.0 / (divisor + 1);
    return 1.0 / 2;
}

// Windows show scales as whole percentages: a step that the user can't see is skipped.
bool LooksEqual(double a, double b)
{
    return int((a + 0.005) * 100) == int((b + 0.005) * 100);
}

struct Centre
{
    explicit Centre(const BfViewSettings& view)
    {
        const XpRect visible = view.GetVisibleRect();
        x = 0.5 * (visible.left + visible.right);
        y = 0.5 * (visible.top + visible.bottom);
    }

    double x;
    double y;
};

} // namespace

void BfDocumentController::SetVisibleRect(const XpSharedPtr<BfDocument>& document, const XpRect& rect)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfViewSettings& view = *document->GetViewSettings();
    if (view.GetVisibleRect() == rect)
        return;
    view.SetVisibleRect(rect);
    BfPostEvent(document, BF_NOTIFY_VISIBLE_RECT_CHANGED);
}

void BfDocumentController::SetZoom(const XpSharedPtr<BfDocument>& document, double scale, double centreX,
                                   double centreY)
{
    // A window without area computes a scale of 0, or NaN.
    if (!document || !(scale > 0))
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfViewSettings& view = *document->GetViewSettings();
    const double oldScale = view.GetScale();
    view.SetScale(scale);
    const double newScale = view.GetScale();
    if (newScale == oldScale)
        return;
    view.SetZoomMode(newScale == view.GetFitScale() ? BF_ZOOM_FIT : BF_ZOOM_FREE);

    // What is visible keeps its size on the screen.
    const XpRect visible = view.GetVisibleRect();
    const double width = visible.Width() * (oldScale / newScale);
    const double height = visible.Height() * (oldScale / newScale);
    const XpRect wanted(xpint32(centreX - 0.5 * width), xpint32(centreY - 0.5 * height),
                        xpint32(centreX + 0.5 * width), xpint32(centreY + 0.5 * height));
    XpRect newVisible;
    newVisible.IntersectRect(wanted,
                             document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL));
    view.SetVisibleRect(newVisible);
    BfPostEvent(document, BF_NOTIFY_ZOOM_CHANGED);
}

void BfDocumentController::ZoomInAt(const XpSharedPtr<BfDocument>& document, double centreX, double centreY)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const double scale = document->GetViewSettings()->GetScale();
    double step = StepUp(scale);
    while (LooksEqual(step, scale))
        step = StepUp(step);
    SetZoom(document, step, centreX, centreY);
}

void BfDocumentController::ZoomOutAt(const XpSharedPtr<BfDocument>& document, double centreX, double centreY)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const BfViewSettings& view = *document->GetViewSettings();
    const double scale = view.GetScale();
    double step = StepDown(scale);
    while (LooksEqual(step, scale) && step > BfViewSettings::smallestScale)
        step = StepDown(step);
    if (view.CanZoomOut() && step > BfViewSettings::smallestScale)
        SetZoom(document, step, centreX, centreY);
}

void BfDocumentController::ZoomIn(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const Centre centre(*document->GetViewSettings());
    ZoomInAt(document, centre.x, centre.y);
}

void BfDocumentController::ZoomOut(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const Centre centre(*document->GetViewSettings());
    ZoomOutAt(document, centre.x, centre.y);
}

void BfDocumentController::SetZoomRatio(const XpSharedPtr<BfDocument>& document, double scale)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const Centre centre(*document->GetViewSettings());
    SetZoom(document, scale, centre.x, centre.y);
}

void BfDocumentController::ZoomTo100(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    SetZoomRatio(document, 1);
    document->GetViewSettings()->SetZoomMode(BF_ZOOM_ACTUAL_PIXELS);
}

void BfDocumentController::ZoomToFit(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    BfViewSettings& view = *document->GetViewSettings();
    if (view.GetZoomMode() == BF_ZOOM_FIT)
        return;
    view.SetZoomMode(BF_ZOOM_FIT);
    BfPostEvent(document, BF_NOTIFY_ZOOM_FIT);
}

void BfDocumentController::FitImage(const XpSharedPtr<BfDocument>& document, double fitScale)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    SetZoomRatio(document, fitScale);
    document->GetViewSettings()->SetZoomMode(BF_ZOOM_FIT);
}
