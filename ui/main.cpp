#include "ApplicationController.h"
#include "BfShell.h"
#include "CommandLine.h"
#include "GnomeSession.h"
#include "Icons.h"
#include "Look.h"
#include "MainThread.h"
#include "QuitSignals.h"
#include "SingleInstance.h"
#include "XpSystem.h"

#include <QApplication>

#include <csignal>
#include <cstdlib>
#include <unistd.h>

namespace {

// The program may take this long to end, while labels and files are still being written to a slow disk.
constexpr unsigned longestEnd = 60; // seconds

const pid_t program = getpid();

[[noreturn]] void End(int status)
{
    if (getpid() != program)
        std::_Exit(status); // a fork of this program that was to start another one
    XpEndProcessWithin(longestEnd);
    if (!BfIsMainThread()) {
        CallOnMainThread(qApp, [status] { End(status); });
        while (true)
            pause();
    }
    ApplicationController::SaveAtOnce();
    std::_Exit(status);
}

} // namespace

// Libraries call these when the display closes, in the middle of anything. They replace the system's
// functions: its exit would destroy what other threads still use, and its _exit would save nothing. The
// return from main doesn't call them.
extern "C" void exit(int status) noexcept
{
    End(status);
}

extern "C" void _exit(int status)
{
    End(status);
}

int main(int argc, char** argv)
{
    XpOpenStandardStreams();
    // Other programs read what we tell them through pipes, and may go at any time.
    std::signal(SIGPIPE, SIG_IGN);

    std::vector<char*> arguments = PreferX11(argc, argv);
    int argumentCount = int(arguments.size()) - 1;
    QApplication application(argumentCount, arguments.data());
    QApplication::setApplicationName("luvara");
    QApplication::setDesktopFileName("luvara");
    QApplication::setQuitOnLastWindowClosed(false);

    const QStringList paths = GetPaths(argumentCount, arguments.data());
    std::unique_ptr<SingleInstance> instance = SingleInstance::Begin(paths);
    if (!instance)
        return 0;

    Look::SetUp(application);
    QApplication::setWindowIcon(Icons::Get("luvara"));

    ApplicationController controller(BmMakeParts(), std::move(instance));
    const QuitSignals quitSignals;
    const GnomeSession session([&] { return controller.SettleSession(); });
    controller.Start(paths);
    const int result = QApplication::exec();
    // Nobody sees the program any more, so a slow disk may take a while.
    XpEndProcessWithin(longestEnd);
    return result;
}
