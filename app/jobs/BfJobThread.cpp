#include "BfJobThread.h"

#include "BfFileWork.h"

#include <system_error>

namespace {

constexpr int longestWait = 3; // seconds, for the dialog

} // namespace

XpResult BfJobThread::Start(std::function<void(const std::stop_token&)> job)
{
    Join();
    std::stop_source stop;
    {
        const std::lock_guard lock(m_mutex);
        m_stop = stop;
    }
    m_dialogStarted.SetState(false);
    try {
        m_thread =
            std::thread([this, job = std::move(job), cancel = stop.get_token(), work = BfBeginFileWork()] {
                (void)m_dialogStarted.Wait(longestWait);
                job(cancel);
            });
    } catch (const std::system_error&) {
        return XpErrSync;
    }
    return XpOK;
}

void BfJobThread::Join()
{
    if (m_thread.joinable())
        m_thread.join();
}

void BfJobThread::Update(const BfNotification& notification, bfNotificationCode operation)
{
    if (notification.GetCode() == BF_NOTIFY_PROGRESS_START)
        m_dialogStarted.SetState(true);
    const auto* aborted = notification.GetValueOf<bfNotificationCode>();
    if (notification.GetCode() == BF_NOTIFY_PROGRESS_ABORT && aborted && *aborted == operation)
        Stop();
}

void BfJobThread::Stop()
{
    std::stop_source stop(std::nostopstate);
    {
        const std::lock_guard lock(m_mutex);
        stop = m_stop;
    }
    stop.request_stop();
    m_dialogStarted.SetState(true);
}
