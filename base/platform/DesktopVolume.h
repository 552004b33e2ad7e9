#pragma once

#include "XpString.h"

#include <optional>

// Servers, phones and cameras that were opened in the desktop's file manager.

// Whether a file there is deleted before another gets its name. When that fails, nobody sees a picture any
// more: the new one still has its temporary name.
bool DeletesToReplace(const XpString& path);

// Phones, cameras and some servers don't tell who may do what. Each file then looks like one for this user
// alone.
bool ShowsPermissions(const XpString& path);

// There, a file is deleted and sent anew when it was only opened for writing.
bool IsOnCamera(const XpString& path);

// A WebDAV server copies the new file over the old one itself, so that others hardly ever miss the name.
// False when the system has to do it all the same. A full server may have lost the old file by then.
bool ReplaceOnWebDav(const XpString& source, const XpString& destination);

// Renames where the system can't do it well: 0 or the error number, EEXIST when the destination is taken.
// Nothing when the system has to do it. An Android phone keeps the name of what the system moves. On a WebDAV
// server, each renaming by the system takes a connection for ever, and after 32 of them nobody gets an answer
// any more.
std::optional<int> RenameOnDesktopVolume(const XpString& source, const XpString& destination);
