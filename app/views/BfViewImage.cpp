#include "BfViewImage.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfPointImage.h"
#include "BfViewRenderPlan.h"

#include <algorithm>
#include <cmath>

namespace {

// The colour space that the display's pixels are marked with.
XpColorSpace GetDisplayColorSpace(const BfDocument& document)
{
    const BfConfiguration* configuration = BfGetConfiguration();
    if (!configuration || !configuration->GetUseMonitorProfile())
        return XpColorSpaceSrgb;
    return document.GetFileKind() == BF_FILE_KIND_RAW ? XpColorSpaceWideGamutD65 : XpColorSpaceAdobeRgb;
}

XpRect Scale(const XpRect& rect, double factor)
{
    const auto scale = [factor](xpint32 edge) { return xpint32(edge * factor + 0.5); };
    return {scale(rect.left), scale(rect.top), scale(rect.right), scale(rect.bottom)};
}

} // namespace

BfViewImage::BfViewImage()
{
    Observe();
}

XpSharedPtr<BfDocument> BfViewImage::GetOpenDocument() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    return document && document->IsOpen() ? document : nullptr;
}

bool BfViewImage::IsActive(BfDocument& document) const
{
    return m_imageIndex == 0 || document.GetViewSettings()->IsTwoPane();
}

XpRect BfViewImage::GetImageRect(BfDocument& document) const
{
    return document.GetImage(m_imageIndex)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
}

XpRect BfViewImage::ToImage(BfDocument& document, const XpRect& rect) const
{
    XpRect result = Scale(rect, 1 / document.GetViewSettings()->GetScale());
    const XpRect image = GetImageRect(document);
    result.OffsetRect(image.left, image.top);
    return result;
}

XpPoint BfViewImage::ToImage(BfDocument& document, const XpPoint& point) const
{
    // The pixel below the pointer, also when it is shown several pixels wide.
    const double scale = document.GetViewSettings()->GetScale();
    const XpRect image = GetImageRect(document);
    return {image.left + xpint32(std::floor(point.x / scale)),
            image.top + xpint32(std::floor(point.y / scale))};
}

void BfViewImage::RequestRendering()
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document || !IsActive(*document))
        return;
    BfViewRenderPlan plan;
    plan.imageIndex = m_imageIndex;
    plan.colorSpace = GetDisplayColorSpace(*document);
    plan.aspectMode = document->GetImageInformation()->GetAspectMode();
    BfGetDocumentController()->PrepareViewPixmap(document, plan);
}

XpSharedPtr<BfPixmap> BfViewImage::GetDisplayPixmap() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document || !document->HasRenderedImage())
        return {};
    return BfGetDocumentController()->GetViewPixmap(document, BF_PIXMAP_DISPLAY, m_imageIndex,
                                                    BF_RESOLUTION_FULL, true);
}

int BfViewImage::GetInterpolationMode() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    return document && document->GetViewSettings()->GetScale() < 1 ? BF_INTERPOLATION_SMOOTH
                                                                   : BF_INTERPOLATION_NONE;
}

bool BfViewImage::IsTwoPane() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    return document && document->GetViewSettings()->IsTwoPane();
}

XpRect BfViewImage::GetImageRect() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    return document ? GetImageRect(*document) : XpRect();
}

XpRect BfViewImage::GetVisibleRect() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    return document ? document->GetViewSettings()->GetVisibleRect() : XpRect();
}

XpSize BfViewImage::GetScaledImageSize() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return {};
    const XpRect upright({0, 0}, GetImageRect(*document).Size());
    return Scale(upright, document->GetViewSettings()->GetScale()).Size();
}

XpRect BfViewImage::GetDrawRect() const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document || !document->GetSelection()->IsValidForPane(m_imageIndex))
        return {};
    XpRect selected = document->GetSelection()->GetRect();
    const XpRect image = GetImageRect(*document);
    selected.OffsetRect(-image.left, -image.top);
    return Scale(selected, document->GetViewSettings()->GetScale());
}

XpRect BfViewImage::ViewRectToImageRect(const XpRect& rect) const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    XpRect result;
    if (document)
        result.IntersectRect(ToImage(*document, rect), GetImageRect(*document));
    return result;
}

void BfViewImage::SetVisibleRect(const XpRect& rect)
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document || !IsActive(*document) || rect == document->GetViewSettings()->GetVisibleRect())
        return;
    BfGetDocumentController()->SetVisibleRect(document, rect);
    BfGetDocumentController()->OnVisibleRectChanged(document, m_imageIndex);
}

void BfViewImage::PostPixelInformation(const XpPoint& point) const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return;
    const XpPoint pixel = ToImage(*document, point);
    BfPostEvent(document, BF_NOTIFY_PIXEL_INFO_REQUEST,
                std::make_shared<BfPointImage>(m_imageIndex, pixel.x, pixel.y));
}

void BfViewImage::ClearPixelInformation() const
{
    if (const XpSharedPtr<BfDocument> document = GetOpenDocument())
        BfPostEvent(document, BF_NOTIFY_PIXEL_INFO_REQUEST,
                    std::make_shared<BfPointImage>(m_imageIndex, -1, -1));
}

void BfViewImage::PickGrayPoint(const XpPoint& point) const
{
    if (const XpSharedPtr<BfDocument> document = GetOpenDocument())
        (void)BfGetDocumentController()->PickImageArea(document, m_imageIndex,
                                                       {ToImage(*document, point), {1, 1}});
}

void BfViewImage::PickGrayArea(const XpRect& rect) const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return;
    XpRect area = ToImage(*document, rect);
    if (area.IsRectEmpty())
        area = {XpPoint{area.left, area.top}, {1, 1}};
    (void)BfGetDocumentController()->PickImageArea(document, m_imageIndex, area);
}

void BfViewImage::ZoomWithTool(const XpRect& rect, bool zoomIn) const
{
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return;
    BfDocumentController& controller = *BfGetDocumentController();
    const BfViewSettings& view = *document->GetViewSettings();
    const XpRect clicked = ToImage(*document, rect);
    XpRect dragged;
    dragged.IntersectRect(clicked, GetImageRect(*document));
    constexpr int largestClick = 3;
    if (dragged.Width() <= largestClick && dragged.Height() <= largestClick) {
        const double x = 0.5 * (clicked.left + clicked.right);
        const double y = 0.5 * (clicked.top + clicked.bottom);
        if (zoomIn)
            controller.ZoomInAt(document, x, y);
        else
            controller.ZoomOutAt(document, x, y);
        return;
    }

    const XpRect visible = view.GetVisibleRect();
    if (visible.IsRectEmpty() || (!zoomIn && !view.CanZoomOut()))
        return;
    const double factor =
        std::min(double(visible.Width()) / dragged.Width(), double(visible.Height()) / dragged.Height());
    const double scale =
        zoomIn ? view.GetScale() * factor : std::max(view.GetScale() / factor, BfViewSettings::smallestScale);
    controller.SetZoom(document, scale, 0.5 * (dragged.left + dragged.right),
                       0.5 * (dragged.top + dragged.bottom));
}

void BfViewImage::SelectArea(const XpRect& rect) const
{
    if (const XpRect area = ViewRectToImageRect(rect); !area.IsRectEmpty())
        BfGetDocumentController()->SelectArea(GetDocument(), m_imageIndex, area);
}

void BfViewImage::UnselectArea() const
{
    BfGetDocumentController()->UnselectArea(GetDocument());
}

void BfViewImage::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (React(notification))
        notification->SetHandled(true);
}

bool BfViewImage::React(const XpSharedPtr<BfNotification>& notification)
{
    const bfNotificationCode code = notification->GetCode();
    if (code == BF_NOTIFY_TOOL_CHANGED) {
        PostNotification(notification);
        return true;
    }
    const XpSharedPtr<BfDocument> document = GetOpenDocument();
    if (!document)
        return false;
    if (code == BF_NOTIFY_COLOR_MANAGEMENT_CHANGED && m_imageIndex == 0) {
        BfGetDocumentController()->RefreshDisplay(document);
        return true;
    }
    // The pane with the copy also learns that it is wanted.
    if (notification->GetDocument() != document ||
        (code != BF_NOTIFY_TWO_PANE_CHANGED && !IsActive(*document)))
        return false;

    switch (code) {
    case BF_NOTIFY_DOCUMENT_LOADED:
    case BF_NOTIFY_IMAGE_GEOMETRY_CHANGED:
        RequestRendering();
        PostNotification(notification);
        return true;
    case BF_NOTIFY_DEVELOPMENT_CHANGED:
        RequestRendering();
        return true;
    case BF_NOTIFY_ZOOM_CHANGED:
    case BF_NOTIFY_ZOOM_FIT:
    case BF_NOTIFY_VISIBLE_RECT_CHANGED:
    case BF_NOTIFY_VIEW_FRAME_CHANGED:
        PostNotification(notification);
        return true;
    case BF_NOTIFY_TWO_PANE_CHANGED:
        PostNotification(notification);
        UpdateUI();
        return true;
    case BF_NOTIFY_IMAGE_UPDATED:
        if (notification->GetNotificationType() != BF_TYPE_INTERNAL)
            return false;
        UpdateUI();
        return true;
    case BF_NOTIFY_VIEW_SYNC:
        UpdateUI();
        return true;
    case BF_NOTIFY_RENDERING_PROGRESS:
        // The picture is complete. Others show the progress.
        if (const auto* progress = dynamic_cast<const BfNotificationProgress*>(notification.get());
            progress && progress->GetValue() == 100)
            UpdateUI();
        return false;
    default:
        return false;
    }
}
