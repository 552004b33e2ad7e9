#pragma once

#include "XpComboSyncObject.h"

#include <thread>

// Many readers or one writer. A waiting writer holds back new readers. The writer may take the write lock
// again, but no read lock. A reader must take neither again, or it may wait for itself.
class XpRwLock : public XpComboSyncObject
{
public:
    // Takes the write lock, as Lock and TryLock do.
    XpResult LockTimeout(int seconds) override;
    XpResult RdLock(int seconds);
    XpResult TryRdLock() { return RdLock(0); }
    XpResult Unlock() override; // the writer's lock, or from any other thread a reader's

private:
    int m_readers = 0;
    int m_writeLevel = 0;
    int m_waitingWriters = 0;
    std::thread::id m_owner;
};
