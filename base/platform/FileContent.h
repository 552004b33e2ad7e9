#pragma once

#include "XpResult.h"
#include "XpString.h"

// Copies all from one open file into another, which is empty.
bool CopyContent(int from, int to);

// A new file with the content of the open one, in the place of the target.
XpResult WriteContent(int file, const XpString& target);

// For reading and writing. The copy lies on this computer, has no name, and goes when it is closed. -1 with
// the error number.
int OpenCopy(const XpString& path);

// Whether the open file can't be read in any other order: some servers and cameras send theirs from start to
// end. Pipes are none.
bool IsSentInOrder(int file);
