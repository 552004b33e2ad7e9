#include "XpManualEvent.h"

#include "XpSingleLock.h"

XpResult XpManualEvent::LockTimeout(int seconds)
{
    const XpSingleLock lock(&m_cs);
    XpResult result = XpOK;
    while (!m_ok && result == XpOK)
        result = WaitForSignal(seconds);
    return m_ok ? XpOK : result;
}

XpResult XpManualEvent::Unlock()
{
    SetState(true);
    return XpOK;
}

void XpManualEvent::SetState(bool set)
{
    const XpSingleLock lock(&m_cs);
    m_ok = set;
    if (set)
        Signal();
}
