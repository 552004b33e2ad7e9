#pragma once

#include "XpString.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

// Whoever opens the file, or only who writes into it, waits until this is gone. The file is in memory, as
// disks may not offer it. The system ends it 45 seconds after somebody came: a test in which that happens
// fails, as it may have waited for nothing else.
class Hang
{
public:
    explicit Hang(const XpString& path, bool canBeRead = false)
        : m_file(open(path, canBeRead ? O_RDONLY : O_RDWR)), m_blocked(canBeRead ? O_WRONLY : O_RDONLY)
    {
        std::signal(SIGIO, SIG_IGN);
        EXPECT_EQ(fcntl(m_file, F_SETLEASE, canBeRead ? F_RDLCK : F_WRLCK), 0);
    }
    ~Hang()
    {
        XpString path; // under whatever name it is now
        path.Format("/proc/self/fd/%d", m_file);
        EXPECT_EQ(open(path, m_blocked | O_NONBLOCK), -1) << "nobody had to wait any more";
        close(m_file);
    }
    Hang(const Hang&) = delete;
    Hang& operator=(const Hang&) = delete;

private:
    const int m_file;
    const int m_blocked;
};
