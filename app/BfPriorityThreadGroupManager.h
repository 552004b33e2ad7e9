#pragma once

#include "BfPriorityThreadGroup.h"

#include <mutex>

// Gives priority to the threads of the window in front, and takes it from those of all others. The program
// makes no groups: its workers call XpThread::GiveWay instead. Any thread may call the methods.
class BfPriorityThreadGroupManager
{
public:
    // The owner keeps the group until Clear.
    void Add(BfPriorityThreadGroup* group)
    {
        const std::lock_guard lock(m_mutex);
        m_groups.push_back(group);
    }
    void Clear()
    {
        const std::lock_guard lock(m_mutex);
        m_groups.clear();
    }

    // For the window that comes to the front. A priority that can't be changed stays as it is.
    void Activate(const void* key)
    {
        const std::lock_guard lock(m_mutex);
        for (BfPriorityThreadGroup* group : m_groups)
            (void)group->SetActive(group->GetKey() == key);
    }

private:
    std::mutex m_mutex;
    std::vector<BfPriorityThreadGroup*> m_groups;
};
