#include "AnswerWatch.h"

#include "MainThread.h"

#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <execinfo.h>
#include <pthread.h>
#include <unistd.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds betweenQuestions(10);
constexpr AnswerWatch::Duration longestHang(60);

} // namespace

void ShowStack(int)
{
    std::array<void*, 60> places;
    backtrace_symbols_fd(places.data(), backtrace(places.data(), int(places.size())), STDERR_FILENO);
}

AnswerWatch::AnswerWatch(Duration patience) : m_patience(patience)
{
    std::signal(SIGUSR1, ShowStack);
    m_thread = std::jthread([this, mainThread = pthread_self()](const std::stop_token& stop) {
        while (!stop.stop_requested())
            Ask(stop, mainThread);
    });
}

AnswerWatch::~AnswerWatch()
{
    m_thread = {}; // before the object can't take an answer any more
}

AnswerWatch::Duration AnswerWatch::GetLongest() const
{
    const std::lock_guard lock(m_mutex);
    return m_longest;
}

void AnswerWatch::Ask(const std::stop_token& stop, pthread_t mainThread)
{
    const Clock::time_point start = Clock::now();
    CallOnMainThread(this, [this] {
        const std::lock_guard lock(m_mutex);
        m_isAnswered = true;
        m_changed.notify_all();
    });

    std::unique_lock lock(m_mutex);
    const auto isAnswered = [this] { return m_isAnswered; };
    if (!m_changed.wait_for(lock, stop, m_patience, isAnswered) && !stop.stop_requested()) {
        std::fprintf(stderr, "The main thread doesn't answer. It is here:\n");
        pthread_kill(mainThread, SIGUSR1);
        if (!m_changed.wait_for(lock, stop, longestHang, isAnswered) && !stop.stop_requested()) {
            pthread_kill(mainThread, SIGUSR1);
            std::abort();
        }
    }
    if (m_isAnswered)
        m_longest = std::max(m_longest, Duration(Clock::now() - start));
    m_isAnswered = false;
    m_changed.wait_for(lock, stop, betweenQuestions, [] { return false; });
}
