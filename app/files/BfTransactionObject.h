#pragma once

#include "BfObject.h"
#include "XpResult.h"

#include <condition_variable>
#include <mutex>

// A long operation on a thread of its own, which can be cancelled and waited for. Any thread may call it.
class BfTransactionObject : public BfObject
{
public:
    // Asks the operation to stop as soon as it can. Answers 0.
    virtual int Cancel();
    virtual bool IsCancelled() const;
    virtual bool IsFinished() const;

    // The last step of the operation.
    void SetFinished(XpResult result);
    // What became of the operation. XpOK also while it runs.
    XpResult GetResult() const;
    // Returns GetResult when the operation has finished. On the main thread, prompts are shown meanwhile.
    XpResult Wait();

protected:
    // For an operation that was interrupted from outside: whoever did that may be about to cancel it too.
    bool WaitForCancel(int milliseconds);

private:
    mutable std::mutex m_mutex; // guards the rest
    std::condition_variable m_changed;
    bool m_isCancelled = false;
    bool m_isFinished = false;
    XpResult m_result = XpOK;
};
