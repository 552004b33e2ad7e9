#include "BfTransactionObject.h"

#include "BfShell.h"

int BfTransactionObject::Cancel()
{
    m_isCancelled = true;
    return 0;
}

void BfTransactionObject::SetFinished(XpResult result)
{
    m_result.store(result);
    m_isFinished = true;
    BfWakeWaiters();
}

XpResult BfTransactionObject::Wait() const
{
    BfWaitUntil([this] { return IsFinished(); });
    return m_result;
}
