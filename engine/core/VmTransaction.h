#pragma once

#include <atomic>

namespace quor_velmic {

// One request on its way through the engine.
class VmTransaction
{
public:
    bool IsCancelled() const { return m_cancelled.load(std::memory_order_relaxed); }
    void Cancel() { m_cancelled = true; }

private:
    std::atomic<bool> m_cancelled = false;
};

} // namespace quor_velmic
