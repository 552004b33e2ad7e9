#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "BfPixmapCache.h"
#include "Camera.h"
#include "IVmImage.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"
#include "Yardstick.h"

#include <atomic>
#include <benchmark/benchmark.h>

// What an open raw file of 24 megapixels costs beyond the engine: the time from a movement of a slider until
// the picture stands in the display's pixmap, in milliseconds and in "jpegs", the time that this machine
// needs on one thread to encode a picture of the same size; and the memory above the sensor's samples and
// that pixmap.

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
        const MemoryFile file(BenchmarkFile().Bytes());
        std::unique_ptr<IVmImage> image;
        if (OpenImage(image, file.Get(), VmImageTypePNX) || image->Load(file.Get()) || InitializeEngine())
            std::abort();
        width = image->GetCropRect().GetWidth();
        height = image->GetCropRect().GetHeight();
        const double before = GetMemory("VmRSS:");
        ResetPeak();
        document = BfDocument::Create(std::make_shared<BfDocSummary>("/a.PNX"));
        document->SetEngineImage(std::move(image));
        const auto display = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
        if (display->Resize(width, height) != XpOK)
            std::abort();
        document->GetImage(0)->SetPixmap(display, BF_RESOLUTION_FULL);
        document->GetVersionStack()->LoadFromFile(document->GetEngineImage().get());
        BfDocument::SetCurrent(document);
        for (int i = 0; i < 20; ++i)
            MoveSlider();
        document->WaitForFullRendering();
        megabytes = (GetMemory("VmHWM:") - before) / 1024 - 4e-6 * width * height;
        jpegSeconds = MeasureJpeg(width, height);
    }
    ~Program()
    {
        BfDocument::SetCurrent(nullptr);
        document.reset();
        notifications.Stop();
        TerminateEngine();
    }

    void MoveSlider()
    {
        document->StopRendering();
        auto& exposure = document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure;
        exposure = (exposure + 7) % 300;
        document->StartRendering();
    }

    Window window;
    BfNotificationManager notifications;
    XpSharedPtr<BfDocument> document;
    int width = 0;
    int height = 0;
    double megabytes = 0;
    double jpegSeconds = 0;
};

Program& GetProgram()
{
    static Program program;
    return program;
}

enum class Until
{
    RoughPicture,
    FullPicture
};

void Slider(benchmark::State& state, Until until)
{
    Program& program = GetProgram();
    double seconds = 0;
    for (auto _ : state) {
        // The user moves on while the last picture is still being developed.
        const int count = program.window.GetUpdateCount();
        const auto start = Clock::now();
        program.MoveSlider();
        if (until == Until::RoughPicture)
            program.window.WaitForUpdateAfter(count);
        else
            program.document->WaitForFullRendering();
        const double time = SecondsSince(start);
        state.SetIterationTime(time);
        seconds += time;
    }
    state.counters["jpegs"] = seconds / static_cast<double>(state.iterations()) / program.jpegSeconds;
    state.counters["MB"] = program.megabytes;
    program.document->WaitForFullRendering();
}

BENCHMARK_CAPTURE(Slider, rough_picture, Until::RoughPicture)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Slider, full_picture, Until::FullPicture)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
