#include "VmEngine.h"
#include "VmPNX.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdlib>

// What a slider movement costs before the first pixel is touched: the tables of a raw development, made after
// one setting has changed.

using namespace quor_velmic;

namespace {

// Starts the engine, whose threads help with the larger tables.
struct Engine
{
    Engine()
    {
        if (InitializeEngine())
            std::abort();
    }
    ~Engine() { TerminateEngine(); }
};

class Picture
{
public:
    explicit Picture(int number = 0)
    {
        static const Engine engine;
        m_image.m_width = 6048;
        m_image.m_height = 4024;
        Property& camera = m_image.m_baseProperty.emplace();
        camera.ApplyFormat3200Defaults();
        camera.m_lut7842 = {-167, -346, -167, -346, 512, 512, 512, 512};
        camera.m_lut7844[0] = int16_t(number);
        camera.m_nrCurve788B[3] = uint16_t(20 + number % 64);
        for (int i = 0; i < 512; i++)
            camera.m_toneCurve1[i] = int16_t(1023 * std::pow((i + number % 64) / 575.0, 0.45));
        camera.m_distortionCount = 16;
        camera.m_distortionA.assign(16, 100);
        camera.m_distortionB.assign(16, 0);
        camera.m_distortionC.assign(16, 0);
        settings.ColorModeByNum = 1;
        m_request.image = &m_image;
        m_request.parameter = &settings;
    }

    void Prepare()
    {
        VmParameter parameter;
        if (parameter.Setup(m_request) != VmErrorNone || parameter.Prepare(m_request) != VmErrorNone)
            std::abort();
        benchmark::DoNotOptimize(parameter.mainLut);
    }

    VmUserParameter settings;

private:
    VmPNX m_image;
    VmRenderRequest m_request;
};

// Runs only once in a process: the first preparation also makes the curves that all cameras share.
void First(benchmark::State& state)
{
    for (auto _ : state)
        Picture().Prepare();
}
BENCHMARK(First)->Iterations(1)->Unit(benchmark::kMillisecond);

void OtherCamera(benchmark::State& state)
{
    int number = 0;
    for (auto _ : state) {
        state.PauseTiming();
        Picture picture(++number);
        state.ResumeTiming();
        picture.Prepare();
    }
}
BENCHMARK(OtherCamera)->Unit(benchmark::kMillisecond);

// Goes through all values of a setting again and again. They are more than the engine keeps tables for.
void Slider(benchmark::State& state, int VmUserParameter::*setting, int first, int last)
{
    Picture picture;
    int value = first;
    for (auto _ : state) {
        value = value < last ? value + 1 : first;
        picture.settings.*setting = value;
        picture.Prepare();
    }
}
BENCHMARK_CAPTURE(Slider, Brighter, &VmUserParameter::Exposure, 0, 600)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, Darker, &VmUserParameter::Exposure, -600, -1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, Contrast, &VmUserParameter::Contrast, -100, 100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, Saturation, &VmUserParameter::Saturation, -100, 100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, Hue, &VmUserParameter::Hue, -100, 100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, WhiteBalance, &VmUserParameter::WhiteBalanceMode, 1, 13)
    ->Unit(benchmark::kMillisecond);

} // namespace
