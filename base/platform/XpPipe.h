#pragma once

#include "XpResult.h"
#include "XpString.h"

// Sends a text to the program that reads from a named pipe, all at once and without waiting. Refused are
// texts of more than 4096 bytes, which other writers could tear apart, and whatever is no pipe of this user's
// own. The caller's process ignores SIGPIPE.
XpResult XpSendToPipe(const XpString& path, const XpString& text);
