#pragma once

#include "XpRwLock.h"

// Holds a lock for reading, for the length of a scope. For writing there is XpSingleLock.
class [[nodiscard]] XpReadLock
{
public:
    explicit XpReadLock(XpRwLock* lock) : m_lock(lock) { (void)m_lock->RdLock(-1); }
    ~XpReadLock() { (void)m_lock->Unlock(); }
    XpReadLock(const XpReadLock&) = delete;
    XpReadLock& operator=(const XpReadLock&) = delete;

private:
    XpRwLock* m_lock;
};
