#include "BusyWatch.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QEvent>
#include <QThread>
#include <QVariant>
#include <QWidget>

#include <algorithm>
#include <climits>

namespace {

constexpr int nobody = INT_MAX;

constexpr const char* callerProperty = "callerLevel";

// The level of the event loop from which a modal dialog was opened.
int GetCaller(const QObject& dialog)
{
    const QVariant level = dialog.property(callerProperty);
    return level.isValid() ? level.toInt() : nobody;
}

bool IsPartOf(const QObject* part, const QWidget* window)
{
    while (part && !part->isWidgetType())
        part = part->parent();
    return part && static_cast<const QWidget*>(part)->window() == window;
}

} // namespace

BusyWatch::BusyWatch() : m_caller(nobody)
{
    qApp->installEventFilter(this);
    // The event loop of a closed dialog ends at once. If the loop waits for further events instead, no
    // function was waiting for that dialog.
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] {
        if (thread()->loopLevel() - 1 <= m_caller)
            m_caller = nobody;
    });
}

BusyWatch& BusyWatch::Get()
{
    static auto* const watch = new BusyWatch; // for as long as there are windows
    return *watch;
}

bool BusyWatch::IsBusy() const
{
    return QApplication::activeModalWidget() || m_workCount > 0 || thread()->loopLevel() > m_caller;
}

bool BusyWatch::eventFilter(QObject* receiver, QEvent* event)
{
    const int level = thread()->loopLevel();
    if (level <= m_caller)
        m_caller = nobody;

    const bool isDialog = receiver->isWidgetType() && static_cast<QWidget*>(receiver)->isModal();
    if (isDialog && event->type() == QEvent::Show)
        receiver->setProperty(callerProperty, level);
    else if (isDialog && event->type() == QEvent::Hide && GetCaller(*receiver) < level)
        m_caller = std::min(m_caller, GetCaller(*receiver));

    if (!IsStray(receiver, *event))
        return false;
    event->accept(); // else Qt would look for a shortcut with this key
    return true;
}

// Whether the event comes from the user, and is for a window that has to wait.
bool BusyWatch::IsStray(const QObject* receiver, const QEvent& event) const
{
    const bool isShortcut = event.type() == QEvent::Shortcut;
    if (!(isShortcut || event.isInputEvent()) || QApplication::activePopupWidget())
        return false;
    const QWidget* const dialog = QApplication::activeModalWidget();
    const bool isClosing = m_caller != nobody && !(dialog && GetCaller(*dialog) > m_caller);
    return isClosing || (isShortcut && dialog && !IsPartOf(receiver, dialog));
}
