#pragma once

#include "XpProcessorCount.h"

#include <cstddef>
#include <functional>

// Calls `work` for each number below `count`, on up to `threadCount` threads at once, and returns when all
// are done. The numbers are begun in their order. It's for work that waits for disks, so it starts threads of
// its own, with the caller's priority: those that VmForRows in `parallel/` shares with the engine must never
// wait.
void XpForAll(size_t count, const std::function<void(size_t)>& work,
              unsigned threadCount = XpGetProcessorCount());
