#include "Property.h"
#include "VmParameter.h"
#include "VmTaskRawNR.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

// One whole tile with the camera's usual settings; the rate is in pixels of the picture.
void RawNoise(benchmark::State& state, void (*kernel)(const VmRawNoiseJob&), int level)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 588;
    constexpr int stride = size + 32;
    std::mt19937 random(1);
    std::vector<int16_t> mosaic(stride * stride);
    for (auto& sample : mosaic)
        sample = int16_t(2000 + random() % 600);
    VmRawNrTables tables;
    tables.noiseLevel = {75, 75, 75};
    tables.detailGain = {179, 179, 179};
    tables.detailLimit = {1000, 1000, 1000};
    tables.meanWeight.fill({0, 2046, 32});
    VmRawNoiseJob job = VmTaskRawNR::MakeJob(Property(), tables, 0);
    job.mosaic = &mosaic[16 * stride + 16];
    job.stride = stride;
    job.width = job.height = size;
    std::vector<int16_t> rows(VmRawNoiseSamples(size));
    job.rows = rows.data();
    for (auto _ : state) {
        kernel(job);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(RawNoise, baseline, &baseline::VmReduceRawNoise, 1);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(RawNoise, v3, &v3::VmReduceRawNoise, 3);
BENCHMARK_CAPTURE(RawNoise, v4, &v4::VmReduceRawNoise, 4);
#endif

} // namespace
