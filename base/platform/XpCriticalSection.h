#pragma once

#include "XpSyncObject.h"

#include <pthread.h>

// A mutex that its owner may lock again; it is free for others after as many unlocks.
class XpCriticalSection : public XpSyncObject
{
public:
    XpCriticalSection();
    ~XpCriticalSection() override;

    XpResult Lock() override;
    XpResult Unlock() override; // XpErrSyncNotOwner when another thread holds it
    XpResult TryLock() override;

private:
    friend class XpComboSyncObject; // waits on a condition with this mutex

    pthread_mutex_t m_pthreadMutex;
};

// The result code for an error number of the thread library.
XpResult XpThreadErrorToResult(int error);
