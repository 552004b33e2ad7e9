#include "VmKernelSet.h"

#include <atomic>
#include <cstdlib>

namespace {

int DetectLevel()
{
    int level = 1;
#if defined(__x86_64__)
    __builtin_cpu_init();
    const auto v3 =
        __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi2") && __builtin_cpu_supports("fma");
    const auto v4 = __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
                    __builtin_cpu_supports("avx512cd") && __builtin_cpu_supports("avx512dq") &&
                    __builtin_cpu_supports("avx512vl");
    level = v3 && v4 ? 4 : v3 ? 3 : 1;
#endif
    const char* limit = std::getenv("LUVARA_KERNELS");
    if (limit && *limit && std::atoi(limit) < level)
        level = std::atoi(limit) >= 3 ? 3 : 1;
    return level;
}

const int bestLevel = DetectLevel();
std::atomic<int> chosenLevel = bestLevel;

} // namespace

int VmKernelLevel()
{
    return chosenLevel.load(std::memory_order_relaxed);
}

bool VmHasKernelLevel(int level)
{
    return level <= bestLevel;
}

bool VmLimitKernelLevel(int level)
{
    chosenLevel = level < bestLevel ? level : bestLevel;
    return VmHasKernelLevel(level);
}
