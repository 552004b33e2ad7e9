#include "FirstGenerationFile.h"
#include "PNX10toKT2Converter.h"
#include "ScratchFolder.h"

#include <benchmark/benchmark.h>

using namespace quor_velmic;

namespace {

// Light that changes slowly, with the noise of a sensor.
int Picture(int row, int column)
{
    const uint32_t noise = static_cast<uint32_t>(row * 3888 + column) * 2654435761U >> 27;
    return 200 + row / 2 + column / 2 + static_cast<int>(noise);
}

void ConvertFile(benchmark::State& state)
{
    const ScratchFolder folder;
    const XpString source = folder / "picture.pnx";
    const XpString converted = folder / "picture.kt2";
    FirstGenerationFile picture;
    picture.sensorData = EncodeScene(Picture);
    if (!picture.Save(source.c_str()))
        state.SkipWithError("no space for the picture");
    FILE* file = fopen(source.c_str(), "rb");
    for ([[maybe_unused]] auto _ : state)
        if (PNX10toKT2Converter().Convert(file, converted.c_str()) != WriterDone)
            state.SkipWithError("not converted");
    fclose(file);
}

void DecodeSensorData(benchmark::State& state)
{
    const std::vector<uint8_t> stream = EncodeScene(Picture);
    std::vector<uint16_t> plane(planeSamples);
    for ([[maybe_unused]] auto _ : state)
        Huffman2BayerRaw(stream, plane);
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(planeSamples));
}

BENCHMARK(ConvertFile)->Unit(benchmark::kMillisecond);
BENCHMARK(DecodeSensorData)->Unit(benchmark::kMillisecond);

} // namespace
