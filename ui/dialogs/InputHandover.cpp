#include "InputHandover.h"

#include "MainThread.h"
#include "X11Atom.h"

#include <QApplication>
#include <QKeyEvent>
#include <QStyleHints>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <cstdlib>
#include <memory>
#include <utility>
#include <xcb/xcb.h>

namespace {

constexpr int timeToAppear = 500; // ms

xcb_connection_t* GetConnection()
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// Asks the X server which window has the keyboard.
xcb_window_t FindKeyboard()
{
    xcb_connection_t* const connection = GetConnection();
    if (!connection)
        return XCB_INPUT_FOCUS_NONE;
    const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&std::free)> reply(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr), std::free);
    return reply ? reply->focus : xcb_window_t(XCB_INPUT_FOCUS_NONE);
}

// When one dialog follows another, the main window has the keyboard for a moment, and Qt passes it on to the
// new dialog. If that closes before it gets the keyboard, Qt never learns that the main window still has it.
// So this asks the X server, and tells Qt.
void TellWhoHasKeyboard()
{
    const xcb_window_t window = FindKeyboard();
    if (!QWidget::find(window))
        return; // another program has it
    const struct
    {
        xcb_focus_in_event_t event;
        uint32_t rest[5];
    } news = {{XCB_FOCUS_IN, XCB_NOTIFY_DETAIL_NONLINEAR, 0, window, XCB_NOTIFY_MODE_NORMAL, {}}, {}};
    xcb_connection_t* const connection = GetConnection();
    xcb_send_event(connection, false, window, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&news));
    xcb_flush(connection);
}

// Whether no program has the keyboard. In a session of Wayland, the X server can't tell.
bool IsKeyboardFree()
{
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return false;
    xcb_connection_t* const connection = GetConnection();
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    const auto question = xcb_get_property(
        connection, false, root, GetX11Atom(connection, "_NET_ACTIVE_WINDOW"), XCB_ATOM_WINDOW, 0, 1);
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
        xcb_get_property_reply(connection, question, nullptr), std::free);
    return reply && xcb_get_property_value_length(reply.get()) == sizeof(xcb_window_t) &&
           *static_cast<const xcb_window_t*>(xcb_get_property_value(reply.get())) == XCB_WINDOW_NONE;
}

void AcceptKeyboard(QWindow& dialog)
{
    dialog.setFlag(Qt::WindowDoesNotAcceptFocus, false);
    TellWhoHasKeyboard(); // the user may have come back meanwhile
}

// While the user types in another program, a new dialog must not take the keyboard. Qt asks for it for every
// modal window, whatever WA_ShowWithoutActivating says. Once the dialog is painted, the desktop has answered;
// on another desktop, it isn't painted.
void KeepFromKeyboard(QWindow& dialog)
{
    const xcb_window_t window = FindKeyboard();
    // While the user types in a program of Wayland, GNOME gives the keyboard to no window of the X server.
    const bool isInWayland =
        window == XCB_INPUT_FOCUS_NONE && GetConnection() && qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
    if ((window <= XCB_INPUT_FOCUS_POINTER_ROOT && !isInWayland) || QWidget::find(window))
        return; // a dialog may just have closed
    dialog.setFlag(Qt::WindowDoesNotAcceptFocus);
    QTimer::singleShot(timeToAppear, &dialog, [&dialog] {
        AcceptKeyboard(dialog);
        // Some desktops have taken the user to the dialog, but given the keyboard to nobody.
        if (dialog.isVisible() && IsKeyboardFree())
            dialog.requestActivate();
    });
}

} // namespace

InputHandover::InputHandover()
{
    qApp->installEventFilter(this);
}

bool InputHandover::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        m_isCalled = false;
    else if (event->type() == QEvent::Drop || (event->type() == QEvent::Close && event->spontaneous()))
        m_isCalled |= !QApplication::activeWindow() && !QApplication::activeModalWidget();
    if (receiver->isWidgetType() && static_cast<QWidget*>(receiver)->isModal()) {
        QWindow* const dialog = static_cast<QWidget*>(receiver)->windowHandle();
        if (event->type() == QEvent::Hide)
            TellWhoHasKeyboard();
        else if (event->type() == QEvent::Show && !event->spontaneous() && dialog && !m_isCalled)
            KeepFromKeyboard(*dialog);
        else if (event->type() == QEvent::Paint && dialog &&
                 dialog->flags().testFlag(Qt::WindowDoesNotAcceptFocus))
            CallOnMainThread(dialog, [dialog] { AcceptKeyboard(*dialog); });
    }
    if (!IsNextClickElsewhere(receiver, *event) && !IsHeldAnswer(*event))
        return false;
    event->accept(); // else Qt would look for a shortcut with this key
    return true;
}

// Whether the event is a further quick click, and its series began in another window. A user who
// double-clicks a button or a menu means neither the window that it opens nor what lies behind it.
bool InputHandover::IsNextClickElsewhere(QObject* receiver, const QEvent& event)
{
    if (!receiver->isWindowType())
        return false;
    const bool isElsewhere = m_clicked && *m_clicked != receiver && !QApplication::activePopupWidget();
    if (event.type() == QEvent::MouseButtonDblClick)
        return isElsewhere;
    if (event.type() != QEvent::MouseButtonPress)
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    const bool isNext = IsNextClick(click);
    if (click.flags() & Qt::MouseEventCreatedDoubleClick)
        return false; // Qt sends it once more, as a double click
    if (isNext && isElsewhere)
        return true;
    m_clicked.reset();
    const QRect window({}, static_cast<const QWindow*>(receiver)->size());
    if (window.contains(click.position().toPoint())) // an open menu gets the clicks beside it, too
        m_clicked = receiver;
    return false;
}

// Whether this is a further click of a quick series. Qt only counts to two, and takes the third for a first.
bool InputHandover::IsNextClick(const QMouseEvent& click)
{
    const QStyleHints& hints = *QGuiApplication::styleHints();
    const QPointF place = click.globalPosition();
    const quint64 pause = click.timestamp() - std::exchange(m_clickTime, click.timestamp());
    const QPointF way = place - std::exchange(m_clickPlace, place);
    return pause < quint64(hints.mouseDoubleClickInterval()) &&
           way.manhattanLength() <= hints.mouseDoubleClickDistance();
}

// Whether the event is a repetition of a held answer key. A user who holds it has not read what opens
// meanwhile, and doesn't want to paste settings twice.
bool InputHandover::IsHeldAnswer(const QEvent& event)
{
    const bool isRelease = event.type() == QEvent::KeyRelease;
    if (!isRelease && event.type() != QEvent::KeyPress && event.type() != QEvent::ShortcutOverride)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    const bool isPaste = key.keyCombination() == (Qt::CTRL | Qt::SHIFT | Qt::Key_V);
    if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter && key.key() != Qt::Key_Escape && !isPaste)
        return false;
    if (isRelease)
        m_answerReleased = key.timestamp();
    // A held key is reported as released and pressed again, both with the same time. QKeyEvent::isAutoRepeat
    // only knows that when both have arrived, and stays true when another program has got the last release.
    return !isRelease && key.timestamp() && key.timestamp() == m_answerReleased;
}
