#pragma once

#include "XpString.h"

class XpProcessLock;

// An exclusive lock between all who write a file, also as other users and on other computers. It's an empty,
// hidden file beside the target that exists as long as somebody holds the lock. Whoever only reads takes no
// lock.
//
// Where no such file can be made, nobody waits. A lock file that a dead program has left is removed after
// half a minute. If that was a program of this user on this computer, it's removed at once: such programs
// first take the lock `programs`, and leave a note of their lock file there.
class [[nodiscard]] XpWriterLock
{
public:
    explicit XpWriterLock(const XpString& target, const XpProcessLock* programs = nullptr);
    ~XpWriterLock();
    XpWriterLock(const XpWriterLock&) = delete;
    XpWriterLock& operator=(const XpWriterLock&) = delete;

private:
    const XpString m_path;
    bool m_isHeld = false;
};

// Whether somebody holds such a lock for the file.
bool XpIsBeingWritten(const XpString& path);

// Call this before reading a file that other computers write, too: it waits until this computer sees what the
// server has. Returns false when that takes too long.
[[nodiscard]] bool XpAwaitLatest(const XpString& path);
