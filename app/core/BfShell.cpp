#include "BfShell.h"

#include "BfNotificationCode.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

const std::thread::id mainThread = std::this_thread::get_id();

std::mutex mutex; // guards all of these
std::condition_variable changed;
std::deque<std::function<void()>> mainThreadCalls;
std::function<void()> wakeMainThread;
std::function<int(int, const XpString&)> showDialog;
std::function<BfFileSteps> runSteps;
std::function<BfSlowWork> runSlowWork;

// Copies one of the functions above, which can then be called without the lock.
template <class Function>
Function Copy(const Function& function)
{
    const std::lock_guard lock(mutex);
    return function;
}

// Runs the first waiting call, with the lock released meanwhile. False when there is none.
bool RunMainThreadCall(std::unique_lock<std::mutex>& lock)
{
    if (mainThreadCalls.empty())
        return false;
    std::function<void()> call = std::move(mainThreadCalls.front());
    mainThreadCalls.pop_front();
    lock.unlock();
    call();
    call = nullptr; // what it has captured is destroyed without the lock, too
    lock.lock();
    return true;
}

} // namespace

void BfSetMessageDialog(std::function<int(int flags, const XpString& message)> dialog)
{
    const std::lock_guard lock(mutex);
    showDialog.swap(dialog);
}

void BfSetFileSteps(std::function<BfFileSteps> run)
{
    const std::lock_guard lock(mutex);
    runSteps.swap(run);
}

void BfSetSlowWork(std::function<BfSlowWork> run)
{
    const std::lock_guard lock(mutex);
    runSlowWork.swap(run);
}

void BfSetMainThreadWaker(std::function<void()> wake)
{
    const std::lock_guard lock(mutex);
    wakeMainThread.swap(wake);
}

int ShowMessageDialog(int flags, const XpString& message)
{
    const auto show = Copy(showDialog);
    return show ? show(flags, message) : BF_PROMPT_CANCEL;
}

size_t BfRunFileSteps(const XpString& title, size_t count, const std::function<void(size_t)>& step)
{
    if (const auto run = BfIsMainThread() ? Copy(runSteps) : nullptr)
        return run(title, count, step);
    for (size_t i = 0; i < count; ++i)
        step(i);
    return count;
}

void BfRunSlowWork(const XpString& text, const std::function<void()>& work)
{
    const auto run = BfIsMainThread() ? Copy(runSlowWork) : nullptr;
    if (run)
        run(text, work);
    else
        work();
}

bool BfIsMainThread()
{
    return std::this_thread::get_id() == mainThread;
}

void BfCallOnMainThread(std::function<void()> call)
{
    std::function<void()> wake;
    {
        const std::lock_guard lock(mutex);
        mainThreadCalls.push_back(std::move(call));
        wake = wakeMainThread;
    }
    changed.notify_all();
    if (wake)
        wake();
}

bool BfDispatchPostedNotifyEvent()
{
    std::unique_lock lock(mutex);
    return RunMainThreadCall(lock);
}

void BfRunWaitingCalls()
{
    while (BfDispatchPostedNotifyEvent()) {
    }
}

bool BfWaitUntil(const std::function<bool()>& condition, double seconds)
{
    using Clock = std::chrono::steady_clock;
    const auto end =
        Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    const bool isMainThread = BfIsMainThread();
    std::unique_lock lock(mutex);
    while (!condition()) {
        if (seconds >= 0 && Clock::now() >= end)
            return false;
        if (isMainThread && RunMainThreadCall(lock))
            continue;
        if (seconds < 0)
            changed.wait(lock);
        else
            changed.wait_until(lock, end);
    }
    return true;
}

void BfWakeWaiters()
{
    // With the lock, so that no thread misses this between checking its condition and falling asleep.
    const std::lock_guard lock(mutex);
    changed.notify_all();
}
