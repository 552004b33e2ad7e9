#pragma once

#include "XpResult.h"

// Anything that a thread can take and give back: mutexes, events, semaphores.
class XpSyncObject
{
public:
    XpSyncObject() = default;
    XpSyncObject(const XpSyncObject&) = delete;
    XpSyncObject& operator=(const XpSyncObject&) = delete;
    virtual ~XpSyncObject() = default;

    virtual XpResult Lock() = 0; // waits for as long as it takes
    virtual XpResult Unlock() = 0;
    virtual XpResult TryLock() = 0; // XpErrSyncBusy when it isn't free at once
};
