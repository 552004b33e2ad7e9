#pragma once

// Exists while the program does several pieces of work that the user has begun as one, each with its own
// progress window. When the session ends, the user is asked only once for all of them. For the main thread.
class WorkSeries
{
public:
    WorkSeries() { s_running = this; }
    ~WorkSeries() { s_running = nullptr; }
    WorkSeries(const WorkSeries&) = delete;
    WorkSeries& operator=(const WorkSeries&) = delete;

    static WorkSeries* FindRunning() { return s_running; }
    // Keeps further pieces from beginning.
    void Stop() { m_isStopped = true; }
    bool IsStopped() const { return m_isStopped; }

private:
    static inline WorkSeries* s_running = nullptr;

    bool m_isStopped = false;
};
