#include "XpForAll.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

void XpForAll(size_t count, const std::function<void(size_t)>& work, unsigned threadCount)
{
    std::atomic<size_t> next = 0;
    const auto run = [&] {
        for (size_t i = next++; i < count; i = next++)
            work(i);
    };
    std::vector<std::jthread> helpers;
    // Quick work may be done before all threads are started.
    for (size_t i = 1; i < std::min<size_t>(threadCount, count) && next < count; ++i)
        helpers.emplace_back(run);
    run();
}
