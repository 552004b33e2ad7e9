#include "VmDemosaicKernel.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

namespace {

// One whole tile with the camera's usual settings; the rate is in pixels of the picture.
void Demosaic(benchmark::State& state, void (*kernel)(const VmDemosaicJob&), int level)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 550;
    std::mt19937 random(1);
    std::vector<int16_t> mosaic(size * size);
    for (auto& sample : mosaic)
        sample = int16_t(random() % 8000);
    std::vector<int16_t> rgb(3 * size * size);
    std::vector<int16_t> rows(VmDemosaicRowLength(size) * VmDemosaicRows(1, 1));
    VmDemosaicJob job{mosaic.data(), size, {},    size, size,   size,       {0, 1, 1, 2}, {0, 3},
                      512,           64,   false, true, {1, 1}, {256, 256}, 160,          rows.data()};
    for (int c = 0; c < 3; ++c)
        job.rgb[c] = rgb.data() + c * size * size;
    for (auto _ : state) {
        kernel(job);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(Demosaic, baseline, &baseline::VmDemosaic, 1);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(Demosaic, v3, &v3::VmDemosaic, 3);
BENCHMARK_CAPTURE(Demosaic, v4, &v4::VmDemosaic, 4);
#endif

} // namespace
