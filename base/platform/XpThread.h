#pragma once

#include "XpResult.h"
#include "XpTypes.h"

#include <pthread.h>

// A worker thread. Whoever creates it joins it, exactly once: that is what frees it.
class XpThread
{
public:
    using Function = xpint32 (*)(void* argument);

    static XpThread* Create(Function function, void* argument); // null when there is none to be had

    // Waits for the end and answers what the function returned. XpErrSyncInvalidArg without a thread,
    // XpErrSyncDeadlock, and the thread stays, when it joins itself.
    static xpint32 Join(XpThread* thread);

    static void Sleep(int milliseconds);
    static void Yield();
    // From now on the calling thread leaves the processors to all others that need them, but for those that
    // give way more.
    static void GiveWay(int steps = 1);

    XpResult SetPriority(int priority);
    XpResult LowerPriority();

    XpThread(const XpThread&) = delete;
    XpThread& operator=(const XpThread&) = delete;

private:
    XpThread(Function function, void* argument) : m_function(function), m_argument(argument) {}
    static void* Run(void* thread);

    Function m_function;
    void* m_argument;
    xpint32 m_result = 0;
    pthread_t m_thread{};
};
