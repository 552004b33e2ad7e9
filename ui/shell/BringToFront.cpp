#include "BringToFront.h"

#include <QGuiApplication>
#include <QWidget>

#include <cstdlib>
#include <memory>
#include <string_view>
#include <xcb/xcb.h>

namespace {

xcb_atom_t GetAtom(xcb_connection_t* connection, std::string_view name)
{
    const auto request = xcb_intern_atom(connection, false, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(connection, request, nullptr), std::free);
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

// Qt only tells when the user was last in this program, which is too long ago for GNOME.
void ShowToken(xcb_connection_t* connection, const QWidget& window, const QByteArray& token)
{
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, xcb_window_t(window.winId()),
                        GetAtom(connection, "_NET_STARTUP_ID"), GetAtom(connection, "UTF8_STRING"), 8,
                        uint32_t(token.size()), token.constData());
}

} // namespace

void BringToFront(QWidget& window, const QByteArray& activationToken)
{
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    if (!activationToken.isEmpty()) {
        if (const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>())
            ShowToken(x11->connection(), window, activationToken);
        else
            qputenv("XDG_ACTIVATION_TOKEN", activationToken); // Qt takes it away again
    }
    window.activateWindow();
}
