#include "BfViewNavigator.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "XpSingleLock.h"

BfViewNavigator::BfViewNavigator()
{
    Observe();
}

XpRect BfViewNavigator::GetImageRect() const
{
    const XpSingleLock lock(&m_viewLock);
    return m_imageRect;
}

XpRect BfViewNavigator::GetVisibleRect() const
{
    const XpSingleLock lock(&m_viewLock);
    return m_visibleRect;
}

void BfViewNavigator::SetDragging(bool isDragging)
{
    const XpSingleLock lock(&m_viewLock);
    m_isDragging = isDragging;
}

void BfViewNavigator::DragTo(const XpRect& rectangle)
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    {
        const XpSingleLock lock(&m_viewLock);
        if (m_isDragging)
            m_visibleRect = rectangle;
    }
    BfGetDocumentController()->SetVisibleRect(document, rectangle);
    BfGetDocumentController()->OnVisibleRectChanged(document, 0);
}

XpSharedPtr<BfPixmap> BfViewNavigator::GetThumbnailPixmap() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    for (const bfImageResolution resolution :
         {BF_RESOLUTION_SMALL, BF_RESOLUTION_PREVIEW, BF_RESOLUTION_FULL}) {
        if (const XpSharedPtr<BfPixmap> pixmap =
                BfGetDocumentController()->GetViewPixmap(document, BF_PIXMAP_DISPLAY, 0, resolution, false))
            return pixmap;
    }
    return {};
}

void BfViewNavigator::RefreshRectangles()
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document || !document->IsOpen())
        return;
    const XpRect image = document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    const XpRect visible = document->GetViewSettings()->GetVisibleRect();
    const XpSingleLock lock(&m_viewLock);
    if (m_isDragging)
        return; // or the frame would jump back below the mouse
    m_imageRect = image;
    m_visibleRect = visible;
}

void BfViewNavigator::Update(const XpSharedPtr<BfNotification>& notification)
{
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    const bool isOwn = document && document == GetDocument();
    switch (notification->GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        if (document != BfDocument::GetCurrent())
            return;
        SetDocument(document);
        RefreshRectangles();
        notification->SetHandled(true);
        break;
    case BF_NOTIFY_DOCUMENT_CLOSED:
        if (!isOwn)
            return;
        SetDocument({});
        break;
    case BF_NOTIFY_RENDERING_COMPLETED:
        // Raw files have a small picture of their own, which is announced by itself.
        if (!isOwn || document->GetFileKind() == BF_FILE_KIND_RAW)
            return;
        RefreshRectangles();
        break;
    case BF_NOTIFY_IMAGE_GEOMETRY_CHANGED:
    case BF_NOTIFY_ZOOM_CHANGED:
    case BF_NOTIFY_VISIBLE_RECT_CHANGED:
    case BF_NOTIFY_VIEW_SYNC:
    case BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED:
        if (!isOwn)
            return;
        RefreshRectangles();
        break;
    default:
        return;
    }
    UpdateUI();
}
