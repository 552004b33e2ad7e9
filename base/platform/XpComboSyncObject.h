#pragma once

#include "XpCriticalSection.h"

#include <vector>

class XpSemaphore;

// The base class of locks, events and semaphores. It has a mutex, a condition to wait on, and listeners:
// semaphores that are raised whenever this object may have become free. With a listener, a thread can wait
// for several objects at once.
//
// Every timeout counts whole seconds; -1 waits for ever and 0 only tries. A wait that ends without the object
// returns XpErrSyncBusy.
class XpComboSyncObject : public XpSyncObject
{
public:
    XpComboSyncObject();
    ~XpComboSyncObject() override;

    XpResult Lock() override { return LockTimeout(-1); }
    XpResult TryLock() override { return LockTimeout(0); }
    virtual XpResult LockTimeout(int seconds) = 0;

    // Listeners are raised while this object's mutex is held. So nobody may lock an object while holding the
    // mutex of one of its listeners.
    void AddListener(XpSemaphore* listener);
    void RemoveListener(XpSemaphore* listener);

protected:
    // Call both with m_cs locked exactly once. WaitForSignal unlocks it while it waits.
    XpResult WaitForSignal(int seconds);
    void Signal();

    XpCriticalSection m_cs; // guards the state, that of the derived classes too

private:
    std::vector<XpSemaphore*> m_listeners;
    pthread_cond_t m_pthreadCond;
};
