#include "KeptInput.h"

#include "FileSteps.h"
#include "WaitWithWindows.h"

#include <QEventLoop>
#include <QKeyEvent>
#include <QShortcut>
#include <QTimer>
#include <QWidget>
#include <gtest/gtest.h>

#include <thread>

namespace {

constexpr size_t stepCount = 240; // eight at once

// Notes what reaches it.
class Pictures : public QWidget
{
public:
    Pictures()
    {
        QObject::connect(new QShortcut(Qt::Key_3, this), &QShortcut::activated,
                         [this] { m_log += "stars "; });
        show();
        activateWindow();
        EXPECT_TRUE(WaitWithWindows([this] { return isActiveWindow(); }));
    }

    QString m_log;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        m_log += event->text() + " ";
        if (event->key() == Qt::Key_C)
            setWindowTitle("The end");
    }
    void mousePressEvent(QMouseEvent*) override { m_log += "click "; }
};

// Works for some 0.3 s, while the user does this. Returns how many steps were done.
size_t WorkWhile(const std::function<void()>& act)
{
    QTest::qWait(50); // else it would count as one with the work of the test before
    QTimer::singleShot(60, act);
    const auto step = [](size_t) { std::this_thread::sleep_for(std::chrono::milliseconds(10)); };
    return RunFileSteps("Work", stepCount, step);
}

} // namespace

TEST(KeptInput, GoesOnInItsOrderWhenTheWorkHasEnded)
{
    Pictures pictures;
    QWindow* const window = pictures.windowHandle();
    (void)WorkWhile([&] {
        QTest::keyClick(window, Qt::Key_A);
        for (const auto type : {QEvent::KeyRelease, QEvent::KeyPress}) // is held
            qt_handleKeyEvent(window, type, Qt::Key_A, {}, "a", true);
        QTest::keyClick(window, Qt::Key_3);
        QTest::mouseClick(window, Qt::LeftButton, {}, {5, 5});
        QTest::keyClick(window, Qt::Key_B);
    });
    EXPECT_EQ(pictures.m_log, "");
    QTest::keyClick(window, Qt::Key_C); // may not overtake the others
    QEventLoop events;                  // which, unlike the test's own, waits for events
    QTimer::singleShot(patience, &events, &QEventLoop::quit);
    QObject::connect(&pictures, &Pictures::windowTitleChanged, &events, &QEventLoop::quit);
    events.exec();
    EXPECT_EQ(pictures.m_log, "a stars click b c ");
}

TEST(KeptInput, LetsEscapeStopWorkThatIsNotSeenYet)
{
    Pictures pictures;
    EXPECT_LT(WorkWhile([&] { QTest::keyClick(pictures.windowHandle(), Qt::Key_Escape); }), stepCount);
}
