#include "RestingHand.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

#include <utility>

namespace {

constexpr int timeBetweenTries = 100; // ms
constexpr int longestRest = 1000;     // ms
constexpr int longestWaiting = 6000;  // ms

} // namespace

RestingHand::RestingHand(Rest rest, std::function<void()> work) : m_rest(rest), m_work(std::move(work))
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(timeBetweenTries);
    connect(&m_pause, &QTimer::timeout, this, &RestingHand::MakeChanges);
    qApp->installEventFilter(this);
}

void RestingHand::Await(std::function<void()> change)
{
    if (m_changes.empty())
        m_waiting.start();
    m_changes.push_back(std::move(change));
    MakeChanges();
}

void RestingHand::MakeChanges()
{
    // The longer changes have waited, the shorter a rest is enough. In the end none is needed.
    const qint64 enoughRest = longestRest - longestRest * m_waiting.elapsed() / longestWaiting;
    const bool isMoving = m_rest == Still && m_moved.isValid() && m_moved.elapsed() < enoughRest;
    // A button is only held if m_isHolding and the toolkit say so. When another program gets the release,
    // m_isHolding is right again after the next move, the toolkit after the next click. When a drag is
    // cancelled, only the toolkit knows.
    const bool isHolding = m_isHolding && QGuiApplication::mouseButtons() != Qt::NoButton;
    if (isHolding || isMoving || QApplication::activePopupWidget())
        return m_pause.start();
    for (const std::function<void()>& change : std::exchange(m_changes, {}))
        change();
}

bool RestingHand::eventFilter(QObject* object, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        m_isHolding = static_cast<const QMouseEvent*>(event)->buttons() != Qt::NoButton;
        break;
    case QEvent::Show: // of a menu, perhaps by a key
        if (!object->isWidgetType() || static_cast<const QWidget*>(object)->windowType() != Qt::Popup)
            return false;
        break;
    default:
        return false;
    }
    m_moved.start();
    if (m_work)
        m_work();
    return false;
}
