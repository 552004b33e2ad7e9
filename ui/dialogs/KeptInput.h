#pragma once

#include "MainThread.h"

#include <QPointer>

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <utility>

// What the user does while the program works was meant for the window that he had before him: it waits until
// the program is free again, and then has its effect there, in the same order. A dialog or a menu that is
// open takes its own input at once.
class KeptInput : public QObject
{
public:
    using Clock = std::chrono::steady_clock;

    static KeptInput& Get();

    // Lives while the main thread waits for work that the user has begun. Escape doesn't wait, but stops it;
    // without `stop` it is a key like any other.
    class Work
    {
    public:
        explicit Work(std::function<void()> stop) : m_stop(std::move(stop)), m_outer(Get().m_work)
        {
            Get().m_work = this;
        }
        ~Work() { Get().m_work = m_outer; }
        Work(const Work&) = delete;
        Work& operator=(const Work&) = delete;

    private:
        friend KeptInput;
        const std::function<void()> m_stop;
        const Work* const m_outer;
    };

    // When the user has done something that had to wait.
    Clock::time_point GetLastTime() const { return m_lastTime; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    struct Input
    {
        QPointer<QObject> window;
        std::unique_ptr<QEvent> event;
    };

    KeptInput();

    bool CanGoOn() const;
    void GoOn();

    const Work* m_work = nullptr;
    std::deque<Input> m_input;
    Clock::time_point m_lastTime;
    std::pair<int, quint64> m_released; // the last key, and when it was
    QueuedRefresh m_next{this, [this] { GoOn(); }};
};
