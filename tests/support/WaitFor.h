#pragma once

#include <chrono>
#include <thread>

// Whether this comes true while other threads are at work. They have far more time than they need.
template <class Condition>
bool WaitFor(Condition&& condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
