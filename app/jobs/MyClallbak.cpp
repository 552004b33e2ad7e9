#include "MyClallbak.h"

#include "BfNotificationManager.h"

int MyClallbak::OnProgress(int percent)
{
    const bool isCancelled = m_cancel.stop_requested();
    if (isCancelled)
        m_progress->Cancel();
    else
        m_progress->SetValue(m_offset + percent * m_scale);
    BfPostNotification(m_progress);
    return isCancelled ? XpErrCancelled : 0;
}

bool MyClallbak::OnProgressSaving(double fraction)
{
    return OnProgress(fraction > 0.99 ? 100 : int(fraction * 100)) == 0;
}
