#include "MainThread.h"

#include <QCoreApplication>
#include <QEvent>
#include <QPointer>

#include <utility>

struct QueuedRefresh::State
{
    std::atomic<bool> isPending = false;
    // Only the main thread uses these two, but any thread may destroy them with the last copy.
    QPointer<QObject> receiver;
    std::function<void()> refresh;
};

namespace {

const auto callEvent = QEvent::Type(QEvent::registerEventType());

struct Call : QEvent
{
    Call(QObject* itsReceiver, std::function<void()> itsFunction)
        : QEvent(callEvent), receiver(itsReceiver), function(std::move(itsFunction))
    {
    }

    const QPointer<QObject> receiver;
    const std::function<void()> function;
};

// Lives on the main thread. The toolkit brings it the calls in the right order, but the thread sanitizer
// can't see that: the counter shows it.
class Caller : public QObject
{
public:
    Caller() { moveToThread(QCoreApplication::instance()->thread()); }

    void Post(QObject* receiver, std::function<void()> function)
    {
        auto* const call = new Call(receiver, std::move(function)); // the event loop deletes it
        m_callCount.fetch_add(1, std::memory_order_release);
        QCoreApplication::postEvent(this, call);
    }

protected:
    void customEvent(QEvent* event) override
    {
        (void)m_callCount.load(std::memory_order_acquire);
        const auto& call = static_cast<const Call&>(*event);
        if (call.receiver)
            call.function();
    }

private:
    std::atomic<unsigned> m_callCount = 0;
};

} // namespace

void CallOnMainThread(QObject* receiver, std::function<void()> call)
{
    static auto* const caller = new Caller; // never deleted: threads may call to the very end
    caller->Post(receiver, std::move(call));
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
