#include "Property.h"
#include "VmPlanarSet.h"
#include "VmTaskCCNRYCC.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

// One whole tile with the noise values of ISO 1600 (4 x 4) or ISO 12800; the rate is in pixels of the
// picture.
void ChromaNoise(benchmark::State& state, void (*kernel)(const VmChromaNoiseJob&), int level, int blockSize)
{
    if (VmKernelLevel() < level) {
        state.SkipWithError("this processor does not have the instruction set");
        return;
    }
    constexpr int size = 528;
    Property property;
    property.m_tag795E = blockSize == 8;
    property.m_tag794B = 8192;
    property.m_tag794D = 1300;
    property.m_tag794F = 81;
    property.m_tag7951 = 102;
    property.m_tag7952 = property.m_tag7953 = 384;
    property.m_tag7954 = property.m_tag7955 = 128;
    property.m_tag795A = property.m_tag795C = 40;
    VmChromaNoiseJob job = VmTaskCCNRYCC::MakeJob(property, 0);
    job.width = job.height = size;
    std::mt19937 random(1);
    VmPlanarSet planes;
    if (planes.Create(VmPlanarFormatRGB, size, size) != VmErrorNone)
        return;
    for (int i = 0; i < 3; ++i) {
        VmPlanar& plane = *planes.GetPlanar(i);
        for (int at = 0; at < plane.byteLength / 2; ++at)
            plane.buffer[at] = 6000 + random() % 900;
        job.rgb[i] = reinterpret_cast<int16_t*>(plane.buffer);
        job.stride = plane.stride / 2;
    }
    std::vector<uint64_t> memory(VmChromaNoiseBytes(size, size) / 8 + 1);
    job.memory = memory.data();
    for (auto _ : state) {
        kernel(job);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * size * size);
}

BENCHMARK_CAPTURE(ChromaNoise, baseline, &baseline::VmReduceChromaNoise, 1, 4);
#if defined(__x86_64__)
BENCHMARK_CAPTURE(ChromaNoise, v3, &v3::VmReduceChromaNoise, 3, 4);
BENCHMARK_CAPTURE(ChromaNoise, v4, &v4::VmReduceChromaNoise, 4, 4);
BENCHMARK_CAPTURE(ChromaNoise, v4_large_blocks, &v4::VmReduceChromaNoise, 4, 8);
#endif

} // namespace
