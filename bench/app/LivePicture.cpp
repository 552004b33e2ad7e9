#include "BfDocument.h"
#include "BfDocumentReaderKTF.h"
#include "BfNotificationManager.h"
#include "Camera.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "Yardstick.h"

#include <atomic>
#include <benchmark/benchmark.h>

// What an open raw file of 24 megapixels costs beyond the engine: the time from a movement of a slider until
// windows can show the picture, in milliseconds and in "jpegs", the time that this machine needs on one
// thread to encode a picture of the same size; and the memory above the sensor's samples and the display's
// pixmap.

using namespace quor_velmic;

namespace {

// Waits for what the document tells its windows.
class Window : public IBfNotificationObserver
{
public:
    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        if (notification->GetCode() != BF_NOTIFY_RENDERING_COMPLETED)
            return;
        ++m_updateCount;
        m_updateCount.notify_one();
    }
    int GetUpdateCount() const { return m_updateCount; }
    void WaitForUpdateAfter(int count) const { m_updateCount.wait(count); }

private:
    std::atomic<int> m_updateCount = 0;
};

struct Program
{
    Program()
    {
        notifications.AddObserver(&window);
        if (!BenchmarkFile().Save(path.c_str()) || InitializeEngine())
            std::abort();
        const double before = GetMemory("VmRSS:");
        ResetPeak();
        Open();
        for (int i = 0; i < 20; ++i)
            MoveSlider();
        document->WaitForFullRendering();
        const auto display = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
        const double pixels = 1e-6 * display->GetWidth() * display->GetHeight();
        // Samples have two bytes, the display's pixels four.
        megabytes = (GetMemory("VmHWM:") - before) / 1024 - 6 * pixels;
        jpegSeconds = MeasureJpeg(display->GetWidth(), display->GetHeight());
    }
    ~Program()
    {
        BfDocument::SetCurrent(nullptr);
        document.reset();
        notifications.Stop();
        TerminateEngine();
    }

    void Open()
    {
        document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
        BfDocument::SetCurrent(document);
        if (BfDocumentReaderKTF().Read(document) != XpOK)
            std::abort();
        document->StartRendering();
    }

    void MoveSlider()
    {
        document->StopRendering();
        auto& exposure = document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure;
        exposure = (exposure + 7) % 300;
        document->StartRendering();
    }

    const ScratchFolder folder;
    const XpString path = folder / "a.PNX";
    Window window;
    BfNotificationManager notifications;
    XpSharedPtr<BfDocument> document;
    double megabytes = 0;
    double jpegSeconds = 0;
};

Program& GetProgram()
{
    static Program program;
    return program;
}

enum class Step
{
    Open,
    RoughPicture,
    FullPicture
};

void Measure(benchmark::State& state, Step step)
{
    Program& program = GetProgram();
    double seconds = 0;
    for (auto _ : state) {
        if (step == Step::Open) {
            BfDocument::SetCurrent(nullptr);
            program.document.reset();
        }
        const int count = program.window.GetUpdateCount();
        const auto start = Clock::now();
        // The user moves on while the last picture is still being developed.
        if (step == Step::Open)
            program.Open();
        else
            program.MoveSlider();
        if (step == Step::FullPicture)
            program.document->WaitForFullRendering();
        else
            program.window.WaitForUpdateAfter(count);
        const double time = SecondsSince(start);
        state.SetIterationTime(time);
        seconds += time;
    }
    state.counters["jpegs"] = seconds / static_cast<double>(state.iterations()) / program.jpegSeconds;
    state.counters["MB"] = program.megabytes;
    program.document->WaitForFullRendering();
}

BENCHMARK_CAPTURE(Measure, open_until_rough_picture, Step::Open)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Measure, slider_until_rough_picture, Step::RoughPicture)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Measure, slider_until_full_picture, Step::FullPicture)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
