#include "BcMoveFiles.h"

#include "ChildProcess.h"
#include "Descriptor.h"
#include "JobProgram.h"
#include "Labels.h"
#include "XpFileQueries.h"

#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

namespace fs = std::filesystem;

constexpr int started = BF_NOTIFY_MOVE_FILES_STARTED;
constexpr int stepDone = BF_NOTIFY_PROGRESS_STEP_DONE;
constexpr int fileDone = BF_NOTIFY_MOVE_FILES_FINISHED;
constexpr int message = BF_NOTIFY_SHOW_MESSAGE;
constexpr int end = BF_NOTIFY_PROGRESS_END;

bcMoveFileParameters MakeJob(const ScratchFolder& from, const ScratchFolder& to,
                             const std::vector<const char*>& names)
{
    bcMoveFileParameters job;
    job.dstFolder = to.GetPath();
    for (const char* name : names) {
        job.filePathList.push_back(from / name);
        job.thumbnailItemList.push_back(std::make_shared<BcThumbnailItem>(from / name, 0, nullptr, nullptr));
    }
    return job;
}

// What happens when a picture of this length is flushed to the disk. Label files are flushed as ever.
constexpr off_t troubleLength = 12345;
enum Trouble
{
    None,
    Failing,
    Hanging,  // until the trouble is over
    Stopping, // by the user, whenever anything is flushed
};
std::atomic<Trouble> trouble = None;
std::atomic<int> hangingCount = 0;

class MoveFilesThreads : public testing::Test
{
protected:
    MoveFilesThreads()
    {
        for (const char* name : {"1.JPG", "2.JPG", "3.JPG"}) {
            m_from.Write(name, name);
            GiveLabel(m_from / name, name[0] - '0', 4);
        }
        // What was given to a file that is gone belongs to no other one.
        for (const char* name : {"2.JPG", "3.JPG"})
            GiveLabel(m_to.Write(name, "gone"), 1, 1);
        (void)BcLabelInfo::GetInstance().Save();
        for (const char* name : {"2.JPG", "3.JPG"})
            fs::remove((m_to / name).c_str());
    }
    ~MoveFilesThreads() override
    {
        BcLabelInfo::GetInstance().Close();
        m_program.notifications.Stop(); // before the job goes, which still hears of the labels
    }

    std::vector<EventLog::Notification> WaitForEnd()
    {
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        return m_program.WaitFor(BF_NOTIFY_PROGRESS_END);
    }

    const ScratchFolder m_from;
    const ScratchFolder m_to;
    JobProgram m_program;
    BcMoveFiles m_job;
};

} // namespace

extern "C" int fsync(int file)
{
    if (trouble == Stopping) {
        BfPostEvent({}, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_MOVE_FILES));
        (void)PassingEventLog()->Take(); // when the job has heard of that
    }
    struct stat status;
    if (trouble == None || fstat(file, &status) != 0 || status.st_size != troubleLength)
        return int(syscall(SYS_fsync, file));
    ++hangingCount;
    trouble.wait(Hanging);
    errno = EIO;
    return trouble == Failing ? -1 : 0;
}

TEST_F(MoveFilesThreads, LeaveAFileWhoseNameIsTaken)
{
    m_to.Write("2.JPG", "other");
    GiveLabel(m_to / "2.JPG", 5, 1);
    const bcMoveFileParameters job = MakeJob(m_from, m_to, {"1.JPG", "2.JPG", "3.JPG"});
    EXPECT_EQ(m_job.MoveFiles(job), XpOK);
    const auto events = WaitForEnd();
    EXPECT_THAT(GetCodes(events), ElementsAre(started, stepDone, fileDone, stepDone, fileDone, stepDone,
                                              fileDone, message, end));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“2.JPG” was left out"));
    EXPECT_THAT(m_job.GetMovedItems(), ElementsAre(job.thumbnailItemList[0], job.thumbnailItemList[2]));
    EXPECT_EQ(m_from.List(), "2.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadWholeFile(m_to / "2.JPG"), "other");
    EXPECT_EQ(ReadWholeFile(m_to / "3.JPG"), "3.JPG");
    EXPECT_EQ(ReadLabel(m_from / "1.JPG"), -1) << "whatever gets its name is another picture";
    EXPECT_EQ(ReadLabel(m_from / "2.JPG"), 24);
    EXPECT_EQ(ReadLabel(m_to / "1.JPG"), 14);
    EXPECT_EQ(ReadLabel(m_to / "2.JPG"), 51);
    EXPECT_EQ(ReadLabel(m_to / "3.JPG"), 34);

    // Dragged back, all is as it was.
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_to, m_from, {"1.JPG", "3.JPG"})), XpOK);
    EXPECT_THAT(GetCodes(WaitForEnd()), ElementsAre(started, stepDone, fileDone, stepDone, fileDone, end));
    EXPECT_EQ(m_from.List(), "1.JPG 2.JPG 3.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_from / "3.JPG"), 34);
}

TEST_F(MoveFilesThreads, CopyWithLabelsAndWithoutItems)
{
    GiveLabel(m_from / "2.JPG", 0, 0);
    EXPECT_EQ(m_job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG", "2.JPG"})), XpOK);
    (void)WaitForEnd();
    EXPECT_TRUE(m_job.GetMovedItems().empty());
    EXPECT_EQ(m_from.List(), "1.JPG 2.JPG 3.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(m_to.List(), "1.JPG 2.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_from / "1.JPG"), 14);
    EXPECT_EQ(ReadLabel(m_to / "1.JPG"), 14);
    EXPECT_LE(ReadLabel(m_to / "2.JPG"), 0);

    // No file replaces itself.
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_from, {"1.JPG"})), XpOK);
    EXPECT_THAT(GetCodes(WaitForEnd()), ElementsAre(started, stepDone, fileDone, message, end));
    EXPECT_EQ(ReadWholeFile(m_from / "1.JPG"), "1.JPG");
    EXPECT_EQ(ReadLabel(m_from / "1.JPG"), 14);
}

// Another program has renamed the folder, and made a new one.
TEST_F(MoveFilesThreads, BringTheirMarksIntoAFolderThatWasMadeAnew)
{
    const ScratchFolder other;
    fs::rename(m_to.GetPath().c_str(), (other / "old").c_str());
    fs::create_directory(m_to.GetPath().c_str());
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_to, {"1.JPG"})), XpOK);
    EXPECT_THAT(GetCodes(WaitForEnd()), ElementsAre(started, stepDone, fileDone, end));
    EXPECT_EQ(ReadLabel(m_to / "1.JPG"), 14);
}

TEST_F(MoveFilesThreads, SayWhyTheyLeaveFiles)
{
    struct Case
    {
        const char* name;
        const char* message;
    };
    const Case cases[] = {{"gone.JPG", "no longer exists"}, {"1.JPG", "open in the edit layout"}};
    (void)m_program.documents.OpenDocument(m_from / "1.JPG", false);
    for (const Case& c : cases) {
        EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_to, {c.name})), XpOK);
        EXPECT_THAT(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE), HasSubstr(c.message)) << c.name;
    }
    EXPECT_EQ(m_job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG"})), XpOK);
    EXPECT_EQ(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE), "");
    // The message names all files that were left out.
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_to, {"gone.JPG", "1.JPG"})), XpOK);
    EXPECT_THAT(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE),
                AllOf(HasSubstr("“gone.JPG” no longer exists"), HasSubstr("“1.JPG” is open in")));
    EXPECT_EQ(m_from.List(), "1.JPG 2.JPG 3.JPG QMXLabelInfo.xml ");

    // The marks of files that stay remain with them, and nothing is written into the target folder.
    const ScratchFolder untouched;
    (void)m_program.documents.OpenDocument(m_from / "3.JPG", false);
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, untouched, {"3.JPG"})), XpOK);
    EXPECT_THAT(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE), HasSubstr("open in the edit layout"));
    EXPECT_EQ(untouched.List(), "");
    EXPECT_EQ(ReadLabel(m_from / "3.JPG"), 34);

    // Nobody needs a message after a stop by the user.
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_to, {"2.JPG"})), XpOK);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_MOVE_FILES));
    EXPECT_THAT(GetCodes(m_program.WaitFor(BF_NOTIFY_PROGRESS_END)),
                ElementsAre(BF_NOTIFY_PROGRESS_ABORT, started, end));
    EXPECT_EQ(ReadLabel(m_from / "2.JPG"), 24);
}

TEST_F(MoveFilesThreads, LeaveTheOneThatIsStillScanned)
{
    const ScratchFolder disk("/dev/shm");
    if (XpGetVolumeMark(disk.GetPath()) == XpGetVolumeMark(m_from.GetPath()))
        GTEST_SKIP() << "needs two disks";
    const Descriptor scanner(open(m_from / "2.JPG", O_WRONLY | O_CLOEXEC));
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, disk, {"1.JPG", "2.JPG", "3.JPG"})), XpOK);
    EXPECT_THAT(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“2.JPG” is still being written"));
    EXPECT_EQ(m_from.List(), "2.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(disk.List(), "1.JPG 3.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_from / "2.JPG"), 24);
    EXPECT_EQ(ReadLabel(disk / "2.JPG"), -1);
}

TEST_F(MoveFilesThreads, BringTheOthersFromAFailingDisk)
{
    fs::remove((m_from / "2.JPG").c_str());
    fs::create_symlink("/proc/self/mem", (m_from / "2.JPG").c_str()); // nobody can read its beginning
    EXPECT_EQ(m_job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG", "2.JPG", "3.JPG"})), XpOK);
    EXPECT_THAT(GetTexts(WaitForEnd(), BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“2.JPG” could not be read"));
    EXPECT_EQ(m_to.List(), "1.JPG 3.JPG QMXLabelInfo.xml ");
}

TEST_F(MoveFilesThreads, TellOfACopyThatTheDiskHasLost)
{
    m_from.Write("2.JPG", std::string(troubleLength, 'x'));
    GiveLabel(m_from / "2.JPG", 2, 4);
    trouble = Failing;
    EXPECT_EQ(m_job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG", "2.JPG"})), XpOK);
    const auto events = WaitForEnd();
    trouble = None;
    EXPECT_THAT(GetCodes(events), ElementsAre(started, stepDone, fileDone, message, end));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("2.JPG"));
    EXPECT_EQ(m_to.List(), "1.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_to / "1.JPG"), 14);
    EXPECT_EQ(ReadLabel(m_to / "2.JPG"), -1);
}

// The marks of the second file haven't gone ahead, because its name was taken then.
TEST_F(MoveFilesThreads, LeaveAFileWhoseNameGetsFreeMeanwhile)
{
    GiveLabel(m_from.Write("1.JPG", std::string(troubleLength, 'x')), 1, 4);
    m_to.Write("2.JPG", "other");
    hangingCount = 0;
    trouble = Hanging;
    EXPECT_EQ(m_job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG", "2.JPG"})), XpOK);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
    while (hangingCount == 0)
        std::this_thread::yield();
    fs::remove((m_to / "2.JPG").c_str());
    trouble = None;
    trouble.notify_all();
    EXPECT_THAT(GetTexts(m_program.WaitFor(BF_NOTIFY_PROGRESS_END), BF_NOTIFY_SHOW_MESSAGE),
                HasSubstr("“2.JPG” was left out"));
    EXPECT_EQ(m_to.List(), "1.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_to / "1.JPG"), 14);
}

// The disk may be a server that has gone, or a slow memory card.
TEST_F(MoveFilesThreads, StopAtOnceWhenTheDiskHangs)
{
    for (const char* name : {"2.JPG", "3.JPG"})
        m_from.Write(name, std::string(troubleLength, 'x'));
    const ScratchFolder other;
    {
        BcMoveFiles job;
        hangingCount = 0;
        trouble = Hanging;
        EXPECT_EQ(job.CopyFiles(MakeJob(m_from, m_to, {"1.JPG", "2.JPG", "3.JPG"})), XpOK);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        while (hangingCount < 2 || !fs::exists((m_to / "1.JPG").c_str())) // one doesn't wait for the other
            std::this_thread::yield();
        BfPostEvent({}, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_MOVE_FILES));
        EXPECT_THAT(GetTexts(m_program.WaitFor(BF_NOTIFY_PROGRESS_END), BF_NOTIFY_SHOW_MESSAGE), "");
        EXPECT_EQ(job.CopyFiles(MakeJob(m_from, other, {"1.JPG"})), XpOK); // on another disk
        (void)WaitForEnd();
        EXPECT_EQ(other.List(), "1.JPG QMXLabelInfo.xml ");
        trouble = None;
        trouble.notify_all();
        m_program.notifications.Stop();
    }
    EXPECT_EQ(m_to.List(), "1.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_to / "2.JPG"), -1);
}

// The user pulls a card out too early, and inserts the next one. Both have pictures of the same names.
TEST_F(MoveFilesThreads, LeaveAnotherCardWithItsFilesAndMarks)
{
    const ScratchFolder disk("/dev/shm");
    if (XpGetVolumeMark(disk.GetPath()) == XpGetVolumeMark(m_from.GetPath()))
        GTEST_SKIP() << "needs two disks";
    const std::vector<const char*> names = {"1.JPG", "2.JPG"};
    for (const std::string card : {"card/", "other card/"})
        for (const char* name : names)
            GiveLabel(m_from.Write((card + name).c_str(), std::string(troubleLength, card[0])),
                      card[0] == 'c' ? 2 : 5, 1);
    (void)BcLabelInfo::GetInstance().Save();
    bcMoveFileParameters job{{}, {}, disk.GetPath()};
    for (const char* name : names)
        job.filePathList.emplace_back(XpJoinPath(m_from / "card", name), XpGetFolderMark(m_from / "card"));
    hangingCount = 0;
    trouble = Hanging;
    EXPECT_EQ(m_job.MoveFiles(job), XpOK);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
    while (hangingCount == 0)
        std::this_thread::yield();
    m_from.SwapFolders("card", "other card");
    BcLabelInfo::GetInstance().Open(m_from / "card"); // the browser shows it at once
    trouble = None;
    trouble.notify_all();
    EXPECT_THAT(GetTexts(m_program.WaitFor(BF_NOTIFY_PROGRESS_END), BF_NOTIFY_SHOW_MESSAGE),
                HasSubstr("“2.JPG” no longer exists"));
    EXPECT_EQ(GetLabel(m_from / "card/1.JPG"), 51);
    EXPECT_EQ(disk.List(), "1.JPG QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(disk / "1.JPG"), 21);
    for (const char* name : names)
        EXPECT_EQ(ReadLabel(XpJoinPath(m_from / "card", name)), 51) << name;
}

TEST_F(MoveFilesThreads, BeginWithNoFileWhenTheyAreStoppedWhileItsMarksGoAhead)
{
    trouble = Stopping;
    EXPECT_EQ(m_job.MoveFiles(MakeJob(m_from, m_to, {"1.JPG"})), XpOK);
    (void)WaitForEnd();
    trouble = None;
    EXPECT_EQ(m_to.List(), "QMXLabelInfo.xml ");
    EXPECT_EQ(ReadLabel(m_from / "1.JPG"), 14);
}

TEST(MoveFilesFromAProtectedCard, SaysThatNothingWasMovedAndCopyingWorks)
{
    const ScratchFolder folder;
    const ScratchFolder to;
    folder.Write("DCIM/1.JPG", "");
    ASSERT_EQ(chmod(folder / "DCIM", 0555), 0);
    ASSERT_EQ(chmod(to.GetPath(), 0777), 0);
    ChildProcess child([&] {
        JobProgram program; // root's checkout may be closed to others
        ChildProcess::GiveUpRoot();
        BcMoveFiles job;
        const auto run = [&](const XpString& from, const XpString& target, bool isMove) {
            const bcMoveFileParameters files{{from + "/1.JPG"}, {}, target};
            (void)(isMove ? job.MoveFiles(files) : job.CopyFiles(files));
            BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
            return GetTexts(program.WaitFor(BF_NOTIFY_PROGRESS_END), BF_NOTIFY_SHOW_MESSAGE);
        };
        const auto has = [](const std::string& text, const char* part) {
            return text.find(part) != text.npos;
        };
        const std::string moved = run(folder / "DCIM", to.GetPath(), true);
        const std::string copied = run(folder / "DCIM", to.GetPath(), false);
        const std::string movedInto = run(to.GetPath(), folder / "DCIM", true);
        const std::string movedAway = run(to.GetPath(), folder / "server", true);
        return has(movedAway, "“server” no longer exists, or its disk") << 3 |
               has(moved, "Nothing was moved, because the folder “DCIM”") << 2 | copied.empty() << 1 |
               has(movedInto, "Nothing was copied or moved, because the folder “DCIM”");
    });
    EXPECT_EQ(child.Wait(), 15);
    EXPECT_EQ(to.List(), "1.JPG ");
}

TEST(MoveFilesToAnotherVolume, KeepsAllWhenItIsKilled)
{
    const std::vector<const char*> names = {"1.JPG", "2.JPG", "3.JPG", "4.JPG"};
    const std::string content(size_t(4) << 20, 'x');
    // When this has arrived, the next file is on its way.
    for (const char* last : {"QMXLabelInfo.xml", "1.JPG", "2.JPG", "3.JPG"}) {
        const ScratchFolder from;
        const ScratchFolder to("/dev/shm");
        for (const char* name : names) {
            from.Write(name, content);
            GiveLabel(from / name, 3, 2);
        }
        BcLabelInfo::GetInstance().Close();
        {
            ChildProcess child([&] {
                JobProgram program;
                BcMoveFiles job;
                (void)job.MoveFiles(MakeJob(from, to, names));
                BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
                (void)job.GetMovedItems();
                return 0;
            });
            while (!fs::exists((to / last).c_str()))
                std::this_thread::yield();
            child.Kill();
        }
        for (const char* name : names) {
            int foundCount = 0;
            for (const ScratchFolder* folder : {&from, &to}) {
                if (!fs::exists((*folder / name).c_str()))
                    continue;
                ++foundCount;
                EXPECT_TRUE(ReadWholeFile(*folder / name) == content) << name;
                EXPECT_EQ(ReadLabel(*folder / name), 32) << name;
            }
            EXPECT_GE(foundCount, 1) << name;
        }
    }
    BcLabelInfo::GetInstance().Close(); // or it would save labels during the next test
}

TEST(MoveFilesToAFullDisk, EndsAtOnceAndLosesNothing)
{
    for (const bool isMove : {true, false}) {
        const ScratchFolder from;
        const ScratchFolder to("/dev/shm");
        from.Write("1.JPG", "small");
        from.Write("2.JPG", std::string(20000, 'x'));
        from.Write("3.JPG", "small");
        ChildProcess child([&] {
            JobProgram program;
            ChildProcess::LimitFileSize(10000);
            BcMoveFiles job;
            const bcMoveFileParameters files = MakeJob(from, to, {"1.JPG", "2.JPG", "3.JPG"});
            (void)(isMove ? job.MoveFiles(files) : job.CopyFiles(files));
            BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
            const auto events = program.WaitFor(BF_NOTIFY_PROGRESS_END);
            return GetCodes(events) == std::vector<int>{started, stepDone, fileDone, message, end} ? 1 : 2;
        });
        EXPECT_EQ(child.Wait(), 1);
        EXPECT_EQ(from.List(), isMove ? "2.JPG 3.JPG " : "1.JPG 2.JPG 3.JPG ");
        EXPECT_EQ(to.List(), "1.JPG ");
    }
}
