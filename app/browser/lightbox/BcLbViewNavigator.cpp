#include "BcLbViewNavigator.h"

#include "BcLbViewController.h"
#include "BfConfiguration.h"

namespace {

constexpr xpint32 side = 160;
constexpr xpint32 border = 4;

BcLbLayout GetLayout()
{
    const XpSharedPtr<BcLbDocument> document = BcLbViewImage::GetDocument();
    return document ? document->GetLayout() : BcLbLayout();
}

XpSize FitImage(const XpSize& image)
{
    XpSize size{side, side};
    if (image.w > 0 && image.h > 0)
        XpFitSize(image.w, image.h, side, side, size.w, size.h);
    return size;
}

} // namespace

BcLbViewNavigator::BcLbViewNavigator()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->AddObserver(this);
}

BcLbViewNavigator::~BcLbViewNavigator()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->RemoveObserver(this);
}

void BcLbViewNavigator::Update(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED:
    case BF_NOTIFY_LIGHTBOX_UPDATE:
    case BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED:
    case BF_NOTIFY_LIGHTBOX_PREVIEW_READY:
    case BF_NOTIFY_LIGHTBOX_RENDERED:
        (void)PostNotification(notification);
        UpdateUI();
        break;
    case BF_NOTIFY_LIGHTBOX_REDRAW:
        UpdateUI();
        break;
    default:
        break;
    }
}

bool BcLbViewNavigator::IsShown() const
{
    const BfConfiguration* configuration = BfGetConfiguration();
    const BcLbLayout layout = GetLayout();
    return configuration && configuration->GetShowNavigator() && layout.area.Size() != layout.imageSize;
}

XpSize BcLbViewNavigator::GetImageSize() const
{
    return FitImage(GetLayout().imageSize);
}

XpRect BcLbViewNavigator::GetVisibleRect() const
{
    const BcLbLayout layout = GetLayout();
    const XpSize image = layout.imageSize;
    if (image.w <= 0 || image.h <= 0)
        return {0, 0, side, side};
    const XpSize size = FitImage(image);
    const auto scale = [](xpint32 at, xpint32 length, xpint32 imageLength) {
        return xpint32(int64_t{at} * (length - 2 * border) / imageLength + border);
    };
    return {scale(layout.area.left, size.w, image.w), scale(layout.area.top, size.h, image.h),
            scale(layout.area.right, size.w, image.w), scale(layout.area.bottom, size.h, image.h)};
}
