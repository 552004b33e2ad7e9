#include "XpWriterLock.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpProcessLock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

// Another writer has died while it had the lock.
TEST(XpWriterLockThreads, LetsOneWriteAtATimeAndIsTakenFromTheDead)
{
    const ScratchFolder folder;
    folder.Write(".~lock.count", ""); // where XpWriterLock has it
    fs::last_write_time((folder / ".~lock.count").c_str(),
                        fs::file_time_type::clock::now() - std::chrono::hours(1));
    const auto start = std::chrono::steady_clock::now();
    const XpString path = folder.Write("count", "0");
    {
        std::vector<std::jthread> writers;
        for (int writer = 0; writer < 8; ++writer)
            writers.emplace_back([&] {
                for (int i = 0; i < 10; ++i) {
                    const XpWriterLock lock(path);
                    const int count = std::atoi(ReadWholeFile(path).c_str());
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                    folder.Write("count", std::to_string(count + 1));
                }
            });
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(9));
    EXPECT_EQ(ReadWholeFile(path), "80");
    EXPECT_EQ(folder.List(), "count ");
}

TEST(XpWriterLock, WaitsForNobodyWhereItCannotBeMade)
{
    const ScratchFolder folder;
    const auto start = std::chrono::steady_clock::now();
    const XpWriterLock lock(folder / "missing/count");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
}

// Whoever has sent the folder may have put it there.
TEST(XpWriterLock, IsNotALinkToAFileThatAlwaysChanges)
{
    const ScratchFolder folder;
    const XpString link = folder / ".~lock.count";
    fs::create_symlink("/proc/net/dev", link.c_str());
    constexpr timespec longAgo[2]{};
    ASSERT_EQ(utimensat(AT_FDCWD, link, longAgo, AT_SYMLINK_NOFOLLOW), 0);
    const XpWriterLock lock(folder / "count");
    EXPECT_FALSE(fs::is_symlink(link.c_str()));
}

TEST(XpWriterLockThreads, IsLeftToASlowOwner)
{
    const ScratchFolder folder;
    const XpString path = folder / "count";
    auto lock = std::make_unique<XpWriterLock>(path);
    std::atomic<bool> isOver = false;
    const std::jthread owner([&] {
        std::this_thread::sleep_for(std::chrono::seconds(8)); // as a busy server needs
        isOver = true;
        lock.reset();
    });
    const XpWriterLock next(path);
    EXPECT_TRUE(isOver);
}

// Otherwise, users who quit soon after a crash would hear that their stars are not saved.
TEST(XpWriterLock, IsTakenAtOnceFromADeadProgramOfThisUserOnly)
{
    for (const bool isOfOthers : {false, true}) {
        const ScratchFolder folder;
        const XpString path = folder / "count";
        XpProcessLock programs("programs", folder.GetPath());
        ChildProcess dead([&] {
            (void)programs.Lock(true);
            const XpWriterLock lock(path, &programs);
            return pause();
        });
        ASSERT_TRUE(WaitFor([&] { return !ReadWholeFile(folder / "luvara-programs.lock").empty(); }));
        dead.Kill();
        std::atomic<bool> isOver = !isOfOthers;
        std::jthread other;
        if (isOfOthers) {
            fs::remove((folder / ".~lock.count").c_str());
            other = std::jthread([&, lock = std::make_shared<XpWriterLock>(path)]() mutable {
                std::this_thread::sleep_for(std::chrono::seconds(2));
                isOver = true;
                lock.reset();
            });
        }
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(programs.Lock(false), XpOK);
        const XpWriterLock next(path, &programs);
        EXPECT_TRUE(isOver);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15));
    }
}
