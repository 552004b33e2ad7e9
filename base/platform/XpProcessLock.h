#pragma once

#include "XpString.h"

#include "XpResult.h"

// An exclusive lock between the processes of one user. It's a locked file in the user's own run-time folder,
// or in `folder`. The system frees the lock when the process ends, however that ends. For one thread at a
// time.
class XpProcessLock
{
public:
    explicit XpProcessLock(const XpString& name, const XpString& folder = "") : m_name(name), m_folder(folder)
    {
    }
    ~XpProcessLock() { Unlock(); }
    XpProcessLock(const XpProcessLock&) = delete;
    XpProcessLock& operator=(const XpProcessLock&) = delete;

    // XpErrSyncBusy when another process holds it and `wait` is false; XpErrSyncSemaphoreGone when
    // the file can't be made.
    XpResult Lock(bool wait);
    void Unlock();

    // For the owner of the lock: a line for the next owner, who finds it only if this process dies without
    // unlocking.
    void LeaveNote(const XpString& note) const;
    XpString ReadNote() const;

private:
    XpString m_name;
    XpString m_folder;
    XpString m_path; // while it is held
    int m_descriptor = -1;
};
