#pragma once

#include "BfNotification.h"
#include "XpManualEvent.h"
#include "XpResult.h"

#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>

// The thread of a job that works on many files while a progress dialog shows how far it is. It is the last
// member of the view model that does the job, so that it ends before anything that it uses is destroyed.
//
// Any thread may call Update and Stop, only the main thread the other methods.
class BfJobThread
{
public:
    BfJobThread() = default;
    ~BfJobThread() { Join(); }
    BfJobThread(const BfJobThread&) = delete;
    BfJobThread& operator=(const BfJobThread&) = delete;

    // Waits for the previous job. The new one begins when the progress dialog is open, or after 3 seconds.
    // XpErrSync when no thread can be started.
    XpResult Start(std::function<void(const std::stop_token&)> job);
    void Join();

    // Called by the owner's Update: notices when the dialog is open, and when the user aborts the operation.
    void Update(const BfNotification& notification, bfNotificationCode operation);
    // Has the job end soon.
    void Stop();

private:
    XpManualEvent m_dialogStarted{false};
    std::thread m_thread;
    std::mutex m_mutex; // guards the next one
    std::stop_source m_stop{std::nostopstate};
};
