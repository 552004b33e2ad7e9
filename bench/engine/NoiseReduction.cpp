#include "Property.h"
#include "VmKernelSet.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTaskCCNRYCC.h"
#include "VmTaskRawNR.h"
#include "VmTaskYNR.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <benchmark/benchmark.h>
#include <random>

using namespace quor_velmic;

namespace {

template <class Stage>
std::unique_ptr<VmTask> Make()
{
    return std::make_unique<Stage>(nullptr);
}

// One whole tile at ISO 1600; the rate is in pixels that the stage leaves. The argument is the kernel level.
void ReduceNoise(benchmark::State& state, std::unique_ptr<VmTask> (*make)(), int format,
                 bool hasLargeBlocks = false)
{
    if (!VmLimitKernelLevel(static_cast<int>(state.range(0)))) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    Property property;
    property.m_tag795E = hasLargeBlocks;
    property.m_tag794B = 8192;
    property.m_tag794D = 1300;
    property.m_tag794F = 81;
    property.m_tag7951 = 102;
    property.m_tag7952 = property.m_tag7953 = 384;
    property.m_tag7954 = property.m_tag7955 = 128;
    property.m_tag795A = property.m_tag795C = 40;
    VmParameter parameter;
    parameter.property = &property;
    parameter.rawNrTables.noiseLevel = {75, 75, 75};
    parameter.rawNrTables.detailGain = {179, 179, 179};
    parameter.rawNrTables.detailLimit = {1000, 1000, 1000};
    parameter.rawNrTables.meanWeight.fill({0, 2046, 32});
    VmUserParameter settings;
    settings.ynrGain = 50;
    VmRenderRequest request;
    request.parameter = &settings;
    const auto stage = make();
    const int size = 512 + 2 * stage->GetMargin();
    VmTile tile;
    tile.planarSet = std::make_unique<VmPlanarSet>();
    if (tile.planarSet->Create(format, size, size) != VmErrorNone ||
        stage->Prepare(request, &parameter) != VmErrorNone)
        return;
    std::mt19937 random(1);
    for (int i = 0; i < tile.planarSet->planeCount; ++i) {
        VmPlanar& plane = *tile.planarSet->GetPlanar(i);
        for (int at = 0; at < plane.byteLength / 2; ++at)
            plane.buffer[at] = 6000 + random() % 900;
    }
    for (auto _ : state) {
        tile.workRect = {0, 0, size - 1, size - 1};
        if (stage->Execute(&tile, &request) != VmErrorNone)
            state.SkipWithError("failed");
    }
    state.SetItemsProcessed(state.iterations() * 512 * 512);
}

BENCHMARK_CAPTURE(ReduceNoise, mosaic, Make<VmTaskRawNR>, VmPlanarFormatMosaic)->Arg(1)->Arg(3)->Arg(4);
BENCHMARK_CAPTURE(ReduceNoise, luminance, Make<VmTaskYNR>, VmPlanarFormatYCC)->Arg(1)->Arg(3)->Arg(4);
BENCHMARK_CAPTURE(ReduceNoise, colour, Make<VmTaskCCNRYCC>, VmPlanarFormatRGB)->Arg(1)->Arg(3)->Arg(4);
BENCHMARK_CAPTURE(ReduceNoise, colour_in_large_blocks, Make<VmTaskCCNRYCC>, VmPlanarFormatRGB, true)->Arg(4);
BENCHMARK_CAPTURE(ReduceNoise, half_size, Make<VmTaskRawNRHalf>, VmPlanarFormatRGB)->Arg(1)->Arg(3)->Arg(4);

} // namespace
