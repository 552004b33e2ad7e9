#pragma once

#include "XpString.h"

// Moves a file or folder into the desktop's Trash, with the record by which the desktop restores it: into
// the user's own one, or that of its volume. False, and everything as before, when there is none.
bool MoveToTrash(const XpString& path);
bool HasTrash(const XpString& folder);
