#pragma once

#include "XpString.h"

#include <cstddef>
#include <functional>

// Runs the steps of a job on the main thread, in turn, while the user sees how far it is and may stop it. A
// short job shows nothing. Returns how many steps were done.
size_t RunFileSteps(const XpString& title, size_t count, const std::function<void(size_t)>& step);
