#pragma once

#include "XpCriticalSection.h"

#include <vector>

class XpSemaphore;

// The base of what threads wait for: a mutex, a condition, and semaphores that hear of every change.
// Every timeout counts whole seconds; -1 waits for ever and 0 only tries. A wait that ends without the
// object answers XpErrSyncBusy.
class XpComboSyncObject : public XpSyncObject
{
public:
    XpComboSyncObject();
    ~XpComboSyncObject() override;

    XpResult Lock() override { return LockTimeout(-1); }
    XpResult TryLock() override { return LockTimeout(0); }
    virtual XpResult LockTimeout(int seconds) = 0;

    // A listener's count rises whenever this object may have become free. An object's mutex is held
    // while it does so: nobody takes an object while holding the mutex of a listener.
    void AddListener(XpSemaphore* listener);
    void RemoveListener(XpSemaphore* listener);

protected:
    // Both are called with m_cs held, once; the wait gives it back meanwhile.
    XpResult WaitForSignal(int seconds);
    void Signal();

    XpCriticalSection m_cs; // guards all state, that of the derived classes too

private:
    std::vector<XpSemaphore*> m_listeners;
    pthread_cond_t m_pthreadCond;
};
