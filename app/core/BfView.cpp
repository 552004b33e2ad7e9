#include "BfView.h"

#include "XpSingleLock.h"

#include <memory>

BfView::~BfView()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->RemoveObserver(this);
}

void BfView::Observe()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->AddObserver(this);
}

void BfView::Update(const XpSharedPtr<BfNotification>& notification)
{
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    if (document && document != GetDocument())
        return;
    if (PostNotification(notification))
        notification->SetHandled(true);
}

void BfView::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    XpSharedPtr<BfDocument> previous = document; // freed without the lock: this may delete the document
    const XpSingleLock lock(&m_viewLock);
    m_document.swap(previous);
}

XpSharedPtr<BfDocument> BfView::GetDocument() const
{
    const XpSingleLock lock(&m_viewLock);
    return m_document;
}

void ReleaseViewPeer(IBfNotificationObserver* view)
{
    std::unique_ptr<IBfNotificationObserver> owned(view);
    if (auto* plug = dynamic_cast<BfUIPlug*>(view))
        plug->SetCallbacks(nullptr, nullptr, nullptr);
    if (BfNotificationManager* manager = BfGetNotificationManager(); manager && view)
        manager->RemoveAndDeleteObserver(std::move(owned));
}
