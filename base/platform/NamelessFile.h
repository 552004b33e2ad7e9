#pragma once

#include "XpString.h"

// New files that get a name only when they are complete. Nothing of them stays on the disk when the program
// is killed or the power fails. Memory cards and most network volumes don't have such files.

// Opens a new file without a name for reading and writing, on the folder's volume and for this user alone.
// Returns -1 when that fails, as it does where there are no such files.
int OpenNamelessFile(const XpString& folder);
// Returns a path to the open file. It works in this process only, and until the file is closed.
XpString GetNamelessPath(int file);
// Gives the file its name. Returns 0 or the error number: EEXIST when the name is taken.
int NameFile(const XpString& namelessPath, const XpString& path);
