#pragma once

#include <QObject>

#include <atomic>
#include <functional>
#include <memory>

// Runs the call on the main thread, after what it is doing now, and never waits for it. Any thread may call
// this while the receiver exists; if that is deleted before the call's turn comes, the call is dropped.
void CallOnMainThread(QObject* receiver, std::function<void()> call);

// A refresh that many may ask for: ten requests before its turn comes make it run once. Copies stand for the
// same refresh, so a worker that may outlive the view takes one along. The first one is made on the main
// thread; when the receiver is gone, requests do nothing.
//
//     QueuedRefresh m_refresh{this, [this] { ShowModel(); }};
class QueuedRefresh
{
public:
    QueuedRefresh(QObject* receiver, std::function<void()> refresh);

    void Request() const; // from any thread

private:
    struct State;
    std::shared_ptr<State> m_state;
};
