#include "VmDistortionKernel.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

namespace {

// The tile at the upper left corner of 24 megapixels, where the lens moves pixels farthest.
void Distortion(benchmark::State& state, void (*kernel)(const VmDistortionJob&), int level)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 540;
    constexpr int sourceSize = 620;
    std::mt19937 random(1);
    std::vector<uint16_t> source(3 * sourceSize * sourceSize);
    for (auto& sample : source)
        sample = random() % 8000;
    std::vector<uint16_t> target(3 * size * size);
    std::vector<double> factors[3];
    for (int i = 0; i < 16; ++i)
        for (int c = 0; c < 3; ++c)
            factors[c].push_back(1 + 0.0002 * i * i * (1 + 0.01 * c));
    std::vector<double> row(VmDistortionRowLength(size));
    VmDistortionJob job{{},  sourceSize, -30,  -30,  sourceSize, sourceSize, {}, size,  -10,
                        -10, size,       size, 3024, 2012,       {},         16, 0.955, row.data()};
    for (int c = 0; c < 3; ++c) {
        job.source[c] = source.data() + c * sourceSize * sourceSize;
        job.target[c] = target.data() + c * size * size;
        job.factors[c] = factors[c].data();
    }
    for (auto _ : state) {
        kernel(job);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(Distortion, baseline, &baseline::VmCorrectDistortion, 1);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(Distortion, v3, &v3::VmCorrectDistortion, 3);
BENCHMARK_CAPTURE(Distortion, v4, &v4::VmCorrectDistortion, 4);
#endif

} // namespace
