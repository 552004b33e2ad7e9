#include "BfViewBatch.h"

#include "BfDocument.h"
#include "BfViewBatchFileStrategyJpegTiff.h"
#include "BfWorkOnFiles.h"
#include "ChildProcess.h"
#include "FirstGenerationFile.h"
#include "JobProgram.h"
#include "Labels.h"
#include "PNX10toKT2Converter.h"
#include "XpFileQueries.h"
#include "XpImageIo.h"
#include "XpProfileText.h"

#include <ctime>
#include <filesystem>
#include <gmock/gmock.h>
#include <iterator>
#include <unistd.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

namespace fs = std::filesystem;

class BatchThreads : public testing::Test
{
protected:
    // Returns a job that saves into the folder "out".
    bfBatchParameters MakeJob(int type, const std::vector<XpString>& sources) const
    {
        bfBatchParameters job;
        job.targetFolder = m_folder / "out";
        job.exportParams.SetType(type);
        for (const XpString& source : sources)
            job.fileNameList.push_back({source, fs::path(source.c_str()).stem().c_str()});
        BfViewBatch::BuildTargetPaths(job);
        return job;
    }

    std::vector<EventLog::Notification> Run(const bfBatchParameters& job)
    {
        BfViewBatch batch;
        EXPECT_EQ(batch.StartBatch(job), XpOK);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        return m_program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
    }

    // Returns the lines of the log, and deletes it.
    std::string TakeLog() const
    {
        for (const auto& entry : fs::directory_iterator((m_folder / "out").c_str())) {
            if (entry.path().extension() != ".log")
                continue;
            const std::string bytes = ReadWholeFile(entry.path().c_str());
            fs::remove(entry.path());
            EXPECT_EQ(bytes.substr(0, 2), "\xFF\xFE");
            return XpUTF16LEToUTF8(bytes.data() + 2, int32_t(bytes.size() - 2)).c_str();
        }
        return "";
    }

    const ScratchFolder m_folder;
    JobProgram m_program;
};

using LargeBatch = BatchThreads; // which would take the thread sanitizer minutes

constexpr int loaded = BF_NOTIFY_DOCUMENT_LOADED;
constexpr int saved = BF_NOTIFY_FILE_SAVED;
constexpr int complete = BF_NOTIFY_BATCH_COMPLETE;

} // namespace

TEST_F(BatchThreads, SaveWhatTheyCanAndTellOfTheRest)
{
    const XpString first = WriteRawFile(m_folder, "Fj\xC3\xA4ll \xF0\x9F\x8F\x94.PNX");
    const XpString second = m_folder.Write("b.PNX", "no picture");
    const XpString third = WriteRawFile(m_folder, "c.PNX");
    const auto events = Run(MakeJob(2, {first, second, third, m_folder / "gone.PNX"}));
    EXPECT_THAT(GetCodes(events), ElementsAre(loaded, saved, loaded, saved, loaded, saved, loaded, saved,
                                              BF_NOTIFY_SHOW_MESSAGE, complete));
    // The message gives the first reason.
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("format"));
    const std::string lines = GetTexts(events, BF_NOTIFY_PROGRESS_LOG);
    EXPECT_THAT(lines, HasSubstr("b.PNX was left out: damaged or of another format\n"));
    EXPECT_THAT(lines, HasSubstr("gone.PNX was left out: it is no longer there\n"));
    EXPECT_THAT(lines, HasSubstr("c.JPG is saved\n"));

    const std::string in = m_folder.GetPath().c_str();
    EXPECT_EQ(TakeLog(), "OK," + in + "/Fj\xC3\xA4ll \xF0\x9F\x8F\x94.PNX," + in +
                             "/out/Fj\xC3\xA4ll \xF0\x9F\x8F\x94.JPG\r\n"
                             "E003," +
                             in + "/b.PNX," + in +
                             "/out/b.JPG\r\n"
                             "OK," +
                             in + "/c.PNX," + in +
                             "/out/c.JPG\r\n"
                             "E003," +
                             in + "/gone.PNX," + in + "/out/gone.JPG\r\n");
    const XpString picture = m_folder / "out/c.JPG";
    XpSize size;
    EXPECT_EQ(XpImageIo::CreateByPathname(picture)->GetDimension(picture, &size), XpOK);
    EXPECT_EQ(size, (XpSize{320, 240}));
}

TEST_F(BatchThreads, WriteALogThatNobodyElseRules)
{
    (void)Run(MakeJob(2, {m_folder / "a\r\nOK,b.PNX"}));
    EXPECT_THAT(TakeLog(), MatchesRegex("E003,[^\r\n]*\r\n"));

    // Links lie under the names that the log of the next run may get.
    const XpString other = m_folder.Write("other", "content");
    const std::time_t now = std::time(nullptr);
    for (const std::time_t time : {now, now + 1, now + 2, now + 3}) {
        char name[64];
        std::strftime(name, sizeof name, "out/LuvaraKT%Y%m%d%H%M%S.log", std::localtime(&time));
        ASSERT_EQ(symlink(other, m_folder / name), 0);
    }
    (void)Run(MakeJob(2, {m_folder / "a.PNX"}));
    EXPECT_EQ(ReadWholeFile(other), "content");
}

TEST_F(BatchThreads, TakeStarsAlongThatAProtectedFileCantTake)
{
    RawFileOptions options;
    options.width = 320;
    options.height = 240;
    RawFile raw(options);
    raw.makerNote.Set(0x2002, TagType::Long, {1});
    const XpString path = m_folder / "a.PNX";
    ASSERT_TRUE(raw.Save(path.c_str()));
    fs::permissions(path.c_str(), fs::perms::owner_read);
    GiveLabel(path, 4, 0);
    for (const int type : {2, 3}) {
        (void)Run(MakeJob(type, {path}));
        const XpString picture = m_folder / (type == 2 ? "out/a.JPG" : "out/a.TIF");
        uint32_t stars = 0;
        EXPECT_EQ(XpImageIo::CreateByPathname(picture)->GetRating(picture, &stars), XpOK);
        EXPECT_EQ(stars, 4U);
    }
}

TEST_F(BatchThreads, KeepTheCamerasFrameAndTurnThePictureByItsTag)
{
    RawFileOptions options;
    options.width = 320;
    options.height = 240;
    RawFile raw(options);
    raw.makerNote.Set(45100, TagType::Long, {1080, 1920});
    raw.header.Set(274, TagType::Short, {6});
    ASSERT_TRUE(raw.Save((m_folder / "a.PNX").c_str()));
    for (const int type : {2, 3}) {
        (void)Run(MakeJob(type, {m_folder / "a.PNX"}));
        const XpString picture = m_folder / (type == 2 ? "out/a.JPG" : "out/a.TIF");
        XpSize stored;
        XpSize shown;
        EXPECT_EQ(XpImageIo::CreateByPathname(picture)->GetDimension(picture, &stored), XpOK);
        EXPECT_EQ(XpImageIo::CreateByPathname(picture)->GetAvailableDimension(picture, &shown), XpOK);
        EXPECT_EQ(stored, (XpSize{320, 184})) << type;
        EXPECT_EQ(shown, (XpSize{184, 320})) << type;
    }
}

TEST_F(BatchThreads, AddTheirSettingsToRawFiles)
{
    const XpString source = WriteRawFile(m_folder, "a.PNX");
    const int count = OpenRawFile(source)->GetVersionCount();
    bfBatchParameters job = MakeJob(1, {source});
    job.useDevelopParams = true;
    job.developParams.GetUserParameter()->Exposure = 120;
    (void)Run(job);
    job.fileNameList[0].sourcePath = m_folder / "out/a.PNX"; // its own target
    BfViewBatch::BuildTargetPaths(job);
    job.developParams.GetUserParameter()->Exposure = 240;
    (void)Run(job);

    const auto image = OpenRawFile(m_folder / "out/a.PNX");
    ASSERT_EQ(image->GetVersionCount(), count + 2);
    EXPECT_EQ(image->GetCurrentVersion(), count + 1);
    EXPECT_EQ(image->GetVersion(count)->Exposure, 120);
    EXPECT_EQ(image->GetVersion(count + 1)->Exposure, 240);
    EXPECT_EQ(image->GetVersion(count + 1)->date.size(), 19u);
}

TEST_F(LargeBatch, DevelopsFirstGenerationFilesButKeepsTheOriginals)
{
    const XpString original = m_folder / "a.PNX";
    const XpString converted = m_folder / "b.PNX";
    FirstGenerationFile source;
    source.sensorData = EncodeScene([](int, int) { return 500; });
    ASSERT_TRUE(source.Save(original.c_str()));
    {
        const quor_velmic::FileHandle file(fopen(original, "rb"));
        ASSERT_EQ(quor_velmic::PNX10toKT2Converter().Convert(file.get(), converted), 0);
    }
    const std::string before = ReadWholeFile(original);
    for (const auto& [type, log] :
         {std::pair(1, "a.PNX is saved\nb.PNX is saved\n"), {2, "a.JPG is saved\nb.JPG is saved\n"}})
        EXPECT_THAT(GetTexts(Run(MakeJob(type, {original, converted})), BF_NOTIFY_PROGRESS_LOG),
                    HasSubstr(log));

    bfBatchParameters job = MakeJob(1, {original});
    job.targetFolder = m_folder.GetPath();
    EXPECT_THAT(GetTexts(Run(job), BF_NOTIFY_PROGRESS_LOG), HasSubstr("a.PNX was left out"));
    EXPECT_TRUE(ReadWholeFile(original) == before);
}

TEST_F(BatchThreads, GiveRawFilesTheMarksOfTheirOriginals)
{
    const XpString source = WriteRawFile(m_folder, "a.PNX");
    GiveLabel(source, 3, 4);
    (void)Run(MakeJob(1, {source}));
    EXPECT_EQ(ReadLabel(m_folder / "out/a.PNX"), 34);
    BcLabelInfo::GetInstance().Close();
}

// Another program has renumbered the pictures of the former batch while nobody looked at their folder.
TEST_F(BatchThreads, LeaveAllMarksWithTheirPicturesWhenOneIsReplaced)
{
    const XpString sources[] = {WriteRawFile(m_folder, "1.PNX"), WriteRawFile(m_folder, "2.PNX")};
    (void)Run(MakeJob(2, {sources[0], sources[1]}));
    GiveLabel(m_folder / "out/1.JPG", 1, 0);
    GiveLabel(m_folder / "out/2.JPG", 2, 0);
    BcLabelInfo::GetInstance().Close();
    fs::rename((m_folder / "out/2.JPG").c_str(), (m_folder / "out/3.JPG").c_str());
    fs::rename((m_folder / "out/1.JPG").c_str(), (m_folder / "out/2.JPG").c_str());
    (void)Run(MakeJob(2, {sources[1]}));
    EXPECT_EQ(ReadLabel(m_folder / "out/2.JPG"), 10);
    EXPECT_EQ(ReadLabel(m_folder / "out/3.JPG"), 20);
    BcLabelInfo::GetInstance().Close();
}

// The user was asked when the job began, and nothing lay there.
TEST_F(BatchThreads, KeepWhatHasTakenTheNameOfANewFile)
{
    const XpString taken = WriteRawFile(m_folder, "taken.PNX");
    const XpString free = WriteRawFile(m_folder, "free.PNX");
    for (const int type : {1, 2}) {
        bfBatchParameters job = MakeJob(type, {taken, free});
        for (bfBatchFileName& file : job.fileNameList)
            file.isNameFree = true;
        const std::string extension = type == 1 ? ".PNX" : ".JPG";
        m_folder.Write(("out/taken" + extension).c_str(), "of another program");
        const auto events = Run(job);
        EXPECT_THAT(GetTexts(events, BF_NOTIFY_PROGRESS_LOG),
                    HasSubstr("taken.PNX was left out: another file"));
        EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("Nothing was replaced"));
        EXPECT_THAT(TakeLog(), HasSubstr("E003," + std::string(taken.GetView())));
        EXPECT_EQ(ReadWholeFile(m_folder / ("out/taken" + extension).c_str()), "of another program");
        const fs::path written = (m_folder / ("out/free" + extension).c_str()).c_str();
        EXPECT_GT(fs::file_size(written), 1000u);
        EXPECT_EQ(fs::status(written).permissions(), fs::status(free.c_str()).permissions());
    }
    EXPECT_EQ(std::distance(fs::directory_iterator((m_folder / "out").c_str()), {}), 4); // and nothing else
}

// Both cards have pictures of the same names. The first one was in when the user chose the files and what
// they may replace.
TEST_F(BatchThreads, KeepTheirHandsOffOtherMemoryCards)
{
    for (const char* name : {"card/a.PNX", "other card/a.PNX", "out/b.JPG", "other out/b.JPG"})
        m_folder.Write(name, "old");
    const XpString chosen = WriteRawFile(m_folder, "card/a.PNX");
    const XpString edited = WriteRawFile(m_folder, "b.PNX");
    (void)WriteRawFile(m_folder, "other card/a.PNX");
    bfBatchParameters job = MakeJob(2, {chosen, edited});
    job.fileNameList[0].sourcePath = {chosen, XpGetFolderMark(m_folder / "card")};
    job.fileNameList[1].sourcePath = {edited, XpGetFolderMark(m_folder.GetPath())};
    (void)WriteRawFile(m_folder, "b.PNX"); // by another program

    m_folder.SwapFolders("card", "other card");
    auto events = Run(job);
    EXPECT_THAT(
        GetTexts(events, BF_NOTIFY_PROGRESS_LOG),
        AllOf(HasSubstr("a.PNX was left out: it is no longer there\n"), HasSubstr("b.JPG is saved\n")));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“a.PNX” no longer exists"));
    EXPECT_FALSE(XpIsFile(m_folder / "out/a.JPG"));

    m_folder.SwapFolders("out", "other out");
    events = Run(job);
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_PROGRESS_LOG), HasSubstr("b.PNX was left out: another file"));
    EXPECT_EQ(ReadWholeFile(m_folder / "out/b.JPG"), "old");
}

// The other card came while the picture was developed.
TEST_F(BatchThreads, ReplaceNoPictureOfAnotherMemoryCard)
{
    const bfBatchParameters job = MakeJob(2, {WriteRawFile(m_folder, "a.PNX")});
    for (const char* name : {"card/a.JPG", "other card/a.JPG"})
        m_folder.Write(name, name);
    const XpChosenFile target(m_folder / "card/a.JPG", XpGetFolderMark(m_folder / "card"));
    bfFileResult file;
    file.document = BfDocument::Create(std::make_shared<BfDocSummary>(job.fileNameList[0].sourcePath));
    const BfViewBatchFileStrategyJpegTiff strategy(job, job.fileNameList[0].sourcePath, target, -1);
    m_folder.SwapFolders("card", "other card");
    strategy.Run(file, {});
    EXPECT_EQ(file.problem, BC_PROBLEM_NAME_TAKEN);
    EXPECT_TRUE(ReadWholeFile(target.GetPath()) == "other card/a.JPG");
    m_folder.SwapFolders("card", "other card");
    strategy.Run(file, {});
    EXPECT_EQ(file.problem, BC_PROBLEM_NONE);
}

TEST_F(BatchThreads, SaveNothingOnAnotherDiskThanTheChosenOne)
{
    const ScratchFolder other("/dev/shm");
    if (XpGetVolumeMark(other.GetPath()) == XpGetVolumeMark(m_folder.GetPath()))
        GTEST_SKIP() << "needs two disks";
    ASSERT_EQ(symlink(m_folder.GetPath(), m_folder / "out"), 0);
    const bfBatchParameters job = MakeJob(2, {WriteRawFile(m_folder, "a.PNX")});
    ASSERT_EQ(remove(m_folder / "out"), 0);
    ASSERT_EQ(symlink(other.GetPath(), m_folder / "out"), 0);
    EXPECT_THAT(GetTexts(Run(job), BF_NOTIFY_PROGRESS_LOG), HasSubstr("a.PNX was left out: it could not"));
    EXPECT_FALSE(XpIsFile(other / "a.JPG"));
}

TEST_F(BatchThreads, KeepTheRawFileToWhichATargetLeads)
{
    const XpString raw = m_folder.Write("camera.KT2", "raw");
    fs::create_directory((m_folder / "out").c_str());
    ASSERT_EQ(symlink(raw, m_folder / "out/a.JPG"), 0);
    const auto events = Run(MakeJob(2, {WriteRawFile(m_folder, "a.PNX")}));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_PROGRESS_LOG),
                HasSubstr("a.PNX was left out: its new name leads"));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“a.PNX” was left out. The name"));
    EXPECT_EQ(ReadWholeFile(raw), "raw");
}

TEST_F(BatchThreads, LeaveWriteProtectedFilesAlone)
{
    const XpString source = WriteRawFile(m_folder, "a.PNX");
    for (const int type : {1, 2}) {
        const XpString target = m_folder.Write(type == 1 ? "out/a.PNX" : "out/a.JPG", "old");
        fs::permissions(target.c_str(), fs::perms::owner_read);
        const auto events = Run(MakeJob(type, {source}));
        EXPECT_THAT(GetTexts(events, BF_NOTIFY_PROGRESS_LOG), HasSubstr("write-protected"));
        EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), HasSubstr("“a.PNX” could not be saved"));
        EXPECT_EQ(ReadWholeFile(target), "old");
    }
}

TEST_F(BatchThreads, SayThatTheirFolderCannotBeMade)
{
    bfBatchParameters job = MakeJob(2, {WriteRawFile(m_folder, "a.PNX")});
    job.targetFolder = m_folder.Write("taken", "") + "/out";
    EXPECT_THAT(GetTexts(Run(job), BF_NOTIFY_SHOW_MESSAGE), HasSubstr("could not be saved"));
}

TEST_F(BatchThreads, EndSoonWhenTheUserAborts)
{
    std::vector<XpString> sources;
    for (const char* name : {"1.PNX", "2.PNX", "3.PNX", "4.PNX"})
        sources.push_back(WriteRawFile(m_folder, name, 1024, 768));
    fs::create_directory((m_folder / "out").c_str());
    for (const int type : {1, 2, 3}) {
        bfBatchParameters job = MakeJob(type, sources);
        for (const bfBatchFileName& file : job.fileNameList)
            m_folder.Write(("out/" + std::string(file.targetName.GetView())).c_str(), "old");
        BfViewBatch::BuildTargetPaths(job);
        BfViewBatch batch;
        EXPECT_EQ(batch.StartBatch(job), XpOK);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        std::this_thread::sleep_for(std::chrono::milliseconds(type * 7));
        BfPostEvent({}, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_SAVE));
        const auto events = m_program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
        EXPECT_EQ(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), "");

        // Each target is the old file or the new one, whole, and the log knows which.
        const std::string log = TakeLog();
        const std::string texts = GetTexts(events, BF_NOTIFY_PROGRESS_LOG);
        size_t count = 0;
        for (const auto& entry : fs::directory_iterator((m_folder / "out").c_str())) {
            ++count;
            const std::string path = entry.path();
            const bool isOld = ReadWholeFile(path.c_str()) == "old";
            EXPECT_TRUE(!isOld || texts.find("Finished") == std::string::npos) << texts;
            XpString line;
            line.Format("OK,%s.PNX,%s\r\n", (m_folder / entry.path().stem().c_str()).c_str(), path.c_str());
            EXPECT_EQ(isOld, log.find(line) == std::string::npos) << path;
            if (!isOld) {
                EXPECT_TRUE(
                    XpImageIo::CreateByPathname(path.c_str())->Load(path.c_str(), 1, nullptr, true, true))
                    << path;
            }
            fs::remove(entry.path());
        }
        EXPECT_EQ(count, sources.size()) << type;
    }
}

TEST_F(BatchThreads, AnswerQuestionsOnlyWhileTheyRun)
{
    const auto ask = [] {
        return BfAskUser(std::make_shared<BfNotificationWarning>(nullptr, BF_COMMAND_OPEN, nullptr));
    };
    BfViewBatch batch;
    m_program.log.SetAnswer(BF_PROMPT_NO);
    EXPECT_EQ(ask(), BF_PROMPT_NO);
    EXPECT_EQ(batch.StartBatch(MakeJob(2, {})), XpOK);
    EXPECT_EQ(ask(), BF_PROMPT_YES);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
    (void)m_program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
    EXPECT_EQ(ask(), BF_PROMPT_NO);
}

TEST(BatchOnAFullDisk, KeepsTheOldFilesAndSaysWhy)
{
    const ScratchFolder folder;
    const XpString source = WriteRawFile(folder, "a.PNX", 1024, 768);
    folder.Write("out/a.JPG", "old");
    folder.Write("out/a.PNX", "old");
    ChildProcess child([&] {
        JobProgram program;
        ChildProcess::LimitFileSize(2000);
        std::string messages;
        for (const int type : {1, 2}) {
            bfBatchParameters job;
            job.targetFolder = folder / "out";
            job.exportParams.SetType(type);
            job.fileNameList.push_back({source, "a"});
            BfViewBatch::BuildTargetPaths(job);
            BfViewBatch batch;
            (void)batch.StartBatch(job);
            BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
            messages += GetTexts(program.WaitFor(BF_NOTIFY_BATCH_COMPLETE), BF_NOTIFY_SHOW_MESSAGE);
        }
        return int(std::ranges::count(messages, '\n'));
    });
    EXPECT_EQ(child.Wait(), 2);
    EXPECT_EQ(ReadWholeFile(folder / "out/a.JPG"), "old");
    EXPECT_EQ(ReadWholeFile(folder / "out/a.PNX"), "old");
    EXPECT_EQ(folder.List().find("tmp"), std::string::npos) << folder.List();
}

TEST(BatchShortOfMemory, CallsNoPictureDamaged)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer needs the memory itself";
#endif
    const ScratchFolder folder;
    const XpString source = WriteRawFile(folder, "a.PNX", 6000, 4000); // 48 MB
    ChildProcess child([&] {
        JobProgram program;
        ChildProcess::LimitMemory(40 << 20);
        bfBatchParameters job;
        job.targetFolder = folder / "out";
        job.fileNameList.push_back({source, "a"});
        BfViewBatch::BuildTargetPaths(job);
        BfViewBatch batch;
        (void)batch.StartBatch(job);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
        const auto events = program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
        return int(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE).starts_with("There is not enough memory."));
    });
    EXPECT_EQ(child.Wait(), 1);
}
