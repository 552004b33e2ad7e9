#include "Camera.h"
#include "IVmRendererCallback.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "VmDevelopmentCache.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"
#include "Yardstick.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <cstdlib>

// How fast raw files become pictures, in milliseconds and in "jpegs": the time that this machine needs on one
// thread to encode a picture of the same size. Also how much memory a development needs beside the sensor's
// samples. The engine's results are not copied anywhere.

using namespace quor_velmic;

namespace {

class Receiver : public IVmRendererCallback
{
public:
    void OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet*, const VmRectT<int>*,
                             const VmRectT<int>*) override
    {
    }
    void OnProgressRendering(uint32_t, uint32_t, double) override {}
    void OnErrorRendering(uint32_t, uint32_t, error) override { hasFailed = true; }

    std::atomic<bool> hasFailed = false;
};

struct Sample
{
    Sample()
    {
        const MemoryFile file(BenchmarkFile().Bytes());
        if (OpenImage(image, file.Get(), VmImageTypePNX) || image->Load(file.Get()) || InitializeEngine())
            std::abort();
        jpegSeconds = MeasureJpeg(image->GetWidth(), image->GetHeight());
    }
    ~Sample() { TerminateEngine(); }

    std::unique_ptr<IVmImage> image;
    double jpegSeconds = 0;
};

Sample& GetSample()
{
    static Sample sample;
    return sample;
}

enum class Filters
{
    AsShot,
    Off
};

void Development(benchmark::State& state, VmRenderMode mode, Filters filters, bool isEdited = false)
{
    Sample& sample = GetSample();
    sample.image->GetCache().cleanMosaics.Clear();
    sample.image->GetCache().keepsCleanMosaic = isEdited;
    VmUserParameter settings = *sample.image->GetVersion(0);
    if (filters == Filters::Off) {
        settings.enableNR = 0;
        settings.enableKVD = 0;
        settings.DistortionCorrection = 2;
    }
    Receiver receiver;
    VmRenderRequest request;
    request.image = sample.image.get();
    request.parameter = &settings;
    request.callback = &receiver;
    request.requestWord = VmImageTypePNX | mode;
    const auto develop = [&] {
        // Each time another exposure, as from a slider.
        settings.Exposure = (settings.Exposure + 7) % 300;
        VmHandle handle = 0;
        if (StartRendering(&request, &handle) != VmErrorNone)
            receiver.hasFailed = true;
        WaitRendering(handle);
    };

    TerminateEngine();
    const double before = GetMemory("VmRSS:");
    ResetPeak();
    if (InitializeEngine() != 0)
        std::abort();
    develop();
    state.counters["MB"] = (GetMemory("VmHWM:") - before) / 1024;

    const auto start = Clock::now();
    for (auto _ : state)
        develop();
    state.counters["jpegs"] =
        SecondsSince(start) / static_cast<double>(state.iterations()) / sample.jpegSeconds;
    if (receiver.hasFailed)
        state.SkipWithError("the picture could not be developed");
}

BENCHMARK_CAPTURE(Development, as_shot, VmRenderModeFull, Filters::AsShot)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Development, edited, VmRenderModeFull, Filters::AsShot, true)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Development, filters_off, VmRenderModeFull, Filters::Off)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Development, slider, VmRenderModeRough, Filters::AsShot)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
