#pragma once

#include "XpSemaphore.h"

// Waits until one of two objects is free, and locks it; when both are free, it takes the first. Gives up when
// neither is released for `seconds`; -1 waits for ever. The semaphore, made with the count 0, belongs to the
// waiting thread and may serve for many waits.
class [[nodiscard]] XpMultiLockOne
{
public:
    XpMultiLockOne(bool unlockOnDestroy, XpComboSyncObject* first, XpComboSyncObject* second,
                   XpSemaphore* semaphore, int seconds);
    ~XpMultiLockOne();
    XpMultiLockOne(const XpMultiLockOne&) = delete;
    XpMultiLockOne& operator=(const XpMultiLockOne&) = delete;

    int GetIndex() const { return m_index; } // 0 or 1 for the object taken, -1 for none

private:
    XpComboSyncObject* const m_objects[2];
    bool m_unlockOnDestroy;
    int m_index = -1;
};
