#include "ApplicationController.h"
#include "CommandLine.h"
#include "GnomeSession.h"
#include "Icons.h"
#include "Look.h"
#include "QuitSignals.h"
#include "SingleInstance.h"
#include "XpSystem.h"

#include <QApplication>

#include <csignal>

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
    // Nobody sees the program any more, so that a slow disk may take its time for the last labels.
    XpEndProcessWithin(60);
    return result;
}
