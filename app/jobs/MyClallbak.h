#pragma once

#include "BfNotification.h"
#include "IVmSaveCallback.h"
#include "XpImageIo.h"

#include <stop_token>

// Tells the progress dialog how far the codecs and the engine are with writing a file, and tells them when
// the user cancels.
class MyClallbak : public XpImageIoProgressCallback, public quor_velmic::IVmSaveCallback
{
public:
    // The notification is posted again and again, with offset + percent x scale.
    MyClallbak(std::stop_token cancel, XpSharedPtr<BfNotificationProgress> progress, int offset, int scale)
        : m_cancel(std::move(cancel)), m_progress(std::move(progress)), m_offset(offset), m_scale(scale)
    {
    }

    int OnProgress(int percent) override;
    bool OnProgressSaving(double fraction) override;

private:
    const std::stop_token m_cancel;
    const XpSharedPtr<BfNotificationProgress> m_progress;
    const int m_offset;
    const int m_scale;
};
