#include "XpCriticalSection.h"

#include <cerrno>

XpCriticalSection::XpCriticalSection()
{
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(&m_pthreadMutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

XpCriticalSection::~XpCriticalSection()
{
    pthread_mutex_destroy(&m_pthreadMutex);
}

XpResult XpCriticalSection::Lock()
{
    return XpThreadErrorToResult(pthread_mutex_lock(&m_pthreadMutex));
}

XpResult XpCriticalSection::Unlock()
{
    return XpThreadErrorToResult(pthread_mutex_unlock(&m_pthreadMutex));
}

XpResult XpCriticalSection::TryLock()
{
    return XpThreadErrorToResult(pthread_mutex_trylock(&m_pthreadMutex));
}

XpResult XpThreadErrorToResult(int error)
{
    switch (error) {
    case 0:
        return XpOK;
    case EPERM:
        return XpErrSyncNotOwner;
    case EBUSY:
    case ETIMEDOUT:
        return XpErrSyncBusy;
    case EINVAL:
        return XpErrSyncInvalidArg;
    default:
        return XpErrSync;
    }
}
