#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpCriticalSection.h"
#include "XpManualEvent.h"
#include "XpMultiLockOne.h"
#include "XpMutex.h"
#include "XpRwLock.h"
#include "XpSharedPtr.h"
#include "XpSingleLock.h"
#include "XpString.h"
#include "XpThread.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <functional>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

constexpr int threadCount = 8;

void RunEight(const std::function<void(int)>& work)
{
    std::vector<std::jthread> threads;
    threads.reserve(threadCount);
    for (int i = 0; i < threadCount; ++i)
        threads.emplace_back(work, i);
}

XpResult OnAnotherThread(const std::function<XpResult()>& call)
{
    XpResult result = XpOK;
    std::jthread([&] { result = call(); }).join();
    return result;
}

} // namespace

TEST(XpStringThreads, SharedTextsStayWhole)
{
    const XpString shared("a text that eight threads copy, change and drop");
    XpSharedPtr<const XpString> pointer(new XpString(shared));
    std::atomic<int> wrong = 0;
    RunEight([&](int thread) {
        XpString own = shared;
        XpSharedPtr<const XpString> holder = pointer;
        for (int i = 0; i < 5000; ++i) {
            XpString copy = i % 2 ? own : shared;
            const XpString before = copy;
            copy.AppendFormat("%d", thread);
            copy.Replace("text", "page");
            if (before != shared || copy.GetLength() != shared.GetLength() + 1 || !XpString().IsEmpty())
                ++wrong;
            XpWeakPtr<const XpString> weak = holder;
            holder = i % 3 ? weak.lock() : pointer;
            own = *holder;
        }
    });
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(pointer.use_count(), 1);
}

TEST(XpSyncThreads, MutexIsRecursiveAndKnowsItsOwner)
{
    XpCriticalSection section;
    const auto tryLock = [&] {
        const XpResult result = section.TryLock();
        return result == XpOK ? section.Unlock() : result;
    };
    ASSERT_EQ(section.Lock(), XpOK);
    ASSERT_EQ(section.Lock(), XpOK);
    EXPECT_EQ(section.Unlock(), XpOK);
    EXPECT_EQ(OnAnotherThread(tryLock), XpErrSyncBusy);
    EXPECT_EQ(section.Unlock(), XpOK);
    EXPECT_EQ(OnAnotherThread(tryLock), XpOK);
}

// Not in XpSyncThreads: the thread sanitizer takes the refused unlock itself for a fault.
TEST(XpCriticalSection, RefusesAnUnlockByAStranger)
{
    XpCriticalSection section;
    ASSERT_EQ(section.Lock(), XpOK);
    EXPECT_EQ(OnAnotherThread([&] { return section.Unlock(); }), XpErrSyncNotOwner);
    EXPECT_EQ(section.Unlock(), XpOK);
}

TEST(XpSyncThreads, EventLetsAllPassUntilReset)
{
    XpManualEvent event(true);
    EXPECT_EQ(event.Lock(), XpOK);
    EXPECT_EQ(event.TryLock(), XpOK);
    event.SetState(false);
    EXPECT_EQ(event.TryLock(), XpErrSyncBusy);
    EXPECT_EQ(event.Wait(1), XpErrSyncBusy);

    std::atomic<int> passed = 0;
    std::jthread setter([&] { (void)event.Unlock(); });
    RunEight([&](int) { passed += event.Wait(20) == XpOK; });
    EXPECT_EQ(passed, threadCount);
}

TEST(XpSyncThreads, SemaphoreCountsToItsMaximum)
{
    XpSemaphore full(1, 1);
    EXPECT_EQ(full.Unlock(), XpOK);
    EXPECT_EQ(full.TryLock(), XpOK);
    EXPECT_EQ(full.TryLock(), XpErrSyncBusy);

    XpSemaphore semaphore(0, XpSemaphore::noMaximum);
    std::atomic<int> taken = 0;
    RunEight([&](int thread) {
        for (int i = 0; i < 1000; ++i) {
            if (thread % 2)
                (void)semaphore.Unlock();
            else
                taken += semaphore.Lock() == XpOK;
        }
    });
    EXPECT_EQ(taken, 4000);
    EXPECT_EQ(semaphore.TryLock(), XpErrSyncBusy);
}

TEST(XpSyncThreads, WritersAreAloneAndReadersAreNot)
{
    XpRwLock lock;
    int value = 0; // a race on it is what the thread sanitizer would find
    std::atomic<int> odd = 0;
    RunEight([&](int thread) {
        for (int i = 0; i < 1000; ++i) {
            if (thread < 3) {
                const XpSingleLock outer(&lock);
                const XpSingleLock inner(&lock);
                ++value;
                ++value;
            } else {
                ASSERT_EQ(lock.RdLock(-1), XpOK);
                odd += value % 2;
                ASSERT_EQ(lock.Unlock(), XpOK);
            }
        }
    });
    EXPECT_EQ(value, 6000);
    EXPECT_EQ(odd, 0);
    ASSERT_EQ(lock.RdLock(0), XpOK);
    EXPECT_EQ(OnAnotherThread([&] { return lock.TryRdLock(); }), XpOK);
}

TEST(XpSyncThreads, WaitingWriterHoldsBackReadersUntilItGivesUp)
{
    XpRwLock lock;
    ASSERT_EQ(lock.RdLock(0), XpOK);
    std::atomic<bool> asked = false;
    std::jthread writer([&] {
        asked = true;
        EXPECT_EQ(lock.LockTimeout(2), XpErrSyncBusy);
    });
    // Readers pass until the writer waits. A reader that is then held back must go on when the writer gives
    // up, although nothing else happens to the lock.
    while (lock.TryRdLock() == XpOK) {
        EXPECT_EQ(lock.Unlock(), XpOK);
        std::this_thread::yield();
    }
    EXPECT_TRUE(asked);
    EXPECT_EQ(lock.RdLock(20), XpOK);
}

TEST(XpSyncThreads, FirstFreeObjectEndsTheWait)
{
    XpManualEvent event(true);
    XpSemaphore work(1, XpSemaphore::noMaximum);
    XpSemaphore waiter(0, XpSemaphore::noMaximum);
    EXPECT_EQ(XpMultiLockOne(false, &event, &work, &waiter, 0).GetIndex(), 0);
    event.SetState(false);
    EXPECT_EQ(XpMultiLockOne(true, &event, &work, &waiter, 0).GetIndex(), 1);
    EXPECT_EQ(XpMultiLockOne(false, &event, &work, &waiter, 0).GetIndex(), 1);
    EXPECT_EQ(XpMultiLockOne(false, &event, &work, &waiter, 0).GetIndex(), -1);

    // Four workers take what four others bring, until all is taken and the stop event is set.
    std::atomic<int> taken = 0;
    RunEight([&](int thread) {
        if (thread % 2) {
            for (int i = 0; i < 500; ++i)
                (void)work.Unlock();
            return;
        }
        XpSemaphore own(0, XpSemaphore::noMaximum);
        while (XpMultiLockOne(false, &event, &work, &own, -1).GetIndex() == 1) {
            if (++taken == 2000)
                event.SetState(true);
        }
    });
    EXPECT_EQ(taken, 2000);
}

TEST(XpThreadThreads, JoinAnswersTheResult)
{
    EXPECT_EQ(XpThread::Join(XpThread::Create([](void* number) { return *static_cast<xpint32*>(number) + 1; },
                                              std::array{xpint32{6}}.data())),
              7);
    EXPECT_EQ(XpThread::Join(nullptr), XpErrSyncInvalidArg);

    struct Self
    {
        XpManualEvent known{false};
        XpThread* thread = nullptr;
    } self;
    self.thread = XpThread::Create(
        [](void* argument) {
            Self& own = *static_cast<Self*>(argument);
            (void)own.known.Lock();
            return XpThread::Join(own.thread);
        },
        &self);
    self.known.SetState(true);
    EXPECT_EQ(XpThread::Join(self.thread), XpErrSyncDeadlock);
}

TEST(XpMutexThreads, ExcludesThreadsOfThisProcess)
{
    XpMutex mutex("XpMutexThreads");
    EXPECT_EQ(mutex.LockTimeout(5), XpErrSyncInvalidArg);
    int value = 0;
    RunEight([&](int) {
        for (int i = 0; i < 200; ++i) {
            const XpSingleLock outer(&mutex);
            const XpSingleLock inner(&mutex);
            ++value;
        }
    });
    EXPECT_EQ(value, 1600);
    ASSERT_EQ(mutex.Lock(), XpOK);
    EXPECT_EQ(OnAnotherThread([&] { return mutex.TryLock(); }), XpErrSyncBusy);
    EXPECT_EQ(OnAnotherThread([&] { return mutex.Unlock(); }), XpOK);
    EXPECT_EQ(OnAnotherThread([&] { return mutex.TryLock(); }), XpErrSyncBusy);
    EXPECT_EQ(mutex.Unlock(), XpOK);
}

TEST(XpMutex, ExcludesOtherProcessesUntilTheyEnd)
{
    // Another run of this test must not hold the same lock.
    const XpString name = ("XpMutexTest" + std::to_string(getpid())).c_str();
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        XpMutex mutex(name);
        const char result = mutex.Lock() == XpOK ? 'y' : 'n';
        (void)!write(ready[1], &result, 1);
        pause();
        _exit(0);
    }
    char result = 0;
    ASSERT_EQ(read(ready[0], &result, 1), 1);
    EXPECT_EQ(result, 'y');
    XpMutex mutex(name);
    EXPECT_EQ(mutex.TryLock(), XpErrSyncBusy);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_EQ(mutex.TryLock(), XpOK);
    EXPECT_EQ(mutex.Unlock(), XpOK);
    close(ready[0]);
    close(ready[1]);
}

TEST(XpMutex, NeedsNoRunTimeFolder)
{
    const ScratchFolder folder;
    ChildProcess child([&] {
        setenv("XDG_RUNTIME_DIR", folder / "gone", 1);
        setenv("XDG_CACHE_HOME", folder.GetPath(), 1);
        XpMutex mutex("LbDoc");
        return int(mutex.TryLock());
    });
    EXPECT_EQ(child.Wait(), XpOK);
}

TEST(XpMutex, StaysWithItsNextOwnerWhenTheFolderWasTidied)
{
    const ScratchFolder folder;
    ChildProcess child([&] {
        setenv("XDG_RUNTIME_DIR", folder.GetPath(), 1);
        XpMutex former("a"), present("a"), next("a");
        if (former.TryLock() != XpOK || unlink(folder / "luvara-a.lock") != 0 || present.TryLock() != XpOK)
            return -2;
        (void)former.Unlock();
        return int(next.TryLock());
    });
    EXPECT_EQ(child.Wait(), XpErrSyncBusy);
}
