#include "Camera.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "Property.h"
#include "VmParameter.h"
#include "VmPlanarSet.h"
#include "VmRenderRequest.h"
#include "VmStage.h"
#include "VmTask.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdlib>

// What each stage costs, alone on one thread, on a tile in the middle of 24 megapixels. The tile comes from
// the stages before it.

using namespace quor_velmic;

namespace {

class Development
{
public:
    Development() : m_file(BenchmarkFile().Bytes())
    {
        if (OpenImage(m_image, m_file.Get(), VmImageTypePNX) || m_image->Load(m_file.Get()))
            return;
        m_settings = *m_image->GetVersion(0);
        m_settings.ynrGain = 1;
        m_settings.toneCurves[3].AddPoint({0.5, 0.55});
        m_settings.toneCurves[3].GetLut(65536);
        m_settings.shadingCorrection.Set(80, 10, 20);
        m_request.image = m_image.get();
        m_request.parameter = &m_settings;
        m_request.requestWord = VmImageTypePNX | VmRenderModeFull;
        if (m_parameter.Setup(m_request) || m_parameter.Prepare(m_request))
            return;
        for (const VmStage* stage : VmListStages(VmPipelineFull, m_settings, m_parameter.property)) {
            if (stage->make)
                m_stages.push_back(stage->make(nullptr));
        }
        int margin = 0;
        for (auto stage = m_stages.rbegin(); stage != m_stages.rend(); ++stage) {
            (*stage)->SetDownstreamMargin(margin);
            margin += (*stage)->GetMargin();
            if ((*stage)->Prepare(m_request, &m_parameter))
                return;
        }
        m_isGood = true;
    }

    void Measure(benchmark::State& state, VmStageId first, VmStageId last) const
    {
        const auto start = Find(first), end = Find(last);
        if (!m_isGood || start == m_stages.end() || end == m_stages.end()) {
            state.SkipWithError("this stage does not take part");
            return;
        }
        VmTile before({2560, 1536, 3071, 2047}, m_image->GetSourcePlanar(), &m_parameter);
        for (auto stage = m_stages.begin(); stage != start; ++stage)
            Run({stage, stage + 1}, before);
        for (auto _ : state) {
            VmTile tile = Copy(before);
            const auto begin = std::chrono::steady_clock::now();
            Run({start, end + 1}, tile);
            state.SetIterationTime(
                std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        }
        state.SetItemsProcessed(state.iterations() * 512 * 512);
    }

private:
    using Stages = std::vector<std::unique_ptr<VmTask>>;

    Stages::const_iterator Find(VmStageId id) const
    {
        return std::ranges::find(m_stages, id, [](const auto& stage) { return stage->GetStageId(); });
    }

    void Run(std::span<const std::unique_ptr<VmTask>> stages, VmTile& tile) const
    {
        if (VmTask::Run(stages, &tile, &m_request) != VmErrorNone)
            std::abort();
    }

    static VmTile Copy(const VmTile& tile)
    {
        VmTile copy(tile.targetRect, tile.source, tile.parameter);
        copy.workRect = tile.workRect;
        if (!tile.planarSet)
            return copy;
        auto set = std::make_unique<VmPlanarSet>();
        if (set->CreateLike(tile.planarSet.get()) != VmErrorNone)
            std::abort();
        for (int i = 0; i < set->planeCount; ++i) {
            const VmPlanar& plane = *tile.planarSet->GetPlanar(i);
            std::copy_n(plane.buffer, plane.byteLength / 2, set->GetPlanar(i)->buffer);
        }
        copy.SetPlanarSet(std::move(set), &tile.setRect);
        return copy;
    }

    const MemoryFile m_file;
    std::unique_ptr<IVmImage> m_image;
    VmUserParameter m_settings;
    VmRenderRequest m_request;
    VmParameter m_parameter;
    Stages m_stages;
    bool m_isGood = false;
};

void Stage(benchmark::State& state, VmStageId first, VmStageId last)
{
    static const Development development;
    development.Measure(state, first, last);
}

#define STAGES(name, first, last)                                                                            \
    BENCHMARK_CAPTURE(Stage, name, VmStageId::first, VmStageId::last)->UseManualTime()
#define STAGE(name) STAGES(name, name, name)

STAGE(TileDiv);
STAGE(RawNR);
STAGE(Demosaic);
STAGE(SSCS);
STAGE(Dex);
STAGE(Distortion);
STAGE(LinearMatrix);
STAGE(MainGamma);
STAGE(RGB2YCC);
STAGE(ChromaSuppres);
STAGE(Sharpness);
STAGE(YGamma);
STAGE(Lut3D);
STAGE(YNR);
STAGE(RGBConversion);
STAGE(CCNRYCC);
STAGE(ToneCurve);
STAGE(ShadeCorrection);
// These stages run together, while a few rows are in the processor's cache.
STAGES(FromLinearMatrix, LinearMatrix, ChromaSuppres);
STAGES(FromYGamma, YGamma, Lut3D);

} // namespace
