#include "XpSystem.h"

#include <csignal>
#include <ctime>
#include <unistd.h>

int64_t XpGetCurrentTime()
{
    return std::time(nullptr);
}

XpResult XpGetOSVersion(int* platform, int* major, int* minor)
{
    *platform = 4;
    *major = 10;
    *minor = 5;
    return XpOK;
}

void XpEndProcessWithin(unsigned seconds)
{
    (void)std::signal(SIGALRM, [](int) { _exit(0); });
    (void)alarm(seconds);
}
