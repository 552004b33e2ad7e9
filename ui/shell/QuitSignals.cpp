#include "QuitSignals.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {

int pipeEnds[2]; // to read from and to write to

// Nearly nothing else is allowed here: the signal may have interrupted anything.
void Forward(int)
{
    const int error = errno;
    (void)!write(pipeEnds[1], "", 1);
    errno = error;
}

} // namespace

QuitSignals::QuitSignals()
{
    if (pipe2(pipeEnds, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    connect(new QSocketNotifier(pipeEnds[0], QSocketNotifier::Read, this), &QSocketNotifier::activated, [] {
        char received = 0;
        (void)!read(pipeEnds[0], &received, 1);
        QCoreApplication::quit();
    });
    for (const int signal : {SIGTERM, SIGHUP, SIGINT})
        std::signal(signal, Forward);
}
