#include "Camera.h"
#include "IVmRendererCallback.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <jpeglib.h>

// How fast raw files become pictures, in milliseconds and in "jpegs": the time that this machine needs on one
// thread to encode a picture of the same size. Also how much memory a development needs beside the sensor's
// samples. The engine's results are not copied anywhere.

using namespace quor_velmic;

namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point start)
{
    return std::chrono::duration<double>(Clock::now() - start).count();
}

double MeasureJpeg(int width, int height)
{
    std::vector<uint8_t> rgb = AsRgb8(StillLife, width, height);
    double best = 1e9;
    for (int i = 0; i < 3; ++i) {
        const auto start = Clock::now();
        jpeg_error_mgr errors;
        jpeg_compress_struct jpeg;
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_compress(&jpeg);
        unsigned char* buffer = nullptr;
        unsigned long length = 0; // NOLINT(google-runtime-int): the library's own type
        jpeg_mem_dest(&jpeg, &buffer, &length);
        jpeg.image_width = width;
        jpeg.image_height = height;
        jpeg.input_components = 3;
        jpeg.in_color_space = JCS_RGB;
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, 95, TRUE);
        jpeg.comp_info[0].h_samp_factor = 2;
        jpeg.comp_info[0].v_samp_factor = 1;
        jpeg_start_compress(&jpeg, TRUE);
        for (int y = 0; y < height; ++y) {
            JSAMPROW row = &rgb[static_cast<size_t>(y) * width * 3];
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
        jpeg_destroy_compress(&jpeg);
        std::free(buffer);
        best = std::min(best, SecondsSince(start));
    }
    return best;
}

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

// Kilobytes; "VmRSS:" now, "VmHWM:" at most since ResetPeak.
double GetMemory(const char* name)
{
    double value = 0;
    std::FILE* status = std::fopen("/proc/self/status", "r");
    char line[256];
    while (status && std::fgets(line, sizeof(line), status)) {
        if (std::strncmp(line, name, std::strlen(name)) == 0)
            value = std::atof(line + std::strlen(name));
    }
    if (status)
        std::fclose(status);
    return value;
}

void ResetPeak()
{
    if (std::FILE* file = std::fopen("/proc/self/clear_refs", "w")) {
        std::fputs("5", file);
        std::fclose(file);
    }
}

enum class Filters
{
    AsShot,
    Off
};

void Development(benchmark::State& state, VmRenderMode mode, Filters filters)
{
    Sample& sample = GetSample();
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
BENCHMARK_CAPTURE(Development, filters_off, VmRenderModeFull, Filters::Off)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Development, slider, VmRenderModeRough, Filters::AsShot)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
