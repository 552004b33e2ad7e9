#include "BfViewHistogram.h"

#include "BcLbViewController.h"
#include "BfDocument.h"

BfViewHistogram::BfViewHistogram()
{
    Observe();
}

XpResult BfViewHistogram::CreateImageForLightbox(int width, int height)
{
    m_isForLightbox = true;
    return CreateImage(width, height);
}

void BfViewHistogram::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (m_isForLightbox)
        FollowLightbox(*notification);
    else
        FollowDocument(*notification);
}

void BfViewHistogram::FollowDocument(BfNotification& notification)
{
    const XpSharedPtr<BfDocument> document = notification.GetDocument();
    if (!document)
        return;
    switch (notification.GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        if (document != BfDocument::GetCurrent())
            return;
        SetDocument(document);
        m_histogram.SetDocument(document);
        notification.SetHandled(true);
        break;
    case BF_NOTIFY_DOCUMENT_CLOSED:
        if (document != GetDocument())
            return;
        SetDocument({});
        m_histogram.SetDocument({});
        notification.SetHandled(true);
        break;
    case BF_NOTIFY_HISTOGRAM_UPDATED:
        if (document != GetDocument())
            return;
        break;
    default:
        return;
    }
    Redraw();
    UpdateUI();
}

void BfViewHistogram::FollowLightbox(const BfNotification& notification)
{
    if (notification.GetNotificationType() != BF_TYPE_LIGHTBOX)
        return;
    switch (notification.GetCode()) {
    case BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED:
    case BF_NOTIFY_LIGHTBOX_RENDERED: {
        const BcLbViewController* lightbox = BfGetLightboxViewController();
        const XpSharedPtr<BcLbDocument> document = lightbox ? lightbox->GetDocument() : nullptr;
        const XpSharedPtr<BfPixmap> picture = document ? document->GetHistogramPixmap() : nullptr;
        if (document && !picture)
            return; // it may come with a later event
        (void)m_histogram.ComputeHistograms(picture ? picture->GetXpPixmap() : nullptr,
                                            document ? document->GetAspectRect() : XpRect());
        Redraw();
        UpdateUI();
        break;
    }
    case BF_NOTIFY_LIGHTBOX_UPDATE:
        UpdateUI();
        break;
    default:
        break;
    }
}
