#pragma once

#include "XpComboSyncObject.h"
#include "XpProcessLock.h"

#include <thread>

// A mutex that also excludes this user's other processes that use the same name. Its owner may take it
// again. The only timeouts are -1 and 0.
class XpMutex : public XpComboSyncObject
{
public:
    explicit XpMutex(const XpString& name) : m_processLock(name) {}

    XpResult LockTimeout(int seconds) override;
    XpResult Unlock() override; // changes nothing when another thread holds it
    const XpProcessLock& GetProcessLock() const { return m_processLock; } // for the owner

private:
    std::thread::id m_owner;
    int m_level = 0;
    XpProcessLock m_processLock; // only the owner uses it, so m_cs doesn't guard it
};
