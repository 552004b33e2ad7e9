#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmDevelopmentCache.h"
#include "VmEngine.h"
#include "VmPlanar.h"
#include "VmResourceManager.h"
#include "VmRows.h"
#include "VmTask.h"
#include "VmTransaction.h"
#include "VmTransactionManager.h"
#include "WaitFor.h"

#include <array>
#include <chrono>
#include <condition_variable>
#include <ctime>
#include <functional>
#include <gmock/gmock.h>
#include <ios>
#include <latch>
#include <mutex>
#include <new>
#include <random>
#include <set>
#include <thread>

using namespace quor_velmic;
using namespace std::chrono_literals;

namespace {

class FlatImage : public IVmImage
{
public:
    FlatImage(int width, int height) : m_width(width), m_height(height)
    {
        EXPECT_EQ(m_planar.Allocate(3 * width, height), VmErrorNone);
    }

    int GetRotation() const override { return 0; }
    void SetRotation(int) override {}
    const char* GetName() const override { return nullptr; }
    void SetName(const char*) override {}
    int GetWidth() const override { return m_width; }
    int GetHeight() const override { return m_height; }
    int GetPreviewWidth() const override { return 0; }
    int GetPreviewHeight() const override { return 0; }
    VmRectT<int> GetCropRect() const override { return {0, 0, m_width - 1, m_height - 1}; }
    VmSizeT<int> GetEighthSize() const override { return {m_width / 8, m_height / 8}; }
    VmSizeT<int> GetHalfSize() const override { return {m_width / 2, m_height / 2}; }
    int GetFormatVersion() const override { return 0x5000; }
    int GetStoredFormatVersion() const override { return 0x5000; }
    int GetModelId() const override { return -1; }
    XpColorSpace GetColorSpace() const override { return XpColorSpaceAdobeRgb; }
    void SetColorSpace(XpColorSpace) override {}
    int GetPropertyCount() const override { return 0; }
    int GetDefaultColorMode() const override { return 0; }
    bool IsColorModeAvailable(int) const override { return false; }
    const Property* GetProperty(int) const override { return nullptr; }
    error Load(FILE*, const std::stop_token&) override { return VmErrorNone; }
    VmPlanar* GetSourcePlanar() override { return &m_planar; }
    int GetMaxValue() const override { return 0xFFFF; }
    int GetVersionCount() const override { return 0; }
    int GetCurrentVersion() const override { return -1; }
    int SetCurrentVersion(int) override { return -1; }
    VmUserParameter* GetVersion(int) override { return nullptr; }
    error AddVersion(const VmUserParameter&) override { return VmErrorNone; }
    error RemoveVersion(int) override { return VmErrorNone; }
    VmDevelopmentCache& GetCache() override { return m_cache; }

private:
    int m_width;
    int m_height;
    VmPlanar m_planar;
    VmDevelopmentCache m_cache;
};

class Receiver : public IVmRendererCallback
{
public:
    void OnCompleteRendering(VmHandle handle, uint32_t, const VmPlanarSet*, const VmRectT<int>*,
                             const VmRectT<int>* rect) override
    {
        const std::scoped_lock lock(m_mutex);
        ++calls;
        handles.push_back(handle);
        tiles.push_back(*rect);
        if (onTile)
            onTile();
    }
    void OnProgressRendering(uint32_t, uint32_t, double fraction) override
    {
        const std::scoped_lock lock(m_mutex);
        ++calls;
        progress = std::max(progress, fraction);
        if (fraction == 1.0)
            tilesAtEnd = tiles.size();
    }
    void OnErrorRendering(uint32_t, uint32_t, error code) override
    {
        const std::scoped_lock lock(m_mutex);
        ++calls;
        errors.push_back(code);
    }

    std::function<void()> onTile;
    std::atomic<int> calls = 0;
    std::vector<VmHandle> handles;
    std::vector<VmRectT<int>> tiles;
    std::vector<error> errors;
    double progress = 0;
    size_t tilesAtEnd = 0;

private:
    std::mutex m_mutex;
};

using TileWork = std::function<error(VmTile*)>;

class Stage : public VmTask
{
public:
    Stage(const VmTransaction* transaction, VmStageId id, TileWork work)
        : VmTask(transaction, id), m_work(std::move(work))
    {
    }
    error Execute(VmTile* tile, const VmRenderRequest*) override { return m_work(tile); }

private:
    const TileWork m_work;
};

error Cut(VmTile* tile)
{
    auto set = std::make_unique<VmPlanarSet>();
    const auto size = tile->targetRect.GetSize();
    if (const error code = set->Create(VmPlanarFormatRGB, size.width, size.height))
        return code;
    tile->SetPlanarSet(std::move(set), &tile->targetRect);
    tile->workRect = {0, 0, size.width - 1, size.height - 1};
    return VmErrorNone;
}

struct Engine
{
    explicit Engine(unsigned executors) { EXPECT_EQ(InitializeEngine(executors), 0); }
    ~Engine() { TerminateEngine(); }

    // Starts a request that takes the whole image through these stages, in tiles.
    VmHandle Start(IVmImage& image, IVmRendererCallback& callback, std::vector<TileWork> work,
                   VmRenderMode mode = VmRenderModeFull)
    {
        VmUserParameter settings;
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &settings;
        request.callback = &callback;
        request.requestWord = VmImageTypeJPEG | mode;
        VmHandle handle = 0;
        EXPECT_TRUE(GetTransactionManager().ReserveHandle(&handle));
        auto transaction = std::make_unique<VmTransaction>(request, handle);
        std::vector<std::unique_ptr<VmTask>> stages;
        for (auto& step : work) {
            const auto id = stages.empty() ? VmStageId::TileDivNonRAW : VmStageId::CCNRYCC;
            stages.push_back(std::make_unique<Stage>(transaction.get(), id, std::move(step)));
        }
        transaction->SetStages(std::move(stages));
        transaction->MakeGrid({image.GetWidth(), image.GetHeight()});
        GetTransactionManager().Add(std::move(transaction));
        return handle;
    }
};

std::chrono::nanoseconds GetProcessorTime()
{
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

} // namespace

TEST(VmTransaction, TakesTheTilesNearestToTheFocusFirst)
{
    FlatImage image(1000, 600);
    Receiver receiver;
    VmUserParameter settings;
    VmRenderRequest request;
    request.parameter = &settings;
    request.image = &image;
    request.callback = &receiver;
    request.focus = {700, 500};
    VmTransaction transaction(request, 1);
    std::vector<std::unique_ptr<VmTask>> stages;
    stages.push_back(std::make_unique<Stage>(&transaction, VmStageId::TileDivNonRAW, Cut));
    transaction.SetStages(std::move(stages));
    transaction.MakeGrid({1000, 600});
    ASSERT_TRUE(transaction.Prepare());
    for (size_t tile = 0; tile < transaction.GetTileCount(); ++tile)
        transaction.Develop(tile, 0);
    EXPECT_THAT(receiver.tiles,
                testing::ElementsAre(VmRectT<int>(512, 512, 999, 599), VmRectT<int>(512, 0, 999, 511),
                                     VmRectT<int>(0, 512, 511, 599), VmRectT<int>(0, 0, 511, 511)));
}

TEST(VmTransaction, TellsOfNoEndWhenItWasCancelledAtTheLastTile)
{
    FlatImage image(100, 100);
    Receiver receiver;
    VmUserParameter settings;
    VmRenderRequest request;
    request.parameter = &settings;
    request.image = &image;
    request.callback = &receiver;
    VmTransaction transaction(request, 1);
    std::vector<std::unique_ptr<VmTask>> stages;
    stages.push_back(std::make_unique<Stage>(&transaction, VmStageId::TileDivNonRAW, [&](VmTile* tile) {
        transaction.Cancel();
        return Cut(tile);
    }));
    transaction.SetStages(std::move(stages));
    transaction.MakeGrid({100, 100});
    ASSERT_TRUE(transaction.Prepare());
    transaction.Develop(0, 0);
    EXPECT_TRUE(receiver.tiles.empty());
    EXPECT_EQ(receiver.progress, 0);
}

// JPEG and TIFF pictures are one tile: a user who turns a large one would wait until all of it is there.
TEST(VmTransaction, StopsWithinATileWhenItIsCancelled)
{
    class RowStage : public VmRowTask
    {
    public:
        RowStage(VmTransaction& transaction, int& rows)
            : VmRowTask(&transaction, VmStageId::CCNRYCC), m_transaction(transaction), m_rows(rows)
        {
        }
        void ExecuteRows(VmTile&, const VmRenderRequest&, int top, int bottom) const override
        {
            m_transaction.Cancel();
            m_rows += bottom - top + 1;
        }

    private:
        VmTransaction& m_transaction;
        int& m_rows;
    };

    VmUserParameter settings;
    VmRenderRequest request;
    request.parameter = &settings;
    VmTransaction transaction(request, 1);
    VmTile tile({0, 0, 1999, 999}, nullptr, nullptr);
    ASSERT_EQ(Cut(&tile), VmErrorNone);
    int rows = 0;
    ASSERT_EQ(RowStage(transaction, rows).Execute(&tile, &request), VmErrorNone);
    EXPECT_LT(rows, 500);
}

TEST(VmEngineThreads, RefusesWorkBeforeItStarts)
{
    VmUserParameter settings;
    VmRenderRequest request;
    request.parameter = &settings;
    request.requestWord = VmImageTypePNX | VmRenderModeFull;
    const VmRectT<int> area(1, 2, 3, 4);
    VmHandle handle = 77;
    EXPECT_EQ(StartRendering(&request, &handle), VmErrorInvalid);
    EXPECT_EQ(StartRenderingInRect(&request, &area, &handle), VmErrorInvalid);
    EXPECT_EQ(handle, 77U);
    EXPECT_EQ(request.requestWord, VmImageTypePNX | VmRenderModeArea);
    EXPECT_EQ(request.area, VmRectT<int>());
    EXPECT_EQ(CancelRendering(77), 0);
    EXPECT_EQ(WaitRendering(77), 0);
}

TEST(VmEngineThreads, RefusesRequestsThatItCannotDevelop)
{
    Engine engine(1);
    FlatImage image(64, 64);
    VmUserParameter settings;
    struct Case
    {
        IVmImage* image;
        uint32_t requestWord;
        error expected;
    };
    const Case cases[] = {
        {nullptr, VmImageTypeJPEG | VmRenderModeFull, VmErrorInvalid},
        {&image, VmImageTypePNX | 5, VmErrorFailed},
        {&image, VmImageTypeJPEG, VmErrorFailed},
        {&image, VmImageTypeTIFF | 5, VmErrorFailed},
        {&image, 0x4000 | VmRenderModeFull, VmErrorFailed},
        {&image, VmImageTypePNX | VmRenderModeFull, VmErrorFailed}, // no property
    };
    for (const auto& c : cases) {
        VmRenderRequest request;
        request.image = c.image;
        request.parameter = &settings;
        request.requestWord = c.requestWord;
        VmHandle handle = 0;
        EXPECT_EQ(StartRendering(&request, &handle), c.expected) << std::hex << c.requestWord;
    }
}

TEST(VmEngineThreads, DeliversEveryTileOnceAndThenTheEnd)
{
    Engine engine(4);
    FlatImage image(3000, 2000);
    for (int i = 0; i < 50; ++i) {
        Receiver receiver;
        const VmHandle handle = engine.Start(image, receiver, {Cut, [](VmTile*) { return 0; }});
        WaitRendering(handle);
        EXPECT_EQ(receiver.tiles.size(), 24U);
        EXPECT_EQ(receiver.tilesAtEnd, 24U);
        EXPECT_THAT(receiver.handles, testing::Each(handle));
        EXPECT_THAT(receiver.errors, testing::IsEmpty());
    }
}

TEST(VmEngineThreads, ReportsTheEndAfterAllOtherProgress)
{
    struct SlowReceiver : Receiver
    {
        void OnProgressRendering(uint32_t, uint32_t, double fraction) override
        {
            if (fraction < 1)
                std::this_thread::sleep_for(20ms);
            const std::scoped_lock lock(mutex);
            fractions.push_back(fraction);
        }
        std::mutex mutex;
        std::vector<double> fractions;
    };
    Engine engine(2);
    FlatImage image(1024, 512);
    SlowReceiver receiver;
    WaitRendering(engine.Start(image, receiver, {Cut}));
    EXPECT_THAT(receiver.fractions, testing::ElementsAre(0.5, 1.0));
}

TEST(VmEngineThreads, ReportsFailedStagesAndDeliversOnlyWholePictures)
{
    struct Case
    {
        const char* name;
        std::vector<TileWork> stages;
        std::vector<error> errors;
        size_t tiles;
    };
    const TileWork pass = [](VmTile*) { return VmErrorNone; };
    const TileWork fail = [](VmTile*) { return VmErrorFailed; };
    const TileWork exhaust = [](VmTile*) -> error { throw std::bad_alloc(); };
    const TileWork cutBeside = [](VmTile* tile) {
        const error code = Cut(tile);
        tile->setRect.OffsetRect(1, 0);
        return code;
    };
    const Case cases[] = {
        {"filter fails", {Cut, fail, pass}, {VmErrorFailed}, 1},
        {"filter throws", {Cut, exhaust, pass}, {VmErrorNoMemory}, 1},
        {"no planes", {fail, pass}, {VmErrorFailed, VmErrorNoPlanes}, 0},
        {"lens correction fails", {cutBeside, fail, pass}, {VmErrorFailed, VmErrorNoPlanes}, 0},
    };
    Engine engine(2);
    FlatImage image(100, 100);
    for (const auto& c : cases) {
        Receiver receiver;
        WaitRendering(engine.Start(image, receiver, c.stages));
        EXPECT_EQ(receiver.errors, c.errors) << c.name;
        EXPECT_EQ(receiver.tiles.size(), c.tiles) << c.name;
        EXPECT_EQ(receiver.progress, 1.0) << c.name;
    }
}

TEST(VmEngineThreads, SurvivesReceiversThatFail)
{
    struct FailingReceiver : Receiver
    {
        void OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet*, const VmRectT<int>*,
                                 const VmRectT<int>*) override
        {
            throw std::bad_alloc();
        }
        void OnProgressRendering(VmHandle, uint32_t, double) override { throw std::bad_alloc(); }
        void OnErrorRendering(VmHandle handle, uint32_t mode, error code) override
        {
            Receiver::OnErrorRendering(handle, mode, code);
            throw std::bad_alloc();
        }
    };
    Engine engine(2);
    FlatImage image(100, 100);
    FailingReceiver receiver;
    WaitRendering(engine.Start(image, receiver, {Cut}));
    EXPECT_THAT(receiver.errors, testing::ElementsAre(VmErrorNoMemory));
}

TEST(VmEngineThreads, LetsACallbackCancelItsOwnRequest)
{
    Engine engine(4);
    FlatImage image(2048, 2048);
    Receiver receiver;
    receiver.onTile = [&] { CancelRendering(receiver.handles.back()); };
    WaitRendering(engine.Start(image, receiver, {Cut}));
    EXPECT_LE(receiver.tiles.size(), 4U);
}

TEST(VmEngineThreads, LetsTwoRequestsCancelEachOther)
{
    Engine engine(2);
    FlatImage image(100, 100);
    std::array<Receiver, 2> receivers;
    std::array<std::atomic<VmHandle>, 2> handles;
    std::latch bothAtWork(2);
    std::atomic<int> returned = 0;
    for (const int i : {0, 1}) {
        receivers[i].onTile = [&, i] {
            handles[i] = receivers[i].handles.back();
            bothAtWork.arrive_and_wait();
            CancelRendering(handles[1 - i]);
            ++returned;
        };
    }
    const VmHandle first = engine.Start(image, receivers[0], {Cut});
    const VmHandle second = engine.Start(image, receivers[1], {Cut});
    WaitRendering(first);
    WaitRendering(second);
    EXPECT_EQ(returned, 2);
}

TEST(VmEngineThreads, GivesItsPlanesBackAtOnceWithoutTheMemoryCache)
{
    Engine engine(2);
    FlatImage image(1000, 1000);
    Receiver receiver;
    // The request frees its planes only after its end, and the engine rests only after that.
    const auto comesToKeepPlanes = [](bool keeps) {
        return WaitFor([&] { return (VmResourceManager::GetKeptBytes() > 0) == keeps; });
    };
    WaitRendering(engine.Start(image, receiver, {Cut}));
    EXPECT_TRUE(comesToKeepPlanes(true));
    std::this_thread::sleep_for(20ms);
    EXPECT_GT(VmResourceManager::GetKeptBytes(), 0) << "still";
    SetMemoryCache(false);
    EXPECT_TRUE(comesToKeepPlanes(false));
    WaitRendering(engine.Start(image, receiver, {Cut}));
    EXPECT_TRUE(comesToKeepPlanes(false));
    SetMemoryCache(true);
    // The engine may still be giving back what it has.
    EXPECT_TRUE(WaitFor([&] {
        WaitRendering(engine.Start(image, receiver, {Cut}));
        return VmResourceManager::GetKeptBytes() > 0;
    }));
}

TEST(VmEngineThreads, NeverCallsBackAfterACancelHasReturned)
{
    Engine engine(8);
    FlatImage image(2048, 1024);
    const auto start = [&](int seed) {
        std::mt19937 random(seed);
        for (int i = 0; i < 60; ++i) {
            Receiver receiver;
            const auto mode = static_cast<VmRenderMode>(1 + random() % 4);
            const VmHandle handle = engine.Start(image, receiver, {Cut, [](VmTile*) { return 0; }}, mode);
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 400));
            if (random() % 4 == 0)
                AbortRendering(handle);
            CancelRendering(handle);
            const int calls = receiver.calls;
            std::this_thread::yield();
            EXPECT_EQ(receiver.calls, calls);
        }
    };
    std::vector<std::thread> callers;
    callers.reserve(4);
    for (int seed = 0; seed < 4; ++seed)
        callers.emplace_back(start, seed);
    for (auto& caller : callers)
        caller.join();
}

TEST(VmEngineThreads, CanBeCancelledAsSoonAsItsHandleIsKnown)
{
    Engine engine(2);
    FlatImage image(64, 64);
    VmUserParameter settings;
    for (int i = 0; i < 200; ++i) {
        Receiver receiver;
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &settings;
        request.callback = &receiver;
        request.requestWord = VmImageTypeJPEG | VmRenderModeFull;
        std::atomic<VmHandle> handle = VmHandleNone;
        int calls = 0;
        std::thread other([&] {
            while (handle == VmHandleNone)
                std::this_thread::yield();
            CancelRendering(handle);
            calls = receiver.calls;
        });
        EXPECT_EQ(StartRendering(&request, &handle), VmErrorNone);
        other.join();
        WaitRendering(handle);
        EXPECT_EQ(receiver.calls, calls);
    }
}

TEST(VmEngineThreads, CancelsWhileMoreUrgentWorkHoldsTheExecutors)
{
    Engine engine(1);
    FlatImage image(2048, 2048);
    std::atomic<bool> isOpen = false;
    const TileWork block = [&](VmTile*) {
        isOpen.wait(false);
        return VmErrorNone;
    };
    Receiver urgent;
    Receiver late;
    const VmHandle urgentHandle = engine.Start(image, urgent, {block}, VmRenderModeArea);
    const VmHandle lateHandle = engine.Start(image, late, {Cut});
    CancelRendering(lateHandle);
    EXPECT_EQ(late.calls, 0);
    isOpen = true;
    isOpen.notify_all();
    WaitRendering(urgentHandle);
}

TEST(VmEngineThreads, ServesTheRoughPictureBeforeTheFullOne)
{
    Engine engine(1);
    FlatImage image(2048, 2048);
    Receiver full;
    Receiver rough;
    size_t tilesBefore = 0;
    rough.onTile = [&] { tilesBefore = full.tiles.size(); };
    std::atomic<VmHandle> roughHandle = 0;
    full.onTile = [&] {
        if (full.tiles.size() == 2)
            roughHandle = engine.Start(image, rough, {Cut}, VmRenderModeRough);
    };
    WaitRendering(engine.Start(image, full, {Cut, [](VmTile*) { return 0; }}));
    EXPECT_EQ(rough.tiles.size(), 16U);
    EXPECT_EQ(tilesBefore, 2U);
}

TEST(VmEngineThreads, EndsWithWorkLeft)
{
    FlatImage image(6000, 4000);
    Receiver receiver;
    VmHandle handle = 0;
    {
        Engine engine(4);
        // Slow enough that work is left on a busy machine too.
        const TileWork slow = [](VmTile*) {
            std::this_thread::sleep_for(1ms);
            return VmErrorNone;
        };
        for (int i = 0; i < 10; ++i)
            handle = engine.Start(image, receiver, {Cut, slow});
    }
    const int calls = receiver.calls;
    WaitRendering(handle);
    EXPECT_LT(receiver.tiles.size(), 960U);
    EXPECT_EQ(receiver.calls, calls);
}

TEST(VmEngineThreads, UsesNoProcessorTimeWhileItWaits)
{
    Engine engine(8);
    FlatImage image(100, 100);
    Receiver receiver;
    WaitRendering(engine.Start(image, receiver, {Cut}));
    auto before = GetProcessorTime();
    std::this_thread::sleep_for(300ms);
    EXPECT_LT(GetProcessorTime() - before, 100ms) << "idle";

    before = GetProcessorTime();
    WaitRendering(engine.Start(image, receiver, {[](VmTile*) {
                                   std::this_thread::sleep_for(300ms);
                                   return VmErrorNone;
                               }}));
    EXPECT_LT(GetProcessorTime() - before, 100ms) << "one stage at work";
}

TEST(VmEngineThreads, NeverGivesOutTheNumberThatMeansNoRequest)
{
    Engine engine(1);
    for (int i = 0; i < 1'000'010; ++i) {
        VmHandle handle = 0;
        ASSERT_TRUE(GetTransactionManager().ReserveHandle(&handle));
        ASSERT_NE(handle, VmHandleNone);
    }
}

TEST(VmRowsThreads, CoversEachRowOnceWithAndWithoutTheEngine)
{
    const auto check = [] {
        std::vector<std::atomic<int>> rows(1000);
        VmForRows(0, 9, 1, [&](int from, int to) {
            for (int i = from; i <= to; ++i)
                VmForRows(100 * i, 100 * i + 99, 7, [&](int top, int bottom) {
                    for (int row = top; row <= bottom; ++row)
                        ++rows[row];
                });
        });
        EXPECT_THAT(rows, testing::Each(testing::Truly([](const auto& count) { return count == 1; })));
        EXPECT_THROW(VmForRows(0, 99, 1, [](int from, int) { from == 50 ? throw std::bad_alloc() : void(); }),
                     std::bad_alloc);
    };
    check();
    Engine engine(8);
    for (int i = 0; i < 100; ++i)
        check();
}

TEST(VmRowsThreads, SharesTheRowsOfASingleTile)
{
    Engine engine(4);
    FlatImage image(100, 100);
    Receiver receiver;
    std::mutex mutex;
    std::condition_variable arrival;
    std::set<std::thread::id> threads;
    const TileWork shared = [&](VmTile*) {
        // No row ends before all threads are here, however late a busy machine lets them come.
        VmForRows(0, 7, 1, [&](int, int) {
            std::unique_lock lock(mutex);
            threads.insert(std::this_thread::get_id());
            arrival.notify_all();
            arrival.wait_for(lock, 5s, [&] { return threads.size() == 4; });
        });
        return VmErrorNone;
    };
    WaitRendering(engine.Start(image, receiver, {shared}));
    EXPECT_EQ(threads.size(), 4U);
}
