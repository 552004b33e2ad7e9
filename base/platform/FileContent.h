#pragma once

#include "XpResult.h"
#include "XpString.h"

// Copies an open file, from its current position to its end, into another one, which is empty.
bool CopyContent(int from, int to);

// Replaces the target by a new file with the content of the open one.
XpResult WriteContent(int file, const XpString& target);

// Opens a copy of the file for reading and writing. It lies on this computer, has no name, and is gone when
// it's closed. Returns -1 when that fails, with the reason in errno.
int OpenCopy(const XpString& path);

// Whether the open file can only be read from start to end, because its server or camera sends it like that.
// False for pipes.
bool IsSentInOrder(int file);
