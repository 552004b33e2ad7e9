#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <mutex>
#include <stop_token>
#include <thread>

// Runs jobs of which only the latest counts, each on a thread of its own. A new job asks the one before to
// stop and doesn't wait for it: that one may hang on a memory card that no longer answers.
//
// Any thread may call the methods, except for this object's own jobs.
class BcLatestJob
{
public:
    BcLatestJob() = default;
    ~BcLatestJob(); // waits for all
    BcLatestJob(const BcLatestJob&) = delete;
    BcLatestJob& operator=(const BcLatestJob&) = delete;

    void Start(std::function<void(const std::stop_token&)> job);
    void Stop();

private:
    struct Run
    {
        std::atomic<bool> isDone = false;
        std::jthread thread;
    };

    std::mutex m_mutex;
    std::list<Run> m_runs; // the latest is the last
};
