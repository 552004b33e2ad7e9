#pragma once

#include "XpString.h"

#include <cstddef>
#include <functional>

// Has other threads run the steps of a job, several at once, while the user sees how far it is and may stop
// it. A short job shows nothing. Returns how many steps were done. For the main thread.
size_t RunFileSteps(const XpString& title, size_t count, const std::function<void(size_t)>& step);
