#pragma once

#include "XpString.h"

#include <optional>

// Servers, phones and cameras that were opened in the desktop's file manager.

// Whether the volume deletes a file before another one gets its name. If that fails halfway, the user finds
// no picture: the new one still has its temporary name.
bool DeletesToReplace(const XpString& path);

// Whether the volume tells who may do what. Phones, cameras and some servers don't: each file there looks
// like one for this user alone.
bool ShowsPermissions(const XpString& path);

// Whether the path is on a camera. There, merely opening a file for writing has it deleted and sent anew.
bool IsOnCamera(const XpString& path);

// Lets a WebDAV server copy the source over the destination by itself, so that the name is hardly ever
// missing for others. Returns false when the caller has to rename the source after all. A full server may
// have lost the old file by then.
bool ReplaceOnWebDav(const XpString& source, const XpString& destination);

// Renames an item on phones and WebDAV servers, where the system can't do it well. Returns 0 or the error
// number, EEXIST when the destination is taken, and nothing when the caller has to let the system do it.
//
// When the system moves a file on an Android phone, the file keeps its old name. On a WebDAV server, each
// renaming by the system uses up a connection, and after 32 of them nothing there answers any more.
std::optional<int> RenameOnDesktopVolume(const XpString& source, const XpString& destination);
