#include "BringToFront.h"

#include "X11Atom.h"

#include <QGuiApplication>
#include <QWidget>

namespace {

// Gives the desktop the token. Qt only tells it when the user was last in this program, which is too long ago
// for GNOME.
void SetActivationToken(xcb_connection_t* connection, const QWidget& window, const QByteArray& token)
{
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, xcb_window_t(window.winId()),
                        GetX11Atom(connection, "_NET_STARTUP_ID"), GetX11Atom(connection, "UTF8_STRING"), 8,
                        uint32_t(token.size()), token.constData());
}

} // namespace

void BringToFront(QWidget& window, const QByteArray& activationToken)
{
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    if (!activationToken.isEmpty()) {
        if (const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>())
            SetActivationToken(x11->connection(), window, activationToken);
        else
            qputenv("XDG_ACTIVATION_TOKEN", activationToken); // Qt takes it away again
    }
    window.activateWindow();
}
