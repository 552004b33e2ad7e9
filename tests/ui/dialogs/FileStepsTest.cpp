#include "FileSteps.h"

#include "OpenDialog.h"
#include "Texts.h"

#include <QTest>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <latch>
#include <thread>

TEST(FileSteps, AreDoneUntilTheUserStopsThem)
{
    std::atomic<size_t> sum = 0;
    EXPECT_EQ(RunFileSteps("Short", 100, [&](size_t i) { sum += i; }), 100u);
    EXPECT_EQ(sum, 4950u);
    // Steps run side by side, because a slow disk can flush several files at once.
    std::latch everybody(4);
    EXPECT_EQ(RunFileSteps("Short", 4, [&](size_t) { everybody.arrive_and_wait(); }), 4u);

    const auto slowStep = [](size_t) { std::this_thread::sleep_for(std::chrono::milliseconds(10)); };
    WhenOpen([](QDialog& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Long");
        QTest::qWait(600);
        Press(dialog, GetText("ProgressDialog/Stop"));
    });
    const size_t done = RunFileSteps("Long", 10000, slowStep);
    EXPECT_GT(done, 0u);
    EXPECT_LT(done, 10000u);
    // This work runs to its end: neither a double click in the window before nor a key that is still held
    // stops it.
    WhenOpen([](QDialog& dialog) {
        Press(dialog, GetText("ProgressDialog/Stop"));
        QTest::qWait(600);
        QTest::keyClick(&dialog, Qt::Key_Return);
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    EXPECT_EQ(RunFileSteps("Long", 1600, slowStep), 1600u);
}
