#include "FileDrag.h"

#include "X11Atom.h"

#include <QDragLeaveEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QTimer>

namespace {

constexpr uint64_t shortestStay = 10;                     // ms: nobody lets go sooner
constexpr int askAgainDelays[] = {20, 50, 100, 200, 500}; // ms

} // namespace

FileDrag::FileDrag(QObject* source, uint32_t begin) : QDrag(source), m_begin(begin)
{
    if (!qApp->nativeInterface<QNativeInterface::QX11Application>())
        return;
    qApp->installNativeEventFilter(this);
    // Once the drag goes on, so that this comes before Qt's own filter, which keeps the mouse to itself.
    QTimer::singleShot(0, this, [this] { qApp->installEventFilter(this); });
}

// When a Wayland program takes nothing, GNOME keeps the release of the button until the pointer is back over
// one of our windows. The originals would go to whatever folder lies there.
bool FileDrag::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    if ((type == QEvent::MouseMove || type == QEvent::MouseButtonRelease) && event->spontaneous()) {
        const auto* const mouse = static_cast<const QMouseEvent*>(event);
        m_place = mouse->globalPosition();
        // Qt begins where the pointer is by then, and drops there if it hears of no move. With a display far
        // away, the button may have been released earlier, above the picture.
        if (type == QEvent::MouseButtonRelease && m_time == m_begin)
            TellPlaceAgain();
        m_time = mouse->timestamp();
    } else if (type == QEvent::DragEnter && object->isWindowType()) {
        m_entered = m_time;
    } else if (type == QEvent::Drop && static_cast<QDropEvent*>(event)->mimeData() == mimeData() &&
               m_time - m_entered < shortestStay) {
        QDragLeaveEvent leave;
        QCoreApplication::sendEvent(object, &leave);
        return true;
    }
    return false;
}

// As if the pointer had moved.
void FileDrag::TellPlaceAgain()
{
    QMouseEvent move(QEvent::MouseMove, m_place, m_place, Qt::NoButton, QGuiApplication::mouseButtons(),
                     QGuiApplication::queryKeyboardModifiers());
    QCoreApplication::sendEvent(this, &move); // the drag, while it lasts, takes it from any object
}

bool FileDrag::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    const auto* const request = static_cast<const xcb_selection_request_event_t*>(message);
    if ((request->response_type & 0x7F) != XCB_SELECTION_REQUEST)
        return false;
    xcb_connection_t* const connection =
        qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    // An earlier drag, whose target is slow, still answers for itself.
    const bool isEarlier = int32_t(request->time - m_begin) < 0;
    if (isEarlier || request->selection != GetX11Atom(connection, "XdndSelection"))
        return false;

    const auto reply = [&](xcb_atom_t type, uint8_t bits, size_t count, const void* values) {
        xcb_change_property(connection, XCB_PROP_MODE_REPLACE, request->requestor, request->property, type,
                            bits, uint32_t(count), values);
    };
    const xcb_atom_t fileList = GetX11Atom(connection, "text/uri-list");
    const QByteArray files = mimeData()->data("text/uri-list");
    // What is longer ends the connection, and the program with it. Qt gives it in pieces.
    const int64_t longest = xcb_get_maximum_request_length(connection) * int64_t{4} - 100;
    if (files.size() > longest)
        return false;
    if (request->target == fileList)
        reply(fileList, 8, files.size(), files.constData());
    else if (request->target == GetX11Atom(connection, "TARGETS"))
        reply(XCB_ATOM_ATOM, 32, 1, &fileList);
    else
        return false;

    const struct
    {
        xcb_selection_notify_event_t event;
        uint32_t rest[2];
    } answer = {{XCB_SELECTION_NOTIFY, 0, 0, request->time, request->requestor, request->selection,
                 request->target, request->property},
                {}};
    xcb_send_event(connection, false, request->requestor, XCB_EVENT_MASK_NO_EVENT,
                   reinterpret_cast<const char*>(&answer));
    xcb_flush(connection);
    // GNOME's file manager refuses files until it has read their list, and thinks again only when the
    // pointer moves. X11 programs, which ask with the time of that move, may read the list at each place, and
    // would never come to rest.
    if (request->target == fileList && int32_t(request->time - uint32_t(m_time)) < 0)
        for (const int delay : askAgainDelays)
            QTimer::singleShot(delay, this, &FileDrag::TellPlaceAgain);
    return true;
}
