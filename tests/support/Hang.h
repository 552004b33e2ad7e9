#pragma once

#include "XpString.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

// Whoever opens the file, or only who writes into it, waits until this is gone. The file is in memory, as
// disks may not offer it.
class Hang
{
public:
    explicit Hang(const XpString& path, bool canBeRead = false)
        : m_file(open(path, canBeRead ? O_RDONLY : O_RDWR))
    {
        std::signal(SIGIO, SIG_IGN);
        EXPECT_EQ(fcntl(m_file, F_SETLEASE, canBeRead ? F_RDLCK : F_WRLCK), 0);
    }
    ~Hang() { close(m_file); }
    Hang(const Hang&) = delete;
    Hang& operator=(const Hang&) = delete;

private:
    const int m_file;
};
