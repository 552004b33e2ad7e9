#include "XpRwLock.h"

#include "XpSingleLock.h"

XpResult XpRwLock::LockTimeout(int seconds)
{
    const XpSingleLock lock(&m_cs);
    const std::thread::id self = std::this_thread::get_id();
    ++m_waitingWriters;
    XpResult result = XpOK;
    while (result == XpOK && (m_readers > 0 || (m_writeLevel > 0 && m_owner != self)))
        result = WaitForSignal(seconds);
    --m_waitingWriters;
    if (result != XpOK) {
        Signal(); // readers that this request held back may go on
        return result;
    }
    ++m_writeLevel;
    m_owner = self;
    return XpOK;
}

XpResult XpRwLock::RdLock(int seconds)
{
    const XpSingleLock lock(&m_cs);
    while (m_writeLevel > 0 || m_waitingWriters > 0) {
        if (const XpResult result = WaitForSignal(seconds))
            return result;
    }
    ++m_readers;
    return XpOK;
}

XpResult XpRwLock::Unlock()
{
    const XpSingleLock lock(&m_cs);
    if (m_writeLevel > 0 && m_owner == std::this_thread::get_id()) {
        if (--m_writeLevel == 0)
            m_owner = {};
    } else if (m_readers > 0) {
        --m_readers;
    }
    Signal();
    return XpOK;
}
