#include "XpThread.h"

#include <cerrno>
#include <chrono>
#include <memory>
#include <new>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

thread_local const XpThread* t_current = nullptr;

template <class Change>
XpResult ChangePriority(pthread_t thread, Change change)
{
    int policy;
    sched_param parameters;
    int error = pthread_getschedparam(thread, &policy, &parameters);
    if (error == 0) {
        change(parameters.sched_priority);
        error = pthread_setschedparam(thread, policy, &parameters);
    }
    switch (error) {
    case 0:
        return XpOK;
    case EINVAL:
    case ENOTSUP:
        return XpErrSyncBadPriority;
    case ENOSYS:
        return XpErrSyncNotSupported;
    default:
        return XpErrSyncInvalidArg;
    }
}

} // namespace

void* XpThread::Run(void* thread)
{
    XpThread& self = *static_cast<XpThread*>(thread);
    t_current = &self;
    self.m_result = self.m_function(self.m_argument);
    return nullptr;
}

XpThread* XpThread::Create(Function function, void* argument)
{
    std::unique_ptr<XpThread> thread(new (std::nothrow) XpThread(function, argument));
    if (!thread || pthread_create(&thread->m_thread, nullptr, Run, thread.get()) != 0)
        return nullptr;
    return thread.release();
}

xpint32 XpThread::Join(XpThread* thread)
{
    if (!thread)
        return XpErrSyncInvalidArg;
    // Not by comparing m_thread: a new thread may run before its creator has stored that.
    if (thread == t_current)
        return XpErrSyncDeadlock;
    // This fails when two threads join each other. Then `thread` still runs, and keeps its object.
    if (pthread_join(thread->m_thread, nullptr) != 0)
        return XpErrSyncDeadlock;
    return std::unique_ptr<XpThread>(thread)->m_result;
}

void XpThread::Sleep(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void XpThread::Yield()
{
    std::this_thread::yield();
}

void XpThread::GiveWay(int steps)
{
    // With a smaller number, a thread that wakes up may have to wait some milliseconds until this one's time
    // slice ends.
    constexpr int nice = 6;
    (void)setpriority(PRIO_PROCESS, id_t(gettid()), nice * steps); // of this thread only
}

XpResult XpThread::SetPriority(int priority)
{
    return ChangePriority(m_thread, [priority](int& current) { current = priority; });
}

XpResult XpThread::LowerPriority()
{
    return ChangePriority(m_thread, [](int& current) { --current; });
}
