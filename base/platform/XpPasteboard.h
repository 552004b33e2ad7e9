#pragma once

#include "XpMemoryFile.h"

#include <functional>

// The clipboard of the desktop, for copying development settings. The user interface sets both functions at
// start; until then, the clipboard is empty. For the main thread.
struct XpPasteboard
{
    // Takes the place of whatever the clipboard holds.
    std::function<void(const XpString& type, XpMemoryFile& data)> put;
    // Returns false when the clipboard holds nothing of the type.
    std::function<bool(const XpString& type, XpMemoryFile& data)> get;
};

XpPasteboard& XpGetPasteboard();
