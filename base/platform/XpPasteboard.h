#pragma once

#include "XpMemoryFile.h"

#include <functional>

// The clipboard of the desktop, as far as settings travel on it. The user interface fills it in at
// start; until then it is empty. For the main thread.
struct XpPasteboard
{
    // Takes the place of whatever the clipboard holds.
    std::function<void(const XpString& type, XpMemoryFile& data)> put;
    // False when there is nothing of the type.
    std::function<bool(const XpString& type, XpMemoryFile& data)> get;
};

XpPasteboard& XpGetPasteboard();
