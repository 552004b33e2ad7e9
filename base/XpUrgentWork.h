#pragma once

#include <atomic>

// Work that goes first where a disk or server answers one question after the other: all who can wait let it
// pass before each step of their own.
//
// Any thread may call the methods.
class XpUrgentWork
{
public:
    // Lives as long as the work does.
    class Run
    {
    public:
        explicit Run(XpUrgentWork& work) : m_count(work.m_count) { ++m_count; }
        ~Run()
        {
            --m_count;
            m_count.notify_all();
        }
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

    private:
        std::atomic<int>& m_count;
    };

    void LetPass() const
    {
        for (int count = m_count; count != 0; count = m_count)
            m_count.wait(count);
    }

private:
    std::atomic<int> m_count = 0;
};
