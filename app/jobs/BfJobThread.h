#pragma once

#include "BfNotification.h"
#include "XpManualEvent.h"
#include "XpResult.h"

#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>

// The thread of a job that works on many files while a progress dialog shows how far it is. It is the last
// member of the view model that does the job, so that it ends before anything that it uses goes.
//
// The main thread calls the methods, any thread Update and Stop.
class BfJobThread
{
public:
    BfJobThread() = default;
    ~BfJobThread() { Join(); }
    BfJobThread(const BfJobThread&) = delete;
    BfJobThread& operator=(const BfJobThread&) = delete;

    // Waits for the job before. This one begins when the dialog has said that it is there, or after 3
    // seconds. XpErrSync when there is no thread to be had.
    XpResult Start(std::function<void(const std::stop_token&)> job);
    void Join();

    // For the owner's Update: listens for the dialog, and for the user who aborts the operation.
    void Update(const BfNotification& notification, bfNotificationCode operation);
    // Has the job end soon.
    void Stop();

private:
    XpManualEvent m_dialogStarted{false};
    std::thread m_thread;
    std::mutex m_mutex; // guards the next one
    std::stop_source m_stop{std::nostopstate};
};
