#include "VmTransactionManager.h"

#include "VmRenderRequest.h"
#include "VmResourceManager.h"
#include "VmRowsJob.h"
#include "VmTransaction.h"
#include "XpProcessorCount.h"
#include "XpThread.h"

#include <algorithm>
#include <chrono>
#include <system_error>

namespace quor_velmic {

using namespace std::chrono_literals;

namespace {

// Long enough to span a user's pauses between slider movements.
constexpr auto restAfter = 3s;

// The mode of the work that this thread is doing. Threads of callers have the most urgent one, as they wait
// for the rows that they share.
thread_local uint32_t currentMode = VmRenderModeArea;
// The request that this thread works on, maybe in one of its callbacks.
thread_local VmHandle currentRequest = VmHandleNone;
thread_local bool isExecutor = false;

} // namespace

struct VmTransactionManager::Entry
{
    struct Tile
    {
        size_t nextStage = 0;
        bool isHeld = false; // by an executor
    };
    enum class Preparation
    {
        Waiting,
        Running,
        Done
    };

    explicit Entry(std::unique_ptr<VmTransaction> newTransaction)
        : transaction(std::move(newTransaction)), mode(transaction->GetMode()),
          tiles(transaction->GetTileCount()), openTileCount(tiles.size())
    {
    }

    bool IsReady(size_t tile) const
    {
        return !tiles[tile].isHeld && tiles[tile].nextStage < transaction->GetStageCount();
    }

    std::unique_ptr<VmTransaction> transaction;
    const uint32_t mode;
    Preparation preparation = Preparation::Waiting;
    std::vector<Tile> tiles;
    size_t openTileCount;
    int workerCount = 0; // executors that use the transaction: it must live as long
};

struct VmTransactionManager::SharedRows
{
    VmRowsJob& job;
    const uint32_t mode;
    int helperCount = 0;
};

struct VmTransactionManager::Work
{
    Entry* entry = nullptr;
    size_t tile = 0; // meaningless for the preparation
    SharedRows* rows = nullptr;

    explicit operator bool() const { return entry || rows; }
};

VmTransactionManager::VmTransactionManager() = default;

VmTransactionManager::~VmTransactionManager()
{
    Stop();
}

bool VmTransactionManager::Start(unsigned executorCount)
{
    const std::scoped_lock lock(m_mutex);
    m_isRunning = true;
    try {
        for (unsigned i = 0; i < (executorCount ? executorCount : XpGetProcessorCount()); ++i)
            m_executors.emplace_back(&VmTransactionManager::RunExecutor, this);
    } catch (const std::system_error&) {
        // The system gives no more threads: the engine works with those that it has.
        m_isRunning = !m_executors.empty();
    }
    return m_isRunning;
}

void VmTransactionManager::Stop()
{
    {
        const std::scoped_lock lock(m_mutex);
        m_isRunning = false;
        for (auto& entry : m_entries)
            entry->transaction->Cancel();
        m_workArrived.notify_all();
    }
    for (auto& executor : m_executors)
        executor.join();
    m_executors.clear();

    {
        const std::scoped_lock lock(m_mutex);
        m_entries.clear();
        m_entryEnded.notify_all();
        m_isResting = true;
    }
    VmResourceManager::SetKeeping(false);
    VmResourceManager::Trim();
}

bool VmTransactionManager::IsRunning() const
{
    const std::scoped_lock lock(m_mutex);
    return m_isRunning;
}

bool VmTransactionManager::ReserveHandle(VmHandle* handle)
{
    const std::scoped_lock lock(m_mutex);
    if (!m_isRunning)
        return false;
    while (m_nextHandle == VmHandleNone || Find(m_nextHandle))
        ++m_nextHandle;
    *handle = m_nextHandle++;
    return true;
}

void VmTransactionManager::Add(std::unique_ptr<VmTransaction> transaction,
                               const std::function<void()>& announce)
{
    auto entry = std::make_unique<Entry>(std::move(transaction));
    // A transaction without tiles or stages has ended before it began.
    const bool hasWork = !entry->tiles.empty() && entry->transaction->GetStageCount() > 0;
    const std::scoped_lock lock(m_mutex);
    if (m_isRunning && hasWork) {
        m_entries.push_back(std::move(entry));
        m_workArrived.notify_one();
    }
    announce();
}

void VmTransactionManager::Wait(VmHandle handle)
{
    Lock lock(m_mutex);
    const auto hasEnded = [&] { return !Find(handle); };
    if (currentRequest == VmHandleNone) {
        m_entryEnded.wait(lock, hasEnded);
    } else if (!DependsOn(handle, currentRequest)) {
        const auto wait = m_waits.emplace_back(currentRequest, handle);
        m_entryEnded.wait(lock, hasEnded);
        m_waits.erase(std::ranges::find(m_waits, wait));
    }
}

void VmTransactionManager::Cancel(VmHandle handle)
{
    Abort(handle);
    Wait(handle);
}

void VmTransactionManager::Abort(VmHandle handle)
{
    Lock lock(m_mutex);
    if (Entry* entry = Find(handle)) {
        entry->transaction->Cancel();
        RemoveIfEnded(lock, *entry);
    }
}

void VmTransactionManager::Share(VmRowsJob& job)
{
    SharedRows rows{job, currentMode};
    {
        const std::scoped_lock lock(m_mutex);
        m_sharedRows.push_back(&rows);
        if (m_sleeperCount > 0)
            m_workArrived.notify_all();
    }
    const auto waitForHelpers = [&](Lock& lock) {
        m_helperLeft.wait(lock, [&] { return rows.helperCount == 0; });
    };
    // There is an executor for each processor: a further thread at work would keep one of them waiting, maybe
    // in the middle of a piece. So a caller's thread works only until the first executor comes to help.
    while (job.WorkOnPiece()) {
        if (isExecutor)
            continue;
        Lock lock(m_mutex);
        waitForHelpers(lock);
    }

    Lock lock(m_mutex);
    std::erase(m_sharedRows, &rows);
    waitForHelpers(lock);
}

void VmTransactionManager::RunExecutor()
{
    isExecutor = true;
    XpThread::GiveWay(); // to those that bring finished tiles to the screen
    Lock lock(m_mutex);
    Work work;
    while (WaitForWork(lock, work))
        Execute(lock, work);
}

bool VmTransactionManager::WaitForWork(Lock& lock, Work& work)
{
    while (m_isRunning) {
        work = ChooseWork(work);
        if (!work) {
            Sleep(lock);
            continue;
        }
        ++m_pieceCount;
        if (m_isResting) {
            m_isResting = false;
            VmResourceManager::SetKeeping(true);
        }
        if (work.rows) {
            ++work.rows->helperCount;
        } else {
            ++work.entry->workerCount;
            if (work.entry->preparation == Entry::Preparation::Done)
                work.entry->tiles[work.tile].isHeld = true;
            else
                work.entry->preparation = Entry::Preparation::Running;
        }
        // Whoever takes work wakes the next one if there is more.
        if (m_sleeperCount > 0 && ChooseWork({}))
            m_workArrived.notify_one();
        return true;
    }
    return false;
}

void VmTransactionManager::Sleep(Lock& lock)
{
    ++m_sleeperCount;
    const bool isAllAsleep = m_sleeperCount == m_executors.size();
    if (!isAllAsleep || m_isResting) {
        m_workArrived.wait(lock);
    } else {
        const uint64_t pieceCount = m_pieceCount;
        const auto status = m_workArrived.wait_for(lock, m_hasMemoryCache ? restAfter : 0s);
        if (status == std::cv_status::timeout && pieceCount == m_pieceCount) {
            m_isResting = true;
            VmResourceManager::SetKeeping(false);
            lock.unlock();
            VmResourceManager::Trim();
            lock.lock();
        }
    }
    --m_sleeperCount;
}

VmTransactionManager::Work VmTransactionManager::ChooseWork(const Work& previous) const
{
    for (uint32_t mode = VmRenderModeArea; mode <= VmRenderModeFull; ++mode) {
        for (const auto& entry : m_entries) {
            if (entry->mode != mode || entry->transaction->IsCancelled() ||
                entry->preparation == Entry::Preparation::Running)
                continue;
            // The planes of the tile on which this thread has just worked are still in its processor's cache.
            if (entry.get() == previous.entry && entry->IsReady(previous.tile))
                return previous;
            for (size_t tile = 0; tile < entry->tiles.size(); ++tile) {
                if (entry->IsReady(tile))
                    return {entry.get(), tile, nullptr};
            }
        }
        for (SharedRows* rows : m_sharedRows) {
            if (rows->mode == mode && rows->job.HasPieces())
                return {nullptr, 0, rows};
        }
    }
    return {};
}

void VmTransactionManager::Execute(Lock& lock, Work& work)
{
    if (work.rows) {
        currentMode = work.rows->mode;
        lock.unlock();
        work.rows->job.Work();
        lock.lock();
        if (--work.rows->helperCount == 0)
            m_helperLeft.notify_all();
        work = {};
        return;
    }

    Entry& entry = *work.entry;
    VmTransaction& transaction = *entry.transaction;
    currentMode = entry.mode;
    currentRequest = transaction.GetHandle();
    if (entry.preparation == Entry::Preparation::Running) {
        lock.unlock();
        const bool isPrepared = transaction.Prepare();
        lock.lock();
        entry.preparation = Entry::Preparation::Done;
        if (!isPrepared)
            transaction.Cancel();
    } else {
        auto& tile = entry.tiles[work.tile];
        const size_t stage = tile.nextStage;
        lock.unlock();
        const size_t nextStage = transaction.Develop(work.tile, stage);
        lock.lock();
        tile.nextStage = nextStage;
        tile.isHeld = false;
        if (nextStage == transaction.GetStageCount())
            --entry.openTileCount;
    }
    currentRequest = VmHandleNone;
    --entry.workerCount;
    if (RemoveIfEnded(lock, entry))
        work = {};
}

bool VmTransactionManager::RemoveIfEnded(Lock& lock, Entry& entry)
{
    const bool hasEnded = entry.openTileCount == 0 || entry.transaction->IsCancelled();
    if (!hasEnded || entry.workerCount > 0)
        return false;
    const auto found = std::ranges::find(m_entries, &entry, &std::unique_ptr<Entry>::get);
    const auto ended = std::move(*found);
    m_entries.erase(found);
    m_entryEnded.notify_all();
    lock.unlock();
    ended->transaction.reset();
    lock.lock();
    return true;
}

void VmTransactionManager::SetMemoryCache(bool isUsed)
{
    const std::scoped_lock lock(m_mutex);
    m_hasMemoryCache = isUsed;
    m_workArrived.notify_all();
}

VmTransactionManager::Entry* VmTransactionManager::Find(VmHandle handle) const
{
    const auto found = std::ranges::find_if(
        m_entries, [&](const auto& entry) { return entry->transaction->GetHandle() == handle; });
    return found == m_entries.end() ? nullptr : found->get();
}

bool VmTransactionManager::DependsOn(VmHandle first, VmHandle second) const
{
    return first == second || std::ranges::any_of(m_waits, [&](const auto& wait) {
               return wait.first == first && DependsOn(wait.second, second);
           });
}

} // namespace quor_velmic
