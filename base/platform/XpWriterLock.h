#pragma once

#include "XpString.h"

class XpProcessLock;

// An exclusive lock between all who write a file, also as other users and on other computers: an empty,
// hidden file beside it, as long as somebody holds it. Whoever only reads takes no lock.
//
// Where no such file can be made, nobody waits. One that a dead program has left is removed after half a
// minute; at once if `programs`, a lock that this user's programs on this computer take before, tells that it
// was one of them.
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

// Whether somebody has such a lock.
bool XpIsBeingWritten(const XpString& path);

// Before a file is read that other computers write: waits until this one gets what the server has. False when
// that takes too long.
[[nodiscard]] bool XpAwaitLatest(const XpString& path);
