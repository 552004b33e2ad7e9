#include "SlowWork.h"

#include "BfShell.h"
#include "DialogParent.h"
#include "MainThread.h"
#include "ProgressWindow.h"
#include "Texts.h"

#include <atomic>
#include <thread>

namespace {

constexpr double shortWork = 0.4; // seconds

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
    QDialog* window = nullptr;
    QObject end; // what the thread has called after all is forgotten with it
    const std::jthread thread([&] {
        work();
        isDone = true;
        BfWakeWaiters();
        CallOnMainThread(&end, [&] {
            if (window)
                window->accept();
        });
    });
    if (BfWaitUntil([&] { return isDone.load(); }, shortWork))
        return;
    WorkWindow dialog(ToQString(text));
    window = &dialog;
    dialog.exec();
}
