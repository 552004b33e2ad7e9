#include "NonLinearities.h"
#include "VmCellMap.h"
#include "VmDexKernel.h"

#include <array>
#include <benchmark/benchmark.h>
#include <cmath>
#include <random>
#include <vector>

namespace {

using namespace quor_velmic;

// One whole tile of a picture with large shapes, fine texture and noise.
void EvenOutLight(benchmark::State& state, void (*kernel)(const VmDexJob&), int level)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 540;
    constexpr int stride = size + 20;
    std::mt19937 random(1);
    std::vector<uint16_t> picture(3 * stride * (size + 4));
    for (size_t i = 0; i < picture.size(); ++i) {
        const auto x = double(i % stride), y = double(i / stride % (size + 4));
        const double shape = 2000 + 1500 * std::sin(x / 90) * std::cos(y / 70);
        picture[i] = uint16_t(shape + (int(x / 130) % 2 ? 2000 : 0) + random() % 200);
    }
    const NonLinearities curve(4095);
    std::vector<uint16_t> levels(32768);
    for (int i = 0; i < 32768; ++i)
        levels[i] = uint16_t(curve.Encode(i));
    std::vector<int16_t> around(VmDexRowLength(size), 1200);

    VmDexJob job{};
    job.stride = stride;
    job.width = size;
    job.height = size;
    job.luminance = {{32, 64, 32}, levels.data()};
    job.above = job.below = around.data();
    std::array<VmCellMap, 4> maps;
    for (int i = 0; i < 4; ++i) {
        maps[i] = VmCellMap(60, 60);
        for (int y = 0; y < 60; ++y)
            for (int x = 0; x < 60; ++x)
                maps[i].GetRow(y)[x] =
                    int16_t(i < 2 ? curve.Encode(2000 + 1500 * std::sin(x / 5.6) * std::cos(y / 4.4))
                                  : random() % 200);
        maps[i].FillBorder();
        job.maps[i] = {maps[i].GetRow(0), maps[i].GetStride()};
    }
    job.left = job.top = 37;
    job.step = 4;
    job.lastColumn = job.lastRow = 60 * 64 - 33;
    job.threshold = 1000000;
    job.slope = 43000;
    std::vector<uint32_t> responses(32768);
    std::vector<uint16_t> gains(32768);
    for (int i = 0; i < 32768; ++i) {
        responses[i] = uint32_t(std::min(5 * i, 65535) | 600 << 16);
        gains[i] = NonLinearities::Linearize(i & 16383);
    }
    job.responses = responses.data();
    job.gains = gains.data();
    std::vector<int32_t> rows(VmDexRowsLength(size));
    job.rows = rows.data();
    std::vector<uint16_t> tile(picture.size());
    for (int i = 0; i < 3; ++i)
        job.rgb[i] = tile.data() + (i * (size + 4) + 2) * stride + 8;
    for (auto _ : state) {
        // The kernel works in place, so each run begins with the picture again.
        std::copy(picture.begin(), picture.end(), tile.begin());
        kernel(job);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(EvenOutLight, baseline, &baseline::VmEvenOutLight, 1);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(EvenOutLight, v3, &v3::VmEvenOutLight, 3);
BENCHMARK_CAPTURE(EvenOutLight, v4, &v4::VmEvenOutLight, 4);
#endif

} // namespace
