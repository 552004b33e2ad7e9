#pragma once

#include "XpComboSyncObject.h"

// Holds threads back until it is set, and then lets all of them pass until it is reset.
class XpManualEvent : public XpComboSyncObject
{
public:
    explicit XpManualEvent(bool set) : m_ok(set) {}

    XpResult LockTimeout(int seconds) override;
    XpResult Wait(int seconds) { return LockTimeout(seconds); }
    XpResult Unlock() override; // sets it
    void SetState(bool set);

private:
    bool m_ok;
};
