// A user who does anything at all with the whole program, without a display, among pictures of its own, small
// and large ones. The program must answer, must not fall over, must not take more and more memory, and must
// leave every picture whole:
//
//     randomuser SEED SECONDS [LONGEST ANSWER, IN SECONDS [FOLDER WITH MORE PICTURES]]
//
// When something is wrong it says what, with the last steps. The same seed does much the same again.
// With QT_QPA_PLATFORM=xcb it works on a display, where it can also drag pictures to folders.

#include "AnswerWatch.h"
#include "ApplicationController.h"
#include "Look.h"
#include "RandomUser.h"
#include "SingleInstance.h"

#include <QApplication>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

#if defined(__SANITIZE_THREAD__)
constexpr int slowness = 10;
#elif defined(__SANITIZE_ADDRESS__)
constexpr int slowness = 4;
#else
constexpr int slowness = 1;
#endif
constexpr double usualPatience = 2 * slowness;
constexpr size_t shownSteps = 40;

// Messages about what this platform can't do, and from the toolkit's own dialog for the paper.
constexpr const char* harmlessMessages[] = {"This plugin does not support", "QPageSetupDialog",
                                            "QFont::setPointSizeF"};
std::atomic<bool> hasComplained = false;

// The toolkit complains about wrong calls.
void ShowMessage(QtMsgType, const QMessageLogContext&, const QString& message)
{
    if (std::ranges::any_of(harmlessMessages, [&](const char* text) { return message.startsWith(text); }))
        return;
    hasComplained = true;
    std::fprintf(stderr, "%s\n", qUtf8Printable(message));
    ShowStack();
}

// Writes the call stack into the log when the program crashes. The sanitizers do so themselves.
void ShowWhereItEnds()
{
    if (slowness > 1)
        return;
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGABRT})
        std::signal(signal, [](int received) {
            std::signal(received, SIG_DFL);
            ShowStack();
            std::raise(received);
        });
}

int UseProgram(unsigned seed, int seconds, AnswerWatch::Duration patience, const PictureHome& home)
{
    if (!std::getenv("QT_QPA_PLATFORM"))
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1);
    std::signal(SIGPIPE, SIG_IGN);
    ShowWhereItEnds();
    if (chdir(home.GetPath()) != 0) // so that files whose name has no folder are written there
        return 1;
    qInstallMessageHandler(ShowMessage);
    int argc = 1;
    char name[] = "luvara";
    char* argv[] = {name, nullptr};
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    Look::SetUp(application);

    const AnswerWatch watch(patience);
    RandomUser user(seed, RandomUser::Clock::now() + std::chrono::seconds(seconds), home);
    for (; !user.IsTimeOver(); user.CheckRest()) {
        ApplicationController controller(BmMakeParts(), std::make_unique<SingleInstance>());
        controller.Start(user.Start());
        QApplication::exec();
    }
    std::printf("The longest answer took %.2f s, and the program up to %.1f GB.\n",
                watch.GetLongest().count(), user.GetMostMemory());
    return watch.GetLongest() > patience || hasComplained ? 1 : 0;
}

void ShowLastSteps(const PictureHome& home)
{
    std::ifstream file(home.GetStepsPath().c_str());
    std::deque<std::string> steps;
    for (std::string step; std::getline(file, step);) {
        steps.push_back(step);
        if (steps.size() > shownSteps)
            steps.pop_front();
    }
    for (const std::string& step : steps)
        std::fprintf(stderr, "  %s\n", step.c_str());
}

} // namespace

int main(int argc, char** argv)
{
    // Gives free memory back to the system early, so that only what is in use counts.
    mallopt(M_TRIM_THRESHOLD, 128 * 1024);
    const unsigned seed =
        argc > 1 ? unsigned(std::strtoul(argv[1], nullptr, 10)) : unsigned(std::time(nullptr));
    const int seconds = argc > 2 ? std::atoi(argv[2]) : 60;
    const AnswerWatch::Duration patience(argc > 3 ? std::atof(argv[3]) : usualPatience);
    const PictureHome home(argc > 4 ? argv[4] : "");

    // In a process of its own, so that somebody is left to tell what happened.
    const pid_t user = fork();
    if (user == 0)
        std::exit(UseProgram(seed, seconds, patience, home));
    int status = -1;
    waitpid(user, &status, 0);
    std::vector<std::string> faults = home.FindFaults();
    if (WIFSIGNALED(status))
        faults.push_back(std::string("The program ended with the signal ") + strsignal(WTERMSIG(status)));
    else if (WEXITSTATUS(status) != 0)
        faults.push_back("The program was not well; see above");
    if (faults.empty())
        return 0;
    std::fprintf(stderr, "The last steps of seed %u:\n", seed);
    ShowLastSteps(home);
    for (const std::string& fault : faults)
        std::fprintf(stderr, "%s.\n", fault.c_str());
    return 1;
}
