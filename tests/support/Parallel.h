#pragma once

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

// Calls work(row) for every row from 0 to rows - 1, on all processors.
template <typename Work>
void ForEachRow(int rows, const Work& work)
{
    std::atomic<int> next = 0;
    const auto run = [&] {
        for (int row = next++; row < rows; row = next++)
            work(row);
    };
    std::vector<std::jthread> threads;
    const int count = std::min(static_cast<int>(std::thread::hardware_concurrency()), rows);
    for (int i = 1; i < count; ++i)
        threads.emplace_back(run);
    run();
}
