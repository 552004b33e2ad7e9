#include "OpenImage.h"
#include "MemoryFile.h"
#include "RawFile.h"

#include <benchmark/benchmark.h>

namespace {

// From the file to the sensor's samples. The rate is in samples.
void OpenAndLoad(benchmark::State& state, int packing, int modelId, int width, int height)
{
    RawFileOptions options;
    options.formatVersion = 0x3230;
    options.packing = packing;
    options.modelId = modelId;
    options.width = width;
    options.height = height;
    RawFile raw(options);
    for (const char* style : {"Standard", "Vivid", "Neutral", "Portrait", "Landscape", "BW"})
        raw.AddStyle(style);
    const MemoryFile file(raw.Bytes());
    for (auto _ : state) {
        std::unique_ptr<quor_velmic::IVmImage> image;
        if (quor_velmic::OpenImage(image, file.Get(), 0x1000) || image->Load(file.Get())) {
            state.SkipWithError("the file does not open");
            return;
        }
    }
    state.SetItemsProcessed(state.iterations() * width * height);
}

BENCHMARK_CAPTURE(OpenAndLoad, plain, 0, 320, 6048, 4024)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenAndLoad, pairs, 1, 320, 6048, 4024)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenAndLoad, blocks, 2, 320, 6048, 4024)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenAndLoad, differences, 3, 260, 4600, 3064)->Unit(benchmark::kMillisecond);

} // namespace
