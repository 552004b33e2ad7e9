#include "FileDrag.h"

#include "X11Atom.h"

#include <QDragLeaveEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QTimer>

namespace {

constexpr uint64_t shortestStay = 10;                     // ms over our window: the user can't let go sooner
constexpr int askAgainDelays[] = {20, 50, 100, 200, 500}; // ms

} // namespace

FileDrag::FileDrag(QObject* source, uint32_t begin) : QDrag(source), m_begin(begin)
{
    if (!qApp->nativeInterface<QNativeInterface::QX11Application>())
        return;
    qApp->installNativeEventFilter(this);
    // Installed when the drag is already going on, so that this filter comes before that of Qt, which keeps
    // all mouse events to itself.
    QTimer::singleShot(0, this, [this] { qApp->installEventFilter(this); });
}

// When a Wayland program refuses the files, GNOME holds back the release of the button until the pointer is
// over one of our windows again. That is no drop: it would move the originals to whatever folder lies there.
bool FileDrag::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    if ((type == QEvent::MouseMove || type == QEvent::MouseButtonRelease) && event->spontaneous()) {
        const auto* const mouse = static_cast<const QMouseEvent*>(event);
        m_place = mouse->globalPosition();
        // If no move comes before the release, Qt drops where the pointer was when the drag began. With a
        // slow remote display, the button may have been released before that, in another place.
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

// Tells Qt the last place of the pointer, as if it had moved there now.
void FileDrag::TellPlaceAgain()
{
    QMouseEvent move(QEvent::MouseMove, m_place, m_place, Qt::NoButton, QGuiApplication::mouseButtons(),
                     QGuiApplication::queryKeyboardModifiers());
    QCoreApplication::sendEvent(this, &move); // during a drag, Qt's filter takes it from any object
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
    // A longer answer would make the X server end the connection, and with it the program. Qt would send it
    // all the same, so the list is refused.
    const int64_t longest = xcb_get_maximum_request_length(connection) * int64_t{4} - 100;
    xcb_atom_t property = request->property;
    if (files.size() > longest)
        property = XCB_ATOM_NONE;
    else if (request->target == fileList)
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
                 request->target, property},
                {}};
    xcb_send_event(connection, false, request->requestor, XCB_EVENT_MASK_NO_EVENT,
                   reinterpret_cast<const char*>(&answer));
    xcb_flush(connection);
    // GNOME's file manager refuses files until it has read their list, and decides anew only when the pointer
    // moves: so it is told the place again. Not X11 programs, which ask with the time of the last move: they
    // may read the list after every move, and this would never end.
    if (request->target == fileList && int32_t(request->time - uint32_t(m_time)) < 0)
        for (const int delay : askAgainDelays)
            QTimer::singleShot(delay, this, &FileDrag::TellPlaceAgain);
    return true;
}
