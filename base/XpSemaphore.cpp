#include "XpSemaphore.h"

#include "XpSingleLock.h"

XpResult XpSemaphore::LockTimeout(int seconds)
{
    const XpSingleLock lock(&m_cs);
    while (m_count == 0) {
        if (const XpResult result = WaitForSignal(seconds))
            return result;
    }
    --m_count;
    return XpOK;
}

XpResult XpSemaphore::Unlock()
{
    const XpSingleLock lock(&m_cs);
    if (m_maxCount == noMaximum || m_count < m_maxCount)
        ++m_count;
    if (m_count > 0)
        Signal();
    return XpOK;
}
