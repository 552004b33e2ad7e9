#pragma once

#include "BfObject.h"
#include "XpResult.h"

#include <atomic>

// A long operation on a thread of its own, which can be cancelled and waited for. Any thread may call it.
class BfTransactionObject : public BfObject
{
public:
    // Asks the operation to stop as soon as it can. Returns 0.
    virtual int Cancel();
    virtual bool IsCancelled() const { return m_isCancelled; }
    virtual bool IsFinished() const { return m_isFinished; }

    // Called by the operation as its last step.
    void SetFinished(XpResult result);
    // What became of the operation. XpOK also while it runs.
    XpResult GetResult() const { return m_result; }
    // Returns GetResult when the operation has finished. The main thread runs its waiting calls meanwhile
    // (BfCallOnMainThread), so that prompts are shown.
    XpResult Wait() const;

private:
    std::atomic<bool> m_isCancelled = false;
    std::atomic<bool> m_isFinished = false;
    std::atomic<XpResult> m_result = XpOK;
};
