#include "SlowWork.h"

#include "BfShell.h"
#include "DialogParent.h"
#include "MainThread.h"
#include "ProgressWindow.h"
#include "Texts.h"

#include <QEventLoop>

#include <atomic>
#include <thread>

namespace {

class WorkWindow : public ProgressWindow
{
public:
    explicit WorkWindow(const QString& text) : ProgressWindow(text, FindDialogParent()) { ShowWork(text); }

    void reject() override {} // a disk that is being read can't be stopped
};

} // namespace

void RunSlowWork(const XpString& text, const std::function<void()>& work)
{
    std::atomic<bool> isDone = false;
    QEventLoop events; // what the thread has called after all is forgotten with it
    const std::jthread thread([&] {
        work();
        isDone = true;
        BfWakeWaiters();
        CallOnMainThread(&events, [&] { events.exit(); });
    });
    const std::chrono::duration<double> shortTime = ProgressWindow::shortTime;
    if (BfWaitUntil([&] { return isDone.load(); }, shortTime.count()))
        return;
    WorkWindow window(ToQString(text));
    window.setModal(true);
    window.show();
    events.exec();
    window.accept(); // now: a click that comes with the end must not begin something else in the middle
}
