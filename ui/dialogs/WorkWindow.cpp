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

// Nobody notices that the window does nothing for so long.
constexpr std::chrono::duration<double> instant(0.03);
constexpr auto timeBetweenLooks = std::chrono::milliseconds(20);

// Of the work, or of what it follows.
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
    const QWidget* const dialog = QApplication::activeModalWidget(); // from which it was started
    QEventLoop events; // what the thread has called after all is forgotten with it
    const std::jthread thread([&, fileWork = BfBeginFileWork()] {
        work();
        isDone = true;
        BfWakeWaiters();
        CallOnMainThread(&events, [&] {
            accept(); // now: a click that comes with the end must not begin something else in the middle
            events.exit();
        });
    });
    if (!BfWaitUntil([&] { return isDone.load(); }, instant.count())) {
        QTimer look;
        connect(&look, &QTimer::timeout, &events, [&] {
            // A question of the work comes first.
            if (Clock::now() - start >= shortTime && QApplication::activeModalWidget() == dialog)
                events.exit();
        });
        look.start(timeBetweenLooks);
        events.exec(isModal() ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents);
        look.stop();
    }
    if (!isDone) {
        show();
        events.exec();
    }
    lastEnd = Clock::now();
}
