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

    // Waits for the end of the thread and returns what its function returned. XpErrSyncInvalidArg for null. A
    // thread that joins itself gets XpErrSyncDeadlock and isn't freed.
    static xpint32 Join(XpThread* thread);

    static void Sleep(int milliseconds);
    static void Yield();
    // From now on, other threads get most of the time of busy processors, unless they have given way by as
    // many steps or more.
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
