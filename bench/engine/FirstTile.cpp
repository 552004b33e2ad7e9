#include "Camera.h"
#include "IVmRendererCallback.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>

using namespace quor_velmic;

namespace {

class FirstTile : public IVmRendererCallback
{
public:
    void OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet*, const VmRectT<int>*,
                             const VmRectT<int>*) override
    {
        m_hasArrived = true;
        m_hasArrived.notify_one();
    }
    void OnProgressRendering(uint32_t, uint32_t, double) override {}
    void OnErrorRendering(uint32_t, uint32_t, error) override { m_hasFailed = true; }

    void Wait() const { m_hasArrived.wait(false); }
    bool HasFailed() const { return m_hasFailed; }

private:
    std::atomic<bool> m_hasArrived = false;
    std::atomic<bool> m_hasFailed = false;
};

// A movement of the exposure slider while the picture of the last one is still being developed: the time from
// the cancel to the first tile of the new picture.
void SliderMovement(benchmark::State& state, VmRenderMode mode)
{
    const MemoryFile file(BenchmarkFile().Bytes());
    std::unique_ptr<IVmImage> image;
    if (OpenImage(image, file.Get(), VmImageTypePNX) || image->Load(file.Get()) || InitializeEngine()) {
        state.SkipWithError("the file does not open");
        return;
    }
    VmUserParameter settings = *image->GetVersion(0);
    VmRenderRequest request;
    request.image = image.get();
    request.parameter = &settings;
    request.focus = {image->GetWidth() / 2, image->GetHeight() / 2};
    for (auto _ : state) {
        FirstTile before;
        FirstTile after;
        VmHandle handle = 0;
        request.callback = &before;
        request.requestWord = VmImageTypePNX | VmRenderModeFull;
        bool isGood = StartRendering(&request, &handle) == VmErrorNone;
        before.Wait();

        const auto start = std::chrono::steady_clock::now();
        CancelRendering(handle);
        settings.Exposure = (settings.Exposure + 7) % 300;
        request.callback = &after;
        request.requestWord = VmImageTypePNX | mode;
        isGood = StartRendering(&request, &handle) == VmErrorNone && isGood;
        after.Wait();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        CancelRendering(handle);
        if (!isGood || before.HasFailed() || after.HasFailed())
            state.SkipWithError("the picture could not be developed");
    }
    TerminateEngine();
}

BENCHMARK_CAPTURE(SliderMovement, rough, VmRenderModeRough)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SliderMovement, full, VmRenderModeFull)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
