#include "X11Atom.h"

#include <cstdlib>
#include <memory>

xcb_atom_t GetX11Atom(xcb_connection_t* connection, std::string_view name)
{
    const auto request = xcb_intern_atom(connection, false, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(connection, request, nullptr), std::free);
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}
