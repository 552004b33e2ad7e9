#pragma once

#include <cstdint>
#include <functional>
#include <sys/types.h>

// Work in a process of its own, for faults that would stop the test itself. Start it before the test
// starts threads.
class ChildProcess
{
public:
    explicit ChildProcess(const std::function<int()>& work);
    // Kills what still runs.
    ~ChildProcess();
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    // What the work has returned; -1 when the process ended in another way.
    int Wait();
    // Ends it at once wherever it is, as a power cut would.
    void Kill();

    // To be called by the work: files grow to this size only, and writes beyond it fail as on a full disk.
    static void LimitFileSize(int64_t bytes);
    // To be called by the work: it gets only this much memory beside what it has. Not for the sanitizers,
    // which need more.
    static void LimitMemory(int64_t bytes);
    // To be called by the work when it tests permissions, which do not bind root.
    static void GiveUpRoot();

private:
    pid_t m_process;
    int* m_result; // in memory that both processes see
};
