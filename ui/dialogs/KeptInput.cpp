#include "KeptInput.h"

#include "BusyWatch.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>

#include <algorithm>
#include <iterator>

// Qt's own way from a key to the shortcuts. True when one of them has taken it.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                               Qt::KeyboardModifiers modifiers, const QString& text,
                                               bool isRepeated, ushort count);

namespace {

// Qt makes mouse events of all that a pen or a finger does.
constexpr QEvent::Type keptTypes[] = {
    QEvent::ShortcutOverride,    QEvent::KeyPress,  QEvent::KeyRelease, QEvent::MouseButtonPress,
    QEvent::MouseButtonDblClick, QEvent::MouseMove, QEvent::Wheel,      QEvent::MouseButtonRelease,
};

} // namespace

KeptInput::KeptInput()
{
    qApp->installEventFilter(this);
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] {
        if (CanGoOn())
            m_next.Request();
    });
}

KeptInput& KeptInput::Get()
{
    static auto* const input = new KeptInput; // for as long as there are windows
    return *input;
}

bool KeptInput::eventFilter(QObject* receiver, QEvent* event)
{
    const QEvent::Type type = event->type();
    if ((!m_work && m_input.empty()) || !event->spontaneous() || !receiver->isWindowType() ||
        std::ranges::find(keptTypes, type) == std::end(keptTypes) || QApplication::activeModalWidget() ||
        QApplication::activePopupWidget())
        return false;
    event->accept(); // else a key would be looked for among the shortcuts, and not come
    if (type == QEvent::ShortcutOverride)
        return true;
    const auto* const key = type == QEvent::KeyPress || type == QEvent::KeyRelease
                                ? static_cast<const QKeyEvent*>(event)
                                : nullptr;
    if (type != QEvent::MouseMove)
        m_lastTime = Clock::now();
    // Whoever holds a key lets it go by what he sees, and now he sees nothing. A held key is released and
    // pressed again in the same moment, which Qt doesn't always notice.
    if (key) {
        const std::pair moment(key->key(), key->timestamp());
        if (key->isAutoRepeat() || (type == QEvent::KeyPress && moment == m_released))
            return true;
        if (type == QEvent::KeyRelease)
            m_released = moment;
    }
    if (key && key->key() == Qt::Key_Escape && m_work && m_work->m_stop) {
        if (type == QEvent::KeyPress)
            m_work->m_stop();
        return true;
    }
    m_input.push_back({receiver, std::unique_ptr<QEvent>(event->clone())});
    return true;
}

// After the window of the work has closed, the desktop takes a moment to give the keyboard back. Until then
// no shortcut works.
bool KeptInput::CanGoOn() const
{
    return !m_input.empty() && !IsWindowBusy() && !QApplication::activePopupWidget() &&
           QApplication::activeWindow();
}

// One at a time: what it brings about comes before the next.
void KeptInput::GoOn()
{
    if (!CanGoOn())
        return;
    const Input next = std::move(m_input.front());
    m_input.pop_front();
    if (!next.window)
        return;
    if (next.event->type() == QEvent::KeyPress) {
        const auto& key = static_cast<const QKeyEvent&>(*next.event);
        if (qt_sendShortcutOverrideEvent(next.window, ulong(key.timestamp()), key.key(), key.modifiers(),
                                         key.text(), false, 1))
            return;
    }
    QCoreApplication::sendEvent(next.window, next.event.get());
}
