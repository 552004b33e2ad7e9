#include "KeptKeys.h"

#include "BusyWatch.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>

// Qt's own way from a key to the shortcuts. True when one of them has taken it.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                               Qt::KeyboardModifiers modifiers, const QString& text,
                                               bool isRepeated, ushort count);

KeptKeys::KeptKeys()
{
    qApp->installEventFilter(this);
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] {
        // One of them has opened it: the next were meant for it, but nobody had read it yet.
        if (!m_stop && (QApplication::activeModalWidget() || QApplication::activePopupWidget()))
            m_keys.clear();
        else if (CanGoOn())
            m_next.Request();
    });
}

KeptKeys& KeptKeys::Get()
{
    static auto* const keys = new KeptKeys; // for as long as there are windows
    return *keys;
}

bool KeptKeys::eventFilter(QObject* receiver, QEvent* event)
{
    if ((!m_stop && m_keys.empty()) || !event->isInputEvent() || !event->spontaneous() ||
        !receiver->isWindowType() || QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return false;
    event->accept(); // else a key would be looked for among the shortcuts, and not come
    const QEvent::Type type = event->type();
    if (type != QEvent::KeyPress && type != QEvent::KeyRelease)
        return true;
    m_lastTime = Clock::now();
    // Whoever holds a key lets it go by what he sees, and now he sees nothing. A held key is released and
    // pressed again in the same moment, which Qt doesn't always notice.
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const std::pair moment(key.key(), key.timestamp());
    if (key.isAutoRepeat() || (type == QEvent::KeyPress && moment == m_released))
        return true;
    if (type == QEvent::KeyRelease)
        m_released = moment;
    if (key.key() != Qt::Key_Escape || !m_stop)
        m_keys.push_back({receiver, std::unique_ptr<QEvent>(event->clone())});
    else if (type == QEvent::KeyPress)
        m_stop();
    return true;
}

// After the window of longer work has closed, the desktop takes a moment to give the keyboard back. Until
// then no shortcut works.
bool KeptKeys::CanGoOn() const
{
    return !m_keys.empty() && !IsWindowBusy() && QApplication::activeWindow();
}

// One at a time: what it brings about comes before the next.
void KeptKeys::GoOn()
{
    if (!CanGoOn())
        return;
    const Key next = std::move(m_keys.front());
    m_keys.pop_front();
    if (!next.window)
        return;
    const auto& key = static_cast<const QKeyEvent&>(*next.event);
    if (key.type() == QEvent::KeyPress &&
        qt_sendShortcutOverrideEvent(next.window, ulong(key.timestamp()), key.key(), key.modifiers(),
                                     key.text(), false, 1))
        return;
    QCoreApplication::sendEvent(next.window, next.event.get());
}
