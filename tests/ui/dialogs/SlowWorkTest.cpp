#include "SlowWork.h"

#include "BfShell.h"
#include "MainThread.h"
#include "OpenDialog.h"
#include "ProgressWindow.h"

#include <QTimer>

#include <gtest/gtest.h>

#include <chrono>
#include <semaphore>
#include <thread>

TEST(SlowWorkThreads, LeavesTheWindowAlive)
{
    bool isMainThread = true;
    RunSlowWork("Short", [&] { isMainThread = BfIsMainThread(); });
    EXPECT_FALSE(isMainThread);

    // The window is painted even before the user sees why the work takes long.
    bool isPainted = false;
    CallOnMainThread(qApp, [&] { isPainted = true; });
    RunSlowWork("Quick", [] { std::this_thread::sleep_for(std::chrono::milliseconds(250)); });
    EXPECT_TRUE(isPainted);

    std::binary_semaphore disk(0);
    bool isDone = false;
    WhenOpen([&](QDialog& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Long");
        dialog.reject();
        EXPECT_TRUE(dialog.isVisible()) << "the work still goes on";
        disk.release();
    });
    QWidget dialog; // in the middle of which the work begins
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.show();
    RunSlowWork("Long", [&] {
        disk.acquire();
        isDone = true;
    });
    EXPECT_TRUE(isDone);
}

// A second window would cover "Stop", and take the keys from another program.
TEST(SlowWorkThreads, ShowsNoWindowDuringWorkThatTheUserCanStop)
{
    struct Work : ProgressWindow
    {
        Work() : ProgressWindow("Sending", nullptr) {}
    } work;
    work.setModal(true);
    work.show();
    const QWidget* inFront = nullptr;
    QTimer::singleShot(600, [&] { inFront = QApplication::activeModalWidget(); });
    RunSlowWork("Reading", [] { std::this_thread::sleep_for(std::chrono::milliseconds(800)); });
    EXPECT_EQ(inFront, &work);
}
