#include "FileSteps.h"

#include "Texts.h"
#include "WorkWindow.h"
#include "XpForAll.h"

#include <QTimer>

#include <atomic>

namespace {

constexpr auto timeBetweenLooks = std::chrono::milliseconds(40);
// Each step mostly waits for the disk, which can take several files in the same time.
constexpr unsigned stepsAtOnce = 8;

class StepsWindow : public WorkWindow
{
public:
    StepsWindow(const QString& title, size_t count) : WorkWindow(title), m_count(count)
    {
        connect(&m_timer, &QTimer::timeout, this, &StepsWindow::Refresh);
        m_timer.start(timeBetweenLooks);
        Refresh();
    }

    size_t RunSteps(const std::function<void(size_t)>& step)
    {
        const auto runUnlessStopped = [&](size_t i) {
            if (m_isStopped)
                return;
            step(i);
            ++m_done;
        };
        Run([&] { XpForAll(m_count, runUnlessStopped, stepsAtOnce); });
        return m_done;
    }

    void reject() override // ends after the steps that are under way
    {
        m_isStopped = true;
        ShowStopping();
    }

private:
    void Refresh() { ShowProgress(windowTitle(), double(m_done) / double(m_count)); }

    const size_t m_count;
    std::atomic<size_t> m_done = 0;
    std::atomic<bool> m_isStopped = false;
    QTimer m_timer;
};

} // namespace

size_t RunFileSteps(const XpString& title, size_t count, const std::function<void(size_t)>& step)
{
    return count > 0 ? StepsWindow(ToQString(title), count).RunSteps(step) : 0;
}
