#include "MainThread.h"

#include <QCoreApplication>
#include <QPointer>

struct QueuedRefresh::State
{
    std::atomic<bool> isPending = false;
    QPointer<QObject> receiver; // the main thread's, like the function
    std::function<void()> refresh;
};

void CallOnMainThread(QObject* receiver, std::function<void()> call)
{
    QMetaObject::invokeMethod(receiver, std::move(call), Qt::QueuedConnection);
}

QueuedRefresh::QueuedRefresh(QObject* receiver, std::function<void()> refresh)
    : m_state(std::make_shared<State>())
{
    m_state->receiver = receiver;
    m_state->refresh = std::move(refresh);
}

void QueuedRefresh::Request() const
{
    if (m_state->isPending.exchange(true))
        return;
    CallOnMainThread(QCoreApplication::instance(), [state = m_state] {
        state->isPending = false; // first, so that what changes during the refresh asks for another one
        if (state->receiver)
            state->refresh();
    });
}
