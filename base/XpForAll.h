#pragma once

#include "XpProcessorCount.h"

#include <cstddef>
#include <functional>

// Calls `work` for each number below `count`, in their order, on so many threads at once, and returns when
// all are done. For work on many files, which waits for disks: the threads of the engine, which VmForRows
// uses, never wait. These here give way as the caller does.
void XpForAll(size_t count, const std::function<void(size_t)>& work,
              unsigned threadCount = XpGetProcessorCount());
