#include "WorkWindow.h"

#include "BfFileWork.h"
#include "BfShell.h"
#include "BusyWatch.h"
#include "DialogParent.h"
#include "MainThread.h"

#include <QApplication>
#include <QEventLoop>
#include <QTimer>

#include <atomic>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// In seconds. Nobody notices when the program doesn't react for such a short time.
constexpr std::chrono::duration<double> instant(0.03);
constexpr auto timeBetweenLooks = std::chrono::milliseconds(20);

// Returns the time when the work began; if it follows other work at once, the time when that began.
Clock::time_point FindStart(Clock::time_point lastEnd)
{
    static Clock::time_point start;
    if (Clock::now() - lastEnd > timeBetweenLooks)
        start = Clock::now();
    return start;
}

} // namespace

WorkWindow::WorkWindow(const QString& title) : ProgressWindow(title, FindDialogParent())
{
    setModal(true);
}

void WorkWindow::Run(const std::function<void()>& work)
{
    static Clock::time_point lastEnd;
    const Clock::time_point start = FindStart(lastEnd);
    const BusyWatch::Work busy;
    std::atomic<bool> isDone = false;
    const QWidget* const dialog = QApplication::activeModalWidget(); // from which the work was started
    const bool isSeen = FindRunning(); // as part of other work, which the user may stop
    QEventLoop events;                 // its destruction drops the calls that the thread has queued for it
    const std::jthread thread([&, fileWork = BfBeginFileWork()] {
        work();
        isDone = true;
        BfWakeWaiters();
        CallOnMainThread(&events, [&] {
            accept(); // right before the loop ends, so that no click in between can begin something else
            events.exit();
        });
    });
    if (!BfWaitUntil([&] { return isDone.load(); }, instant.count())) {
        QTimer look;
        connect(&look, &QTimer::timeout, &events, [&] {
            // While the work asks the user a question, the window stays away.
            if (!isSeen && Clock::now() - start >= shortTime && QApplication::activeModalWidget() == dialog)
                events.exit();
        });
        look.start(timeBetweenLooks);
        events.exec(isModal() && !isSeen ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents);
        look.stop();
    }
    if (!isDone) {
        show();
        events.exec();
    }
    lastEnd = Clock::now();
}
