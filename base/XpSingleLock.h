#pragma once

#include "XpSyncObject.h"

// Holds an object for the length of a scope. If locking fails, the scope runs unprotected: whoever must know
// calls the object's own Lock.
class [[nodiscard]] XpSingleLock
{
public:
    explicit XpSingleLock(XpSyncObject* object) : m_object(object), m_result(object ? object->Lock() : XpOK)
    {
    }
    ~XpSingleLock()
    {
        if (m_object && m_result == XpOK)
            (void)m_object->Unlock();
    }
    XpSingleLock(const XpSingleLock&) = delete;
    XpSingleLock& operator=(const XpSingleLock&) = delete;

private:
    XpSyncObject* m_object;
    XpResult m_result;
};
