#pragma once

#include "XpResult.h"
#include "XpString.h"

// Sends a text to the program that reads from a named pipe, all at once and without waiting. Refuses texts of
// more than 4096 bytes, which other writers could tear apart, and everything that isn't a pipe of this user.
// The caller must ignore SIGPIPE, or the program may end here.
XpResult XpSendToPipe(const XpString& path, const XpString& text);
