#include "VmGainKernel.h"

#include <benchmark/benchmark.h>
#include <vector>

namespace {

void Gains(benchmark::State& state, void (*kernel)(uint16_t*, int, const VmRowGain&), int level)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 550;
    std::vector<uint16_t> mosaic(size * size, 3000);
    const VmRowGain gain{{1024, 1024}, {0, 0}, 512, -32768, 32767};
    for (auto _ : state) {
        for (int y = 0; y < size; ++y)
            kernel(mosaic.data() + y * size, size, gain);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(Gains, baseline, &baseline::VmApplyGain, 1);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(Gains, v3, &v3::VmApplyGain, 3);
BENCHMARK_CAPTURE(Gains, v4, &v4::VmApplyGain, 4);
#endif

} // namespace
