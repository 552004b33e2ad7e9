#pragma once

#include "XpString.h"

// New files that get a name only when they are complete. Nothing of them stays on the disk when the program
// is killed or the power fails. Memory cards and network volumes don't have such files.

// For reading and writing, on the folder's volume and for this user alone; -1 where there are none.
int OpenNamelessFile(const XpString& folder);
// Leads to the file, in this process only and while it is open.
XpString GetNamelessPath(int file);
// Never replaces anything. 0, or the error number: EEXIST when the name is taken.
int NameFile(const XpString& namelessPath, const XpString& path);
