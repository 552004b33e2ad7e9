#include "BfWorkOnFiles.h"

#include <future>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const std::vector<XpString> files{"/1.PNX", "/2.PNX", "/3.PNX", "/4.PNX", "/5.PNX", "/6.PNX"};

} // namespace

TEST(WorkOnFilesThreads, TellInOrderWhatWasDoneAtOnce)
{
    std::promise<void> second;
    std::vector<size_t> told;
    const auto work = [&](bfFileResult& file) {
        if (file.index == 0)
            second.get_future().wait();
        if (file.index == 1)
            second.set_value();
        file.isWritten = file.index % 2 == 0;
    };
    const auto tell = [&](const bfFileResult& file) {
        EXPECT_EQ(file.isWritten, file.index % 2 == 0);
        told.push_back(file.index);
    };
    EXPECT_EQ(BfWorkOnFiles(files, {}, work, tell), files.size());
    EXPECT_THAT(told, ElementsAre(0, 1, 2, 3, 4, 5));
}

TEST(WorkOnFilesThreads, BeginNoFurtherFileAfterACancel)
{
    std::stop_source stop;
    std::atomic<size_t> worked = 0;
    size_t told = 0;
    const auto tell = [&](const bfFileResult&) {
        stop.request_stop();
        ++told;
    };
    const size_t begun = BfWorkOnFiles(
        files, stop.get_token(), [&](bfFileResult&) { ++worked; }, tell);
    EXPECT_LT(begun, files.size());
    EXPECT_EQ(worked, begun);
    EXPECT_EQ(told, begun);
}
