#pragma once

#include <string_view>
#include <xcb/xcb.h>

// The number that the X11 server has for a name.
xcb_atom_t GetX11Atom(xcb_connection_t* connection, std::string_view name);
