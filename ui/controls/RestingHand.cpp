#include "RestingHand.h"

#include <QGuiApplication>
#include <QMouseEvent>

#include <utility>

namespace {

constexpr int timeBetweenTries = 100; // ms
constexpr int shortestRest = 700;     // ms
constexpr int longestWaiting = 3000;  // ms

} // namespace

RestingHand::RestingHand()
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
    const bool isMoving = m_moved.isValid() && !m_moved.hasExpired(shortestRest);
    // Another program may get the release: the toolkit then believes in a held button until the next click,
    // while each move tells the truth. Of a drag that was cancelled, only the toolkit knows.
    const bool isHolding = m_isHolding && QGuiApplication::mouseButtons() != Qt::NoButton;
    if (isHolding || (isMoving && !m_waiting.hasExpired(longestWaiting)))
        return m_pause.start();
    for (const std::function<void()>& change : std::exchange(m_changes, {}))
        change();
}

bool RestingHand::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        m_moved.start();
        [[fallthrough]];
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        m_isHolding = static_cast<const QMouseEvent*>(event)->buttons() != Qt::NoButton;
        break;
    default:
        break;
    }
    return false;
}
