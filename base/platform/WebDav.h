#pragma once

#include "XpString.h"

// Renames a file on a server that was opened in the desktop's file manager with WebDAV. Each renaming by the
// system takes a connection there for ever, and after 32 of them nobody gets an answer from the server any
// more. False when the system has to do it all the same: the file lies somewhere else, the name is taken, or
// the server has refused. A full one may have lost the file that was to be replaced.
bool RenameOnWebDav(const XpString& source, const XpString& destination, bool replaces);
