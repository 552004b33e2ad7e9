#include "FileSteps.h"

#include "DialogParent.h"
#include "ProgressWindow.h"
#include "Texts.h"

#include <QTimer>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto timeBetweenEvents = std::chrono::milliseconds(40);

class StepsWindow : public ProgressWindow
{
public:
    StepsWindow(const QString& title, std::function<double()> proceed)
        : ProgressWindow(title, FindDialogParent()), m_proceed(std::move(proceed))
    {
        connect(&m_timer, &QTimer::timeout, this, &StepsWindow::Proceed);
        m_timer.start();
        ShowProgress(title, 0);
    }

private:
    void Proceed()
    {
        const double part = m_proceed();
        ShowProgress(windowTitle(), part);
        if (part >= 1)
            accept();
    }

    const std::function<double()> m_proceed; // answers how far it is
    QTimer m_timer;
};

} // namespace

size_t RunFileSteps(const XpString& title, size_t count, const std::function<void(size_t)>& step)
{
    size_t done = 0;
    const auto proceed = [&](Clock::duration time) {
        const Clock::time_point end = Clock::now() + time;
        while (done < count && Clock::now() < end)
            step(done++);
    };
    proceed(ProgressWindow::shortTime);
    if (done > count / 2) // the rest is short, too
        proceed(ProgressWindow::shortTime);
    if (done < count)
        StepsWindow(ToQString(title), [&] {
            proceed(timeBetweenEvents);
            return double(done) / double(count);
        }).exec();
    return done;
}
