#pragma once

#include "XpString.h"

#include "XpResult.h"

// An exclusive lock between the processes of one user: a file in the user's own run-time folder, or in
// another one, as long as somebody holds it. The system frees it when its process ends, however that ends.
// For one thread at a time.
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

    // While it is held: a line that only the next owner gets, if this one dies with the lock.
    void LeaveNote(const XpString& note) const;
    XpString ReadNote() const;

private:
    XpString m_name;
    XpString m_folder;
    XpString m_path; // while it is held
    int m_descriptor = -1;
};
