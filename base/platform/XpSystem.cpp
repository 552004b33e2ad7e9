#include "XpSystem.h"

#include <csignal>
#include <ctime>
#include <unistd.h>

int64_t XpGetCurrentTime()
{
    return std::time(nullptr);
}

void XpEndProcessWithin(unsigned seconds)
{
    (void)std::signal(SIGALRM, [](int) { _exit(0); });
    (void)alarm(seconds);
}
