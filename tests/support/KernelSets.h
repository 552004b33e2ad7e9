#pragma once

#include "VmKernelSet.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>

// Calls `check` once for each instruction set that this processor has.
inline void WithEveryKernelSet(const std::function<void()>& check)
{
    for (const int level : {1, 3, 4}) {
        if (!VmLimitKernelLevel(level))
            continue;
        SCOPED_TRACE("kernel level " + std::to_string(level));
        check();
    }
}
