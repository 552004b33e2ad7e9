#pragma once

#include <atomic>

// Lets urgent work go first where a disk or server answers one question after the other: work that can wait
// calls LetPass before each of its steps, and is held there until no urgent work is running.
//
// Any thread may call the methods.
class XpUrgentWork
{
public:
    // Lives as long as a piece of urgent work.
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
