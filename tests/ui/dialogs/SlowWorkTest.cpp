#include "SlowWork.h"

#include "BfShell.h"
#include "OpenDialog.h"

#include <gtest/gtest.h>

#include <semaphore>

TEST(SlowWorkThreads, LeavesTheWindowAlive)
{
    bool isMainThread = true;
    RunSlowWork("Short", [&] { isMainThread = BfIsMainThread(); });
    EXPECT_FALSE(isMainThread);

    std::binary_semaphore disk(0);
    bool isDone = false;
    WhenOpen([&](QDialog& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Long");
        dialog.reject();
        EXPECT_TRUE(dialog.isVisible()) << "the work still goes on";
        disk.release();
    });
    RunSlowWork("Long", [&] {
        disk.acquire();
        isDone = true;
    });
    EXPECT_TRUE(isDone);
}
