#pragma once

#include "XpProcessorCount.h"

#include <cstddef>
#include <functional>

// Calls `work` for each number below `count`, in their order, on up to so many threads at once, and returns
// when all are done. For work on many files, which waits for disks. It has threads of its own, which give way
// as the caller does: those that VmForRows in `parallel/` shares with the engine never wait for anything.
void XpForAll(size_t count, const std::function<void(size_t)>& work,
              unsigned threadCount = XpGetProcessorCount());
