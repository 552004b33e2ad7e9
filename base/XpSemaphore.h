#pragma once

#include "XpComboSyncObject.h"

#include <cstdint>

// A count that Lock lowers, waiting while it is 0, and Unlock raises up to a maximum.
class XpSemaphore : public XpComboSyncObject
{
public:
    static constexpr uint32_t noMaximum = 0xffffffff;

    XpSemaphore(uint32_t count, uint32_t maximum) : m_count(count), m_maxCount(maximum) {}

    XpResult LockTimeout(int seconds) override;
    XpResult Unlock() override; // changes nothing at the maximum

private:
    uint64_t m_count;
    uint32_t m_maxCount;
};
