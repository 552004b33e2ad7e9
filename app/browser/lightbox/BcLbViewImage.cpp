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
        TakeParameters();
        (void)PostNotification(notification);
        UpdateUI();
        break;
    case BF_NOTIFY_LIGHTBOX_REDRAW:
        (void)PostNotification(notification);
        break;
    case BF_NOTIFY_LIGHTBOX_REFRESH_1:
    case BF_NOTIFY_LIGHTBOX_REFRESH_2:
    case BF_NOTIFY_LIGHTBOX_UPDATE:
    case BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED:
    case BF_NOTIFY_LIGHTBOX_RENDERED:
        UpdateUI();
        break;
    default:
        break;
    }
}

// A file without settings, or one that can't be opened, leaves those of the last one in the viewer, which
// names them.
void BcLbViewImage::TakeParameters()
{
    const XpSharedPtr<BcLbDocument> document = GetDocument();
    if (!document || !document->IsRaw() || document->GetImageSize().w <= 0)
        return;
    const auto settings = document->GetStoredSettings();
    const std::lock_guard lock(m_mutex);
    m_hasParameters = bool(settings);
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
