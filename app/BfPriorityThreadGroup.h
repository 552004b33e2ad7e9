#pragma once

#include "XpThread.h"

#include <vector>

// Worker threads that belong together and run with more priority while their window is in front.
class BfPriorityThreadGroup
{
public:
    BfPriorityThreadGroup(const void* key, std::vector<XpThread*> threads, int activePriority);

    const void* GetKey() const { return m_key; }
    // Stops at the first thread whose priority can't be changed, and returns the reason.
    XpResult SetActive(bool isActive);

private:
    const void* const m_key;
    const std::vector<XpThread*> m_threads; // their owners join them
    const int m_activePriority;
    bool m_isActive = false;
};
