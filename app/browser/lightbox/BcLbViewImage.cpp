#include "BcLbViewImage.h"

#include "BcLbViewController.h"
#include "BfStringsManager.h"
#include "XpPathText.h"

BcLbViewImage::BcLbViewImage()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->AddObserver(this);
}

BcLbViewImage::~BcLbViewImage()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->RemoveObserver(this);
}

XpSharedPtr<BcLbDocument> BcLbViewImage::GetDocument()
{
    const BcLbViewController* controller = BfGetLightboxViewController();
    return controller ? controller->GetDocument() : nullptr;
}

void BcLbViewImage::Update(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED:
    case BF_NOTIFY_LIGHTBOX_RENDERED:
        TakeParameters();
        (void)PostNotification(notification);
        UpdateUI();
        break;
    case BF_NOTIFY_LIGHTBOX_REDRAW:
        (void)PostNotification(notification);
        break;
    case BF_NOTIFY_LIGHTBOX_UPDATE:
    case BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED:
        UpdateUI();
        break;
    default:
        break;
    }
}

// Until the settings of the next file are read, those of the last one stay, under the name of their file.
void BcLbViewImage::TakeParameters()
{
    const XpSharedPtr<BcLbDocument> document = GetDocument();
    if (!document)
        return;
    const auto settings = document->GetSettings();
    const std::lock_guard lock(m_mutex);
    m_hasParameters = document->IsRaw() && (settings || m_hasParameters);
    if (!settings)
        return;
    m_parameters.Set(*settings, 0, 0, 0, 0);
    m_parameters.SetName(XpGetFileTitle(document->GetFilePath()) + ": " +
                         BfGetString("Strings/VersionStack/Current"));
}

BfDevelopmentParameters BcLbViewImage::GetParameters() const
{
    const std::lock_guard lock(m_mutex);
    return m_parameters;
}

bool BcLbViewImage::HasParameters() const
{
    const std::lock_guard lock(m_mutex);
    return m_hasParameters;
}
