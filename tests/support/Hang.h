#pragma once

#include "XpString.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

// While it lives, whoever opens the file has to wait; with `canBeRead`, only whoever opens it for writing.
// The file must be in memory, as not all disks can do this. The system ends the wait after 45 seconds, and
// the test then fails, because it may have gone on only for that reason.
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
        XpString path; // leads to the file, whatever its name is now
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
