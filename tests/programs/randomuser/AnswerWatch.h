#pragma once

#include <QObject>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>
#include <thread>

// Writes the call stack of the calling thread into the log. Can be used as a signal handler.
void ShowStack(int signal = 0);

// Asks the main thread again and again, and measures how long it takes to answer. When it takes longer than
// the patience, the log shows where it was at that moment; when it doesn't answer at all, the program ends.
class AnswerWatch : public QObject
{
public:
    using Duration = std::chrono::duration<double>; // seconds

    explicit AnswerWatch(Duration patience);
    ~AnswerWatch() override;

    Duration GetLongest() const;

private:
    void Ask(const std::stop_token& stop, pthread_t mainThread);

    const Duration m_patience;
    mutable std::mutex m_mutex; // guards the next three
    std::condition_variable_any m_changed;
    bool m_isAnswered = false;
    Duration m_longest{};
    std::jthread m_thread;
};
