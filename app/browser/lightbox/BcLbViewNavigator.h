#pragma once

#include "BfNotificationManager.h"
#include "BfUIPlug.h"
#include "XpGeometry.h"

// The model of the small picture with a frame around the part that the pane shows. Its owner releases it with
// ReleaseViewPeer. Until then, UpdateUI tells the owner of every change. The owner also gets
// BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED, BF_NOTIFY_LIGHTBOX_PREVIEW_READY and BF_NOTIFY_LIGHTBOX_RENDERED, after
// which the small picture may have another size.
class BcLbViewNavigator : public IBfNotificationObserver, public BfUIPlug
{
public:
    BcLbViewNavigator();
    ~BcLbViewNavigator() override;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

    // Only while the pane shows a part of the picture, if the user wants it.
    bool IsShown() const;
    // At most 160 x 160, with the border.
    XpSize GetImageSize() const;
    // The frame, inside the border.
    XpRect GetVisibleRect() const;
};
