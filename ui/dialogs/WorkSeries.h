#pragma once

// Lives while several pieces of work go on that the user has begun as one, each with its own progress window.
// The end of the session asks for all of them at once. For the main thread.
class WorkSeries
{
public:
    WorkSeries() { s_running = this; }
    ~WorkSeries() { s_running = nullptr; }
    WorkSeries(const WorkSeries&) = delete;
    WorkSeries& operator=(const WorkSeries&) = delete;

    static WorkSeries* FindRunning() { return s_running; }
    // No further piece shall begin.
    void Stop() { m_isStopped = true; }
    bool IsStopped() const { return m_isStopped; }

private:
    static inline WorkSeries* s_running = nullptr;

    bool m_isStopped = false;
};
