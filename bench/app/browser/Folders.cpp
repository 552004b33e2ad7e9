// How long a photographer waits for a folder of so many pictures, and for another order or filter.
// EncodeJpegOnly in bench/imageio/Export.cpp tells how fast the machine is.

#include "BcPreviewCache.h"
#include "BfLensTable.h"
#include "BfStringsManager.h"
#include "BfView.h"
#include "CBcThumbnailBrowser.h"
#include "PictureFile.h"
#include "Scene.h"
#include "ScratchFolder.h"
#include "Yardstick.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <map>

namespace {

// The program, as far as the browser needs it, and folders of pictures.
class Program
{
public:
    Program()
    {
        setenv("XDG_CONFIG_HOME", m_home.GetPath(), 1);
        setenv("XDG_CACHE_HOME", m_home.GetPath(), 1);
        if (m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml") != XpOK ||
            m_lenses.LoadFromFile(LUVARA_RESOURCES "/LensTable.xml") != XpOK)
            std::abort();
        m_browser->SetSortKey(SORT_BY_DATE_TAKEN);
    }
    ~Program()
    {
        ReleaseViewPeer(m_browser);
        m_manager.Stop();
    }

    CBcThumbnailBrowser& GetBrowser() { return *m_browser; }

    const XpString& GetFolder(int count)
    {
        std::unique_ptr<ScratchFolder>& folder = m_folders[count];
        if (folder)
            return folder->GetPath();
        folder = std::make_unique<ScratchFolder>();
        constexpr int days = 7;
        for (int day = 0; day < days; ++day) {
            XpString date;
            date.Format("2024:09:%02d 17:42:08", day + 1);
            const std::vector<uint8_t> jpeg =
                EncodeJpeg(AsRgb8(StillLife, 600, 400), 600, 400, 90, {.dateTime = std::string(date)});
            for (int i = day; i < count; i += days) {
                XpString name;
                name.Format("IMG_%05d.JPG", i);
                folder->Write(name, {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
            }
        }
        // Files of this very second could still be changing: their properties wouldn't be remembered.
        std::this_thread::sleep_for(std::chrono::seconds(2));
        return folder->GetPath();
    }

    // Returns the seconds until all pictures are listed in their order, with their properties.
    double Open(int count)
    {
        m_browser->SetFolder("");
        const XpString& folder = GetFolder(count);
        const Clock::time_point start = Clock::now();
        m_browser->SetFolder(folder);
        while (m_browser->GetItemCount() < count)
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        return std::chrono::duration<double>(Clock::now() - start).count();
    }

    // Returns the seconds until all pictures on the first screen have thumbnails, sharp ones or any.
    double OpenFirstScreen(int count, bool isSharp)
    {
        for (const auto& item : *m_browser->GetDisplayedItems())
            m_previewCache.Outdate(item->GetPath());
        m_browser->SetFolder("");
        const XpString& folder = GetFolder(count);
        m_browser->SetVisibleRange(0, screen - 1);
        const Clock::time_point start = Clock::now();
        m_browser->SetFolder(folder);
        while (!IsLoaded(0, isSharp))
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        return std::chrono::duration<double>(Clock::now() - start).count();
    }
    // Scrolls through the whole folder as fast as sharp thumbnails come, and returns the seconds.
    double Scroll(int count)
    {
        const Clock::time_point start = Clock::now();
        for (int first = 0; first + screen <= count; first += screen) {
            m_browser->SetVisibleRange(first, first + screen - 1);
            while (!IsLoaded(first, true))
                std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        return std::chrono::duration<double>(Clock::now() - start).count();
    }

    // The cache is written in the background.
    void WaitForCache(int count)
    {
        const XpString file = CBcDBManager::GetDBFileName(GetFolder(count));
        while (!std::filesystem::exists(file.c_str()))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    void ForgetFolder(int count)
    {
        std::filesystem::remove(CBcDBManager::GetDBFileName(GetFolder(count)).c_str());
    }

private:
    static constexpr int screen = 40;

    bool IsLoaded(int first, bool isSharp) const
    {
        const XpSharedPtr<const BcThumbnailItems> items = m_browser->GetDisplayedItems();
        if (items->size() < size_t(first + screen))
            return false;
        return std::all_of(items->begin() + first, items->begin() + first + screen, [&](const auto& item) {
            const XpSharedPtr<const BcPreview> preview = item->GetPreview();
            return preview && (!isSharp || preview->isSharp);
        });
    }

    const ScratchFolder m_home;
    std::map<int, std::unique_ptr<ScratchFolder>> m_folders;
    BfStringsManager m_strings;
    BfLensTable m_lenses;
    BfNotificationManager m_manager;
    BcPreviewCache m_previewCache;
    CBcThumbnailBrowser* m_browser = new CBcThumbnailBrowser;
};

Program& GetProgram()
{
    static Program program;
    return program;
}

void FirstVisit(benchmark::State& state)
{
    Program& program = GetProgram();
    const int count = int(state.range());
    for (auto _ : state) {
        program.ForgetFolder(count);
        state.SetIterationTime(program.Open(count));
        program.WaitForCache(count);
    }
}

void NextVisit(benchmark::State& state)
{
    Program& program = GetProgram();
    const int count = int(state.range());
    (void)program.Open(count);
    program.WaitForCache(count);
    for (auto _ : state)
        state.SetIterationTime(program.Open(count));
}

void FirstScreen(benchmark::State& state, bool isSharp)
{
    Program& program = GetProgram();
    const int count = int(state.range());
    for (auto _ : state) {
        program.ForgetFolder(count);
        state.SetIterationTime(program.OpenFirstScreen(count, isSharp));
    }
}

// Also tells how much memory the program takes.
void Scroll(benchmark::State& state)
{
    Program& program = GetProgram();
    (void)program.Open(int(state.range()));
    for (auto _ : state)
        state.SetIterationTime(program.Scroll(int(state.range())));
    std::this_thread::sleep_for(std::chrono::seconds(2)); // until the program has given back what it needed
    state.counters["MB"] = GetMemory("VmRSS:") / 1024;
    state.counters["MB at most"] = GetMemory("VmHWM:") / 1024;
}

// Measures the time from the user's choice until the new list is there.
void Rearrange(benchmark::State& state, void (*rearrange)(CBcThumbnailBrowser&, bool isOdd))
{
    CBcThumbnailBrowser& browser = GetProgram().GetBrowser();
    (void)GetProgram().Open(int(state.range()));
    bool isOdd = false;
    for (auto _ : state) {
        const XpSharedPtr<const BcThumbnailItems> before = browser.GetDisplayedItems();
        const Clock::time_point start = Clock::now();
        rearrange(browser, isOdd = !isOdd);
        while (browser.GetDisplayedItems() == before)
            std::this_thread::yield();
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
    }
}

void Sort(CBcThumbnailBrowser& browser, bool isOdd)
{
    browser.SetSortKey(isOdd ? SORT_BY_NAME : SORT_BY_DATE_TAKEN);
}

void Filter(CBcThumbnailBrowser& browser, bool isOdd)
{
    browser.SetFilter(isOdd ? FILTER_MODEL_NAME : FILTER_NONE, "ZOR-9");
}

void ForEachSize(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10000)->Arg(50000)->UseManualTime()->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(FirstVisit)->Apply(ForEachSize);
BENCHMARK(NextVisit)->Apply(ForEachSize);
BENCHMARK_CAPTURE(FirstScreen, any, false)->Apply(ForEachSize);
BENCHMARK_CAPTURE(FirstScreen, sharp, true)->Apply(ForEachSize);
BENCHMARK(Scroll)->Arg(10000)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Rearrange, order, Sort)->Apply(ForEachSize);
BENCHMARK_CAPTURE(Rearrange, filter, Filter)->Apply(ForEachSize);
