#include "AnswerWatch.h"

#include "MainThread.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <execinfo.h>
#include <pthread.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr std::chrono::milliseconds betweenQuestions(10);
// Time is counted in steps, so that a process that was stopped meanwhile has not been late.
constexpr std::chrono::milliseconds timeStep(50);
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
    m_thread = {}; // ends the thread while this object can still take answers
}

AnswerWatch::Duration AnswerWatch::GetLongest() const
{
    const std::lock_guard lock(m_mutex);
    return m_longest;
}

void AnswerWatch::Ask(const std::stop_token& stop, pthread_t mainThread)
{
    CallOnMainThread(this, [this] {
        const std::lock_guard lock(m_mutex);
        m_isAnswered = true;
        m_changed.notify_all();
    });

    std::unique_lock lock(m_mutex);
    bool isLate = false;
    Duration waited{};
    while (!m_changed.wait_for(lock, stop, timeStep, [this] { return m_isAnswered; })) {
        if (stop.stop_requested())
            return;
        waited += timeStep;
        m_longest = std::max(m_longest, waited);
        if (waited > m_patience && !std::exchange(isLate, true)) {
            std::fprintf(stderr, "The main thread doesn't answer. It is here:\n");
            pthread_kill(mainThread, SIGUSR1);
        } else if (waited > m_patience + longestHang) {
            pthread_kill(mainThread, SIGUSR1);
            std::abort();
        }
    }
    m_isAnswered = false;
    m_changed.wait_for(lock, stop, betweenQuestions, [] { return false; });
}
