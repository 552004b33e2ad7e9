#pragma once

#include <chrono>
#include <thread>

// Far more time than other threads need, also on a machine that is busy or stands still for a while.
constexpr std::chrono::seconds patience(60);

// Waits until the condition is true. Returns false when that takes too long.
template <class Condition>
bool WaitFor(Condition&& condition)
{
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
