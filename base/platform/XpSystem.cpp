#include "XpSystem.h"

#include <csignal>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <unistd.h>

int64_t XpGetCurrentTime()
{
    return std::time(nullptr);
}

void XpOpenStandardStreams()
{
    int descriptor = 0;
    while (descriptor >= 0 && descriptor <= STDERR_FILENO)
        descriptor = open("/dev/null", O_RDWR);
    if (descriptor > STDERR_FILENO)
        close(descriptor);
}

void XpEndProcessWithin(unsigned seconds)
{
    (void)std::signal(SIGALRM, [](int) { std::_Exit(0); });
    (void)alarm(seconds);
}
