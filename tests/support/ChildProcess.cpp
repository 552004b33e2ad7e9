#include "ChildProcess.h"

#include <csignal>
#include <fstream>
#include <grp.h>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

ChildProcess::ChildProcess(const std::function<int()>& work)
{
    void* shared = mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED)
        throw std::runtime_error("no memory to share with a child process");
    m_result = static_cast<int*>(shared);
    *m_result = -1;
    m_process = fork();
    if (m_process < 0)
        throw std::runtime_error("no child process");
    if (m_process == 0) {
        [&]() noexcept { *m_result = work(); }(); // an exception must not lead to the parent's tests
        _exit(0);
    }
}

ChildProcess::~ChildProcess()
{
    Kill();
    munmap(m_result, sizeof(int));
}

int ChildProcess::Wait()
{
    if (m_process > 0)
        waitpid(m_process, nullptr, 0);
    m_process = 0;
    return *m_result;
}

void ChildProcess::Kill()
{
    if (m_process > 0)
        kill(m_process, SIGKILL);
    Wait();
}

void ChildProcess::LimitFileSize(int64_t bytes)
{
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    if (getrlimit(RLIMIT_FSIZE, &limit) != 0)
        _exit(1);
    limit.rlim_cur = rlim_t(bytes); // the work may set another one later
    if (setrlimit(RLIMIT_FSIZE, &limit) != 0)
        _exit(1);
}

void ChildProcess::LimitMemory(int64_t bytes)
{
    int64_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const auto most = rlim_t(pages * sysconf(_SC_PAGESIZE) + bytes);
    const rlimit limit = {most, most};
    if (setrlimit(RLIMIT_AS, &limit) != 0)
        _exit(1);
}

void ChildProcess::GiveUpRoot()
{
    constexpr uid_t nobody = 65534;
    if (geteuid() == 0 && (setgroups(0, nullptr) != 0 || setgid(nobody) != 0 || setuid(nobody) != 0))
        _exit(1);
}
