#pragma once

#include "XpString.h"

// Moves a file or folder into the Trash (the user's own or that of the volume), with the record by which the
// desktop can restore it. When that fails, returns false and leaves the item where it is.
bool MoveToTrash(const XpString& path);
bool HasTrash(const XpString& folder);
