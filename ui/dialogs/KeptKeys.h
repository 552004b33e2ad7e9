#pragma once

#include "MainThread.h"

#include <QPointer>

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <utility>

// Keys that the user presses during short work, which shows no window, were meant for the window that he has
// before him: they wait until the program is free again, and then have their effect there, in the same order.
// The mouse does nothing meanwhile, as behind a dialog: what it points at may have changed by then. A dialog
// or a menu that is open takes its own input at once.
class KeptKeys : public QObject
{
public:
    using Clock = std::chrono::steady_clock;

    static KeptKeys& Get();

    // Lives while the main thread waits for the work. Escape doesn't wait, but stops it.
    struct Work
    {
        explicit Work(std::function<void()> stop) { Get().m_stop = std::move(stop); }
        ~Work() { Get().m_stop = {}; }
        Work(const Work&) = delete;
        Work& operator=(const Work&) = delete;
    };

    // When the user has used a key that had to wait.
    Clock::time_point GetLastTime() const { return m_lastTime; }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    struct Key
    {
        QPointer<QObject> window;
        std::unique_ptr<QEvent> event;
    };

    KeptKeys();

    bool CanGoOn() const;
    void GoOn();

    std::function<void()> m_stop; // as long as there is work
    std::deque<Key> m_keys;
    Clock::time_point m_lastTime;
    std::pair<int, quint64> m_released; // the last key, and when it was
    QueuedRefresh m_next{this, [this] { GoOn(); }};
};
