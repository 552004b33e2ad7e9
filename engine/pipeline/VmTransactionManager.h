#pragma once

#include "VmError.h"
#include "VmHandle.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace quor_velmic {

class VmRowsJob;
class VmTransaction;

// The live transactions and the executors: threads that take one piece of work after the other. A piece
// is the preparation of a transaction, the next stages of one tile, or some rows of what another thread is
// doing. Lower modes come first, then older transactions, then tiles near the focus; an executor stays
// with its tile while no more urgent transaction waits. Executors without work sleep.
//
// Any thread may call the methods, save for Start and Stop. The one mutex guards the members; stages and
// callbacks run without it.
class VmTransactionManager
{
public:
    VmTransactionManager();
    ~VmTransactionManager();
    VmTransactionManager(const VmTransactionManager&) = delete;
    VmTransactionManager& operator=(const VmTransactionManager&) = delete;

    // 0 starts one executor for each processor. Returns false when no thread can be started.
    [[nodiscard]] bool Start(unsigned executorCount);
    // Cancels what is left and ends the executors.
    void Stop();
    bool IsRunning() const;

    // False while the manager is not started. No two live transactions have the same handle.
    [[nodiscard]] bool ReserveHandle(VmHandle* handle);
    // `announce` is called before the transaction's first callback, so that the caller can tell other threads
    // the handle. It must not call the manager, whose mutex is locked.
    void Add(
        std::unique_ptr<VmTransaction> transaction, const std::function<void()>& announce = [] {});
    // Wait and Cancel return when no callback of the transaction runs or will run. In a callback, they don't
    // wait for its own transaction, or for one that is waiting for that. An unknown handle is no error.
    void Wait(VmHandle handle);
    void Cancel(VmHandle handle);
    // Cancels the transaction without waiting: a tile that is being delivered still arrives.
    void Abort(VmHandle handle);

    // Shares the job with executors that have nothing better to do, and returns when it is done.
    void Share(VmRowsJob& job);

    // Whether images keep planes for their next development. If not, the engine also gives its memory back
    // after each one.
    void SetMemoryCache(bool isUsed);
    bool HasMemoryCache() const { return m_hasMemoryCache; }

private:
    struct Entry;
    struct SharedRows;
    struct Work;
    using Lock = std::unique_lock<std::mutex>;

    void RunExecutor();
    bool WaitForWork(Lock& lock, Work& work);
    void Sleep(Lock& lock);
    Work ChooseWork(const Work& previous) const;
    void Execute(Lock& lock, Work& work);
    bool RemoveIfEnded(Lock& lock, Entry& entry);
    Entry* Find(VmHandle handle) const;
    // Whether the first is the second, or has a callback that waits for it, directly or through others.
    bool DependsOn(VmHandle first, VmHandle second) const;

    mutable std::mutex m_mutex;
    std::condition_variable m_workArrived;
    std::condition_variable m_entryEnded;
    std::condition_variable m_helperLeft;
    std::vector<std::unique_ptr<Entry>> m_entries; // oldest first
    std::vector<SharedRows*> m_sharedRows;
    std::vector<std::pair<VmHandle, VmHandle>> m_waits; // a callback's request, and the one it waits for
    std::vector<std::thread> m_executors;
    size_t m_sleeperCount = 0;
    uint64_t m_pieceCount = 0; // handed out so far
    bool m_isResting = false;  // asleep, with the plane memory given back
    VmHandle m_nextHandle = 0;
    bool m_isRunning = false;
    std::atomic<bool> m_hasMemoryCache = true;
};

} // namespace quor_velmic
