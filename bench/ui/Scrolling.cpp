// The longest frame while a photographer scrolls through a large folder: while it loads, when it is there,
// and while its order changes. A frame is all that the window does between two pictures on the screen;
// painting is a part of it. Runs without a display unless QT_QPA_PLATFORM names one; QT_SCALE_FACTOR=2 for a
// dense screen.

#include "BcPreviewCache.h"
#include "BfLensTable.h"
#include "BfStringsManager.h"
#include "FilterBarView.h"
#include "Icons.h"
#include "LightboxInforBar.h"
#include "PictureFile.h"
#include "Scene.h"
#include "ScratchFolder.h"
#include "ThumbnailBrowserScrollView.h"
#include "ThumbnailView.h"

#include <QApplication>
#include <QScrollBar>
#include <QVBoxLayout>
#include <benchmark/benchmark.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto frameTime = std::chrono::milliseconds(16);
constexpr int pictureCount = 10000;
constexpr int step = 1500; // pixels in a frame, as with the wheel turned quickly
// While the order changes, the last picture is never reached: each change goes back to the current one.
constexpr size_t mostFrames = 1100;

// For how long this thread was ready to run, but had no processor.
double GetQueuedMilliseconds()
{
    std::ifstream file("/proc/thread-self/schedstat");
    double running = 0;
    double queued = 0;
    file >> running >> queued;
    return queued / 1e6;
}

// Measures a frame, or a part of it, without the time in which this thread had no processor.
class Watch
{
public:
    double GetQueued() const { return GetQueuedMilliseconds() - m_queued; }
    double GetMilliseconds() const
    {
        const std::chrono::duration<double, std::milli> passed = Clock::now() - m_start;
        return passed.count() - GetQueued();
    }

private:
    const double m_queued = GetQueuedMilliseconds();
    const Clock::time_point m_start = Clock::now();
};

// Adds up how long the views paint.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        if (event->type() != QEvent::Paint)
            return QApplication::notify(receiver, event);
        const Watch watch;
        const bool result = QApplication::notify(receiver, event);
        m_painting += watch.GetMilliseconds();
        return result;
    }

    double TakePainting() { return std::exchange(m_painting, 0); }

private:
    double m_painting = 0;
};

// The browser's part of the program, and the folder.
class Program
{
public:
    explicit Program(Application& application) : m_application(application)
    {
        qputenv("XDG_CONFIG_HOME", m_home.GetPath().c_str());
        qputenv("XDG_CACHE_HOME", m_home.GetPath().c_str());
        Look::SetUp(m_application);
        Icons::InstallNamedImages();
        if (m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml") != XpOK ||
            m_lenses.LoadFromFile(LUVARA_RESOURCES "/LensTable.xml") != XpOK)
            std::abort();
        MakeFolder();
        m_window = std::make_unique<QWidget>();
        auto* const layout = new QVBoxLayout(m_window.get());
        auto* const filterBar = new FilterBarView;
        m_area = new ThumbnailBrowserScrollView;
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        layout->addWidget(filterBar);
        layout->addWidget(m_area);
        m_area->getThumbnailView()->setFilterBar(filterBar);
        m_window->show();
    }
    ~Program()
    {
        m_window.reset();
        m_manager.Stop();
    }

    CBcThumbnailBrowser& GetBrowser() const { return *m_area->getThumbnailView()->browserController(); }

    void Open(const QSize& size)
    {
        m_window->resize(size);
        GetBrowser().SetFolder("");
        GetBrowser().SetFolder(m_folder.GetPath());
        while (GetBrowser().GetItemCount() == 0)
            QApplication::processEvents();
    }
    void WaitForFolder() const
    {
        while (GetBrowser().GetFolderStatus().state == BC_FOLDER_LOADING)
            QApplication::processEvents(QEventLoop::AllEvents, 10);
    }

    // Scrolls to the last picture and back to the first. `change` is called before each frame.
    template <class Change>
    void Scroll(benchmark::State& state, Change change)
    {
        QScrollBar& bar = *m_area->verticalScrollBar();
        std::vector<double> frames;
        double painting = 0;
        double queued = 0;
        int direction = 1;
        Clock::time_point next = Clock::now();
        while ((direction > 0 || bar.value() > 0) && frames.size() < mostFrames) {
            change(int(frames.size()));
            const bool isComplete = GetBrowser().GetFolderStatus().state == BC_FOLDER_LOADED;
            (void)m_application.TakePainting();
            const Watch watch;
            bar.setValue(bar.value() + direction * step);
            QApplication::processEvents();
            frames.push_back(watch.GetMilliseconds());
            queued = std::max(queued, watch.GetQueued());
            painting = std::max(painting, m_application.TakePainting());
            if (isComplete && bar.value() == bar.maximum())
                direction = -1;
            next = std::max(next + frameTime, Clock::now());
            std::this_thread::sleep_until(next);
        }
        std::ranges::sort(frames);
        state.counters["frames"] = double(frames.size());
        state.counters["median"] = frames[frames.size() / 2];
        state.counters["99%"] = frames[frames.size() * 99 / 100];
        state.counters["longest"] = frames.back();
        state.counters["paint"] = painting;
        state.counters["queued"] = queued;
    }

private:
    void MakeFolder() const
    {
        const std::vector<uint8_t> thumbnail = EncodeJpeg(AsRgb8(StillLife, 160, 120), 160, 120, 70);
        const std::vector<uint8_t> jpeg =
            EncodeJpeg(AsRgb8(StillLife, 1500, 1000), 1500, 1000, 90, {.thumbnail = thumbnail});
        const XpString first =
            m_folder.Write("IMG_00000.JPG", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
        for (int i = 1; i < pictureCount; ++i) {
            XpString name;
            name.Format("IMG_%05d.JPG", i);
            std::filesystem::create_hard_link(first.c_str(), (m_folder / name).c_str());
        }
    }

    Application& m_application;
    const ScratchFolder m_home;
    const ScratchFolder m_folder;
    BfStringsManager m_strings;
    BfLensTable m_lenses;
    BfNotificationManager m_manager;
    BcPreviewCache m_previewCache;
    std::unique_ptr<QWidget> m_window;
    ThumbnailBrowserScrollView* m_area;
};

Program* program = nullptr;

void WhileLoading(benchmark::State& state)
{
    for (auto _ : state) {
        program->Open({int(state.range(0)), int(state.range(1))});
        program->Scroll(state, [](int) {});
    }
}

void WhenLoaded(benchmark::State& state)
{
    for (auto _ : state) {
        program->Open({int(state.range(0)), int(state.range(1))});
        program->WaitForFolder();
        program->Scroll(state, [](int) {});
    }
}

void WhileOrderChanges(benchmark::State& state)
{
    for (auto _ : state) {
        program->Open({int(state.range(0)), int(state.range(1))});
        program->WaitForFolder();
        program->Scroll(state, [](int frame) {
            constexpr int period = 12;
            if (frame % period == 0)
                program->GetBrowser().SetSortAscending(frame % (2 * period) != 0);
        });
        program->GetBrowser().SetSortAscending(true);
    }
}

void ForEachSize(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Args({1140, 866})->Args({2560, 1400})->Iterations(1)->Unit(benchmark::kSecond);
}

} // namespace

BENCHMARK(WhileLoading)->Apply(ForEachSize);
BENCHMARK(WhenLoaded)->Apply(ForEachSize);
BENCHMARK(WhileOrderChanges)->Apply(ForEachSize);

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("LUVARA_RESOURCES", LUVARA_RESOURCES);
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Application application(argc, argv);
    Program browser(application);
    program = &browser;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
