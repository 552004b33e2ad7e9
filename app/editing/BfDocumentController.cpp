#include "BfDocumentController.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfOperationSettings.h"
#include "BfPixelInformation.h"
#include "BfPointImage.h"
#include "XpSingleLock.h"

namespace {

// Calls `step` `count` times, but at most `available` times, and returns the last result.
template <class Step>
XpResult Repeat(const XpSharedPtr<BfDocument>& document, int count, int available, Step step)
{
    XpResult result = XpOK;
    for (int i = 0; i < std::min(count, available); ++i)
        result = step(document);
    return result;
}

void AnswerPixelRequest(const XpSharedPtr<BfDocument>& document, const BfPointImage& request)
{
    const BfImage& image = *document->GetImage(request.imageIndex);
    const XpRect displayed = image.GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    const XpSharedPtr<BfPixmap> pixmap = image.GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    const XpPoint point{request.x, request.y};
    if (!pixmap || !displayed.PtInRect(point))
        return;

    XpSharedPtr<BfPixelInformation> information;
    {
        const BfDisplayLock lock(*document);
        const XpPixmapNSImageRGBA8* pixels = pixmap->GetXpPixmap();
        if (!pixels || point.x >= pixels->width || point.y >= pixels->height)
            return;
        const xpint8u* pixel = pixels->Row(point.y) + ptrdiff_t{4} * point.x;
        information = std::make_shared<BfPixelInformation>(
            point, XpPoint{point.x - displayed.left, point.y - displayed.top}, pixel[0], pixel[1], pixel[2],
            document, XpSize{pixels->width, pixels->height});
    }
    BfPostEvent(document, BF_NOTIFY_PIXEL_INFO_READY, information);
}

} // namespace

XpResult BfDocumentController::Undo(const XpSharedPtr<BfDocument>& document)
{
    if (!document || !document->IsOpen())
        return XpOK;
    const XpSingleLock operation(document->GetOperationLock());
    return document->GetCommandProcessor()->Undo(document->GetCommandHistory()->PeekUndo());
}

XpResult BfDocumentController::Redo(const XpSharedPtr<BfDocument>& document)
{
    if (!document || !document->IsOpen())
        return XpOK;
    const XpSingleLock operation(document->GetOperationLock());
    return document->GetCommandProcessor()->Redo(document->GetCommandHistory()->PeekRedo());
}

XpResult BfDocumentController::MultiUndo(const XpSharedPtr<BfDocument>& document, int count)
{
    if (!document)
        return XpOK;
    return Repeat(document, count, document->GetCommandHistory()->GetUndoCount(),
                  [this](const auto& changed) { return Undo(changed); });
}

XpResult BfDocumentController::MultiRedo(const XpSharedPtr<BfDocument>& document, int count)
{
    if (!document)
        return XpOK;
    return Repeat(document, count, document->GetCommandHistory()->GetRedoCount(),
                  [this](const auto& changed) { return Redo(changed); });
}

void BfDocumentController::ClearHistory(const XpSharedPtr<BfDocument>& document)
{
    if (!document || !document->IsOpen())
        return;
    document->GetCommandHistory()->Clear();
    BfPostEvent(document, BF_NOTIFY_COMMAND_HISTORY_CHANGED);
}

void BfDocumentController::SetTool(int tool)
{
    BfGetOperationSettings()->SetTool(tool);
    BfPostEvent(BfDocument::GetCurrent(), BF_NOTIFY_TOOL_CHANGED);
}

void BfDocumentController::SetColorManagement(bool useMonitorProfile, const XpString& profilePath)
{
    BfGetConfiguration()->SetUseMonitorProfile(useMonitorProfile);
    BfGetConfiguration()->SetMonitorProfilePath(profilePath);
    BfPostEvent({}, BF_NOTIFY_COLOR_MANAGEMENT_CHANGED);
}

void BfDocumentController::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (notification->GetNotificationType() != BF_TYPE_INTERNAL)
        return;
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    const bool isOpen = document && document->IsOpen();
    switch (notification->GetCode()) {
    case BF_NOTIFY_PIXEL_INFO_REQUEST:
        if (const auto* request = dynamic_cast<const BfPointImage*>(notification->GetData().get());
            request && isOpen)
            AnswerPixelRequest(document, *request);
        break;
    case BF_NOTIFY_RENDERING_COMPLETED:
        if (isOpen)
            BfPostEvent(document, BF_NOTIFY_IMAGE_UPDATED);
        notification->SetHandled(true);
        break;
    case BF_NOTIFY_IMAGE_ROTATED:
        if (isOpen)
            BfPostEvent(document, BF_NOTIFY_IMAGE_GEOMETRY_CHANGED);
        break;
    default:
        break;
    }
}
