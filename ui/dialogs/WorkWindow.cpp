#include "WorkWindow.h"

#include "BfFileWork.h"
#include "BfShell.h"
#include "BusyWatch.h"
#include "DialogParent.h"
#include "MainThread.h"

#include <QEventLoop>

#include <atomic>
#include <thread>

namespace {

// Nobody notices that the window does nothing for so long.
constexpr std::chrono::duration<double> instant(0.03);
constexpr auto timeBetweenWorks = std::chrono::milliseconds(20);

} // namespace

WorkWindow::WorkWindow(const QString& title) : ProgressWindow(title, FindDialogParent()) {}

void WorkWindow::Run(const std::function<void()>& work)
{
    static Clock::time_point start; // of the work, or of what it follows
    static Clock::time_point lastEnd;
    if (Clock::now() - lastEnd > timeBetweenWorks)
        start = Clock::now();
    const BusyWatch::Work busy;
    std::atomic<bool> isDone = false;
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
    if (!BfWaitUntil([&] { return isDone.load(); }, instant.count()))
        WaitUnseen(events, start);
    if (!isDone) {
        show();
        events.exec();
    }
    lastEnd = Clock::now();
}
