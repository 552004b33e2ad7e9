#include "BfPriorityThreadGroup.h"

#include <utility>

BfPriorityThreadGroup::BfPriorityThreadGroup(const void* key, std::vector<XpThread*> threads,
                                             int activePriority)
    : m_key(key), m_threads(std::move(threads)), m_activePriority(activePriority)
{
}

XpResult BfPriorityThreadGroup::SetActive(bool isActive)
{
    if (std::exchange(m_isActive, isActive) == isActive)
        return XpOK;
    for (XpThread* thread : m_threads) {
        const XpResult result = isActive ? thread->SetPriority(m_activePriority) : thread->LowerPriority();
        if (result != XpOK)
            return result;
    }
    return XpOK;
}
