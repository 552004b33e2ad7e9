#include "BcLatestJob.h"

#include <utility>

BcLatestJob::~BcLatestJob()
{
    Stop();
}

void BcLatestJob::Start(std::function<void(const std::stop_token&)> job)
{
    const std::lock_guard lock(m_mutex);
    if (!m_runs.empty())
        m_runs.back().thread.request_stop();
    std::erase_if(m_runs, [](const Run& run) { return run.isDone.load(); });
    Run& run = m_runs.emplace_back();
    run.thread = std::jthread([&run, job = std::move(job)](const std::stop_token& stop) {
        job(stop);
        run.isDone = true;
    });
}

void BcLatestJob::Stop()
{
    const std::lock_guard lock(m_mutex);
    if (!m_runs.empty())
        m_runs.back().thread.request_stop();
}
