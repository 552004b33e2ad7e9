#include "XpWriterLock.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

// One of them has died while it had the lock.
TEST(XpWriterLockThreads, LetsOneWriteAtATimeAndIsTakenFromTheDead)
{
    const ScratchFolder folder;
    folder.Write(".~lock.count", ""); // where XpWriterLock has it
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
