#pragma once

#include "BfDevelopmentParameters.h"
#include "BfNotificationManager.h"
#include "BfUIPlug.h"

#include <mutex>

class BcLbDocument;

// The model of the pane with the large preview. Its owner gets BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED,
// BF_NOTIFY_LIGHTBOX_RENDERED and BF_NOTIFY_LIGHTBOX_REDRAW, and UpdateUI after all changes, except when the
// picture was only moved. The lightbox controller makes it.
class BcLbViewImage : public IBfNotificationObserver, public BfUIPlug
{
public:
    BcLbViewImage();
    ~BcLbViewImage() override;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

    // What is shown; empty when there is nothing.
    static XpSharedPtr<BcLbDocument> GetDocument();

    // The settings of the raw file shown last, under that file's name.
    BfDevelopmentParameters GetParameters() const;
    bool HasParameters() const; // false when the shown file isn't raw, or there are none

private:
    void TakeParameters();

    mutable std::mutex m_mutex; // guards what follows
    BfDevelopmentParameters m_parameters;
    bool m_hasParameters = false;
};
