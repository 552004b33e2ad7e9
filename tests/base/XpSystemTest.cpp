#include "XpSystem.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>

TEST(XpSystem, EndsAProcessThatWaitsForADeadDisk)
{
    const ScratchFolder folder;
    const XpString disk = folder / "disk"; // nobody ever writes into this pipe
    ASSERT_EQ(mkfifo(disk, 0600), 0);
    ChildProcess process([&] {
        XpEndProcessWithin(1);
        return open(disk, O_RDONLY);
    });
    EXPECT_EQ(process.Wait(), -1);
}
