#pragma once

#include "XpProcessorCount.h"

#include <cstddef>
#include <functional>

// Calls `work` for each number below `count`, in their order, on so many threads at once, and returns when
// all are done. For work on many files: most of it waits for a disk, or has nothing to share. The threads
// give way as the caller does.
void XpForAll(size_t count, const std::function<void(size_t)>& work,
              unsigned threadCount = XpGetProcessorCount());
