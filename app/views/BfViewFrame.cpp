#include "BfViewFrame.h"

#include "BfDocument.h"

#include <algorithm>

namespace {

constexpr bfNotificationCode documentEvents[] = {
    BF_NOTIFY_DOCUMENT_LOADED,  BF_NOTIFY_IMAGE_GEOMETRY_CHANGED, BF_NOTIFY_DEVELOPMENT_CHANGED,
    BF_NOTIFY_ZOOM_CHANGED,     BF_NOTIFY_TWO_PANE_CHANGED,       BF_NOTIFY_VIEW_FRAME_CHANGED,
    BF_NOTIFY_PIXEL_INFO_READY,
};

constexpr bfNotificationCode lightboxEvents[] = {
    BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED,
    BF_NOTIFY_LIGHTBOX_UPDATE,
    BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED,
};

template <size_t count>
bool Contains(const bfNotificationCode (&codes)[count], bfNotificationCode code)
{
    return std::ranges::find(codes, code) != std::end(codes);
}

} // namespace

void BfViewFrame::Update(const XpSharedPtr<BfNotification>& notification)
{
    const bfNotificationCode code = notification->GetCode();
    const bfNotificationType type = notification->GetNotificationType();
    if (type == BF_TYPE_LIGHTBOX && Contains(lightboxEvents, code)) {
        PostNotification(notification);
        return;
    }
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    if (!document || !document->IsOpen() || document != GetDocument())
        return;
    if (type == BF_TYPE_PROGRESS || (type == BF_TYPE_INTERNAL && Contains(documentEvents, code))) {
        PostNotification(notification);
        notification->SetHandled(true);
    }
}
