#include "XpComboSyncObject.h"

#include "XpSemaphore.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <ctime>

XpComboSyncObject::XpComboSyncObject()
{
    pthread_condattr_t attributes;
    pthread_condattr_init(&attributes);
    pthread_condattr_setclock(&attributes, CLOCK_MONOTONIC); // timeouts hold when the clock is set
    pthread_cond_init(&m_pthreadCond, &attributes);
    pthread_condattr_destroy(&attributes);
}

XpComboSyncObject::~XpComboSyncObject()
{
    pthread_cond_destroy(&m_pthreadCond);
}

XpResult XpComboSyncObject::WaitForSignal(int seconds)
{
    if (seconds == 0)
        return XpErrSyncBusy;
    if (seconds < 0)
        return XpThreadErrorToResult(pthread_cond_wait(&m_pthreadCond, &m_cs.m_pthreadMutex));
    timespec deadline;
    clock_gettime(CLOCK_MONOTONIC, &deadline);
    deadline.tv_sec += seconds;
    return XpThreadErrorToResult(pthread_cond_timedwait(&m_pthreadCond, &m_cs.m_pthreadMutex, &deadline));
}

void XpComboSyncObject::Signal()
{
    pthread_cond_broadcast(&m_pthreadCond);
    for (XpSemaphore* listener : m_listeners)
        (void)listener->Unlock();
}

void XpComboSyncObject::AddListener(XpSemaphore* listener)
{
    const XpSingleLock lock(&m_cs);
    if (std::ranges::find(m_listeners, listener) == m_listeners.end())
        m_listeners.push_back(listener);
}

void XpComboSyncObject::RemoveListener(XpSemaphore* listener)
{
    const XpSingleLock lock(&m_cs);
    std::erase(m_listeners, listener);
}
