#pragma once

#include "XpString.h"

#include <functional>

// Has another thread do the work, and returns when it is done. When it takes longer than a moment, the user
// sees the text, in a window that stays until then. For the main thread.
void RunSlowWork(const XpString& text, const std::function<void()>& work);
