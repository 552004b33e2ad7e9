#include "BcMoveFiles.h"
#include "BfViewBatch.h"
#include "JobProgram.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpImageProperty.h"

#include <cerrno>
#include <cstdarg>
#include <cstring>
#include <fcntl.h>
#include <gmock/gmock.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// While this is set, no file gets a name with a colon, and none can be without a name, as on a memory card.
std::atomic<bool> isOnCard = false;

// How often hiccup.PNX can be opened before that fails once.
std::atomic<int> openingsLeft = -1;

class MemoryCardThreads : public testing::Test
{
protected:
    MemoryCardThreads() { isOnCard = true; }
    ~MemoryCardThreads() override { isOnCard = false; }

    const ScratchFolder m_from{"/dev/shm"}; // takes every name
    const ScratchFolder m_card;
    JobProgram m_program;
};

} // namespace

extern "C" int open(const char* path, int flags, ...)
{
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    const bool isNameless = (flags & O_TMPFILE) == O_TMPFILE;
    if (std::strstr(path, "/hiccup.PNX") && openingsLeft-- == 0) {
        errno = EIO;
        return -1;
    }
    if (isOnCard && (isNameless || (flags & O_CREAT && std::strchr(path, ':')))) {
        errno = isNameless ? EOPNOTSUPP : EINVAL;
        return -1;
    }
    return openat(AT_FDCWD, path, flags, mode);
}

TEST_F(MemoryCardThreads, GetsTheOtherFilesWhenItCannotHoldAName)
{
    BcMoveFiles job;
    for (const bool isMove : {false, true}) {
        bcMoveFileParameters files{{}, {}, m_card / (isMove ? "moved" : "copied")};
        ASSERT_EQ(XpMakeDirectory(files.dstFolder), XpOK);
        for (const char* name : {"1.JPG", "18:30.JPG", "2.JPG"})
            files.filePathList.push_back(m_from.Write(name, name));
        EXPECT_EQ(isMove ? job.MoveFiles(files) : job.CopyFiles(files), XpOK);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        EXPECT_THAT(GetTexts(m_program.WaitFor(BF_NOTIFY_PROGRESS_END), BF_NOTIFY_SHOW_MESSAGE),
                    HasSubstr("“18:30.JPG” was left out. The disk or memory card cannot hold the name"));
    }
    EXPECT_EQ(m_card.List(), "copied copied/1.JPG copied/2.JPG moved moved/1.JPG moved/2.JPG ");
    EXPECT_EQ(m_from.List(), "18:30.JPG ");
}

TEST_F(MemoryCardThreads, GetsTheOtherDevelopedPicturesWhenItCannotHoldAName)
{
    bfBatchParameters job;
    job.targetFolder = m_card.GetPath();
    job.exportParams.SetType(2);
    job.fileNameList = {{WriteRawFile(m_from, "a.PNX"), "18:30"}, {WriteRawFile(m_from, "b.PNX"), "b"}};
    BfViewBatch::BuildTargetPaths(job);
    BfViewBatch batch;
    EXPECT_EQ(batch.StartBatch(job), XpOK);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
    const auto events = m_program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE),
                AllOf(HasSubstr("“a.PNX” was left out"), HasSubstr("cannot hold the name")));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_PROGRESS_LOG),
                HasSubstr("a.PNX was left out: the disk or memory card cannot hold its new name\n"));
    EXPECT_THAT(m_card.List(), AllOf(HasSubstr("b.JPG "), Not(HasSubstr("18:30"))));
}

TEST_F(MemoryCardThreads, GetsNoExportWithoutTheDataOfItsCamera)
{
    RawFile raw({});
    raw.MakeRewritable();
    raw.header.SetText(272, "ZOR-9");
    ASSERT_TRUE(raw.Save((m_from / "hiccup.PNX").c_str()));
    bfBatchParameters job;
    job.targetFolder = m_card.GetPath();
    job.exportParams.SetType(2);
    job.fileNameList = {{m_from / "hiccup.PNX", "a"}};
    BfViewBatch::BuildTargetPaths(job);
    bool hasFailed = true;
    for (int after = 0; hasFailed; ++after) {
        openingsLeft = after;
        BfViewBatch batch;
        EXPECT_EQ(batch.StartBatch(job), XpOK);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        (void)m_program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
        hasFailed = openingsLeft < 0;
        XpImageProperty picture;
        if (picture.Open(m_card / "a.JPG") || !hasFailed) {
            EXPECT_STREQ(picture.GetModel(), "ZOR-9") << after;
        }
        (void)XpUnlink(m_card / "a.JPG");
    }
}
