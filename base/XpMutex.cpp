#include "XpMutex.h"

#include "XpSingleLock.h"

XpResult XpMutex::LockTimeout(int seconds)
{
    if (seconds != 0 && seconds != -1)
        return XpErrSyncInvalidArg;
    {
        const XpSingleLock lock(&m_cs);
        const std::thread::id self = std::this_thread::get_id();
        while (m_level > 0 && m_owner != self) {
            if (const XpResult result = WaitForSignal(seconds))
                return result;
        }
        m_owner = self;
        if (++m_level > 1)
            return XpOK;
    }
    const XpResult result = m_processLock.Lock(seconds == -1);
    if (result != XpOK) {
        const XpSingleLock lock(&m_cs);
        m_level = 0;
        m_owner = {};
        Signal();
    }
    return result;
}

XpResult XpMutex::Unlock()
{
    const XpSingleLock lock(&m_cs);
    if (m_level > 0 && m_owner == std::this_thread::get_id() && --m_level == 0) {
        m_processLock.Unlock();
        m_owner = {};
        Signal();
    }
    return XpOK;
}
