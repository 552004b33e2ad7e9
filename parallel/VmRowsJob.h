#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <exception>
#include <functional>

namespace quor_velmic {

// Rows that several threads work on together: each takes the next piece until none is left.
class VmRowsJob
{
public:
    VmRowsJob(int top, int bottom, int pieceRows, const std::function<void(int, int)>& rows)
        : m_rows(rows), m_bottom(bottom), m_pieceRows(pieceRows), m_next(top)
    {
    }

    bool HasPieces() const { return m_next.load(std::memory_order_relaxed) <= m_bottom; }

    // Works on the next piece. Returns false when there is none.
    bool WorkOnPiece()
    {
        const int64_t from = m_next.fetch_add(m_pieceRows);
        if (from > m_bottom)
            return false;
        try {
            m_rows(static_cast<int>(from), static_cast<int>(std::min(from + m_pieceRows - 1, m_bottom)));
        } catch (...) {
            m_next = m_bottom + 1;
            if (!m_hasFailed.exchange(true))
                m_failure = std::current_exception();
        }
        return true;
    }
    void Work()
    {
        while (WorkOnPiece()) {
        }
    }

    // Throws the exception that a piece has thrown, if any. For the thread that began the job, after all
    // others have left it.
    void Rethrow() const
    {
        if (m_failure)
            std::rethrow_exception(m_failure);
    }

private:
    const std::function<void(int, int)>& m_rows;
    const int64_t m_bottom;
    const int64_t m_pieceRows;
    std::atomic<int64_t> m_next;
    std::atomic<bool> m_hasFailed = false;
    std::exception_ptr m_failure;
};

} // namespace quor_velmic
