#include "BfNotification.h"

#include "BfNotificationManager.h"
#include "BfShell.h"

BfNotification::BfNotification(bfNotificationType type, const XpSharedPtr<BfDocumentObject>& sender,
                               bfNotificationCode code, const XpSharedPtr<BfObject>& data, bool isWaitable,
                               bool isBroadcast)
    : m_type(type), m_code(code), m_isWaitable(isWaitable), m_isBroadcast(isBroadcast), m_sender(sender),
      m_data(data)
{
}

XpSharedPtr<BfDocument> BfNotification::GetDocument() const
{
    const bool isOfDocuments = m_type != BF_TYPE_LIGHTBOX && m_type != BF_TYPE_THUMBNAIL;
    BfDocument* document = isOfDocuments && m_sender ? m_sender->AsDocument() : nullptr;
    return document ? XpSharedPtr<BfDocument>(m_sender, document) : nullptr;
}

void BfNotification::SetResult(int result)
{
    m_result = result;
    m_isAnswered = true;
    BfWakeWaiters();
}

XpResult BfNotification::Wait(int timeout)
{
    if (!m_isWaitable)
        return XpErrFile;
    const auto isDecided = [this] {
        const BfNotificationManager* manager = BfGetNotificationManager();
        return m_isAnswered || !manager || !manager->IsAsking();
    };
    if (!BfWaitUntil(isDecided, timeout))
        return XpErrSyncBusy;
    if (!m_isAnswered)
        SetResult(BF_PROMPT_CANCEL);
    return XpOK;
}
