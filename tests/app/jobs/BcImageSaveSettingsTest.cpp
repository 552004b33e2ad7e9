#include "BcImageSaveSettings.h"

#include "BfVersionStack.h"
#include "JobProgram.h"
#include "Labels.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::ElementsAre;

namespace {

// Runs the job, and returns all events that tell of it.
auto Save(BcImageSaveSettings& worker, const bcImageSaveParameters& job, JobProgram& program)
{
    EXPECT_EQ(worker.SaveSettings(job), XpOK);
    BfPostEvent({}, BF_NOTIFY_PROGRESS_START);
    return program.WaitFor(BF_NOTIFY_BATCH_COMPLETE);
}

} // namespace

TEST(SaveSettingsThreads, AddAVersionToEachRawFileThatIsNotOpen)
{
    const ScratchFolder folder;
    JobProgram program;
    BcImageSaveSettings worker;
    const XpString first = WriteRawFile(folder, "1.PNX");
    const XpString open = WriteRawFile(folder, "2.PNX");
    const XpString last = WriteRawFile(folder, "3.PNX");
    const std::string openBefore = ReadWholeFile(open);
    const auto before = OpenRawFile(first);
    (void)program.documents.OpenDocument(open, false);

    bcImageSaveParameters job;
    job.filePathList = {first, open, folder.Write("a.JPG", ""), last};
    job.developParams.GetUserParameter()->Contrast = 3;
    job.developParams.SetColorModeByNum(quor_velmic::VmColorModeSepia); // which this camera doesn't have
    const auto events = Save(worker, job, program);
    constexpr int begun = BF_NOTIFY_DOCUMENT_LOADED;
    constexpr int saved = BF_NOTIFY_FILE_SAVED;
    constexpr int left = BF_NOTIFY_PROGRESS_PASS_COMPLETE;
    EXPECT_THAT(GetCodes(events), ElementsAre(begun, saved, begun, left, begun, left, begun, saved,
                                              BF_NOTIFY_SHOW_MESSAGE, BF_NOTIFY_BATCH_COMPLETE));
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE),
                testing::MatchesRegex(
                    "“2.PNX” is open in the edit layout .*\n“a.JPG” was left out. Only raw files .*\n"));
    EXPECT_TRUE(ReadWholeFile(open) == openBefore);
    for (const XpString& path : {first, last}) {
        const auto image = OpenRawFile(path);
        const int added = before->GetVersionCount();
        ASSERT_EQ(image->GetVersionCount(), added + 1);
        ASSERT_EQ(image->GetCurrentVersion(), added);
        EXPECT_EQ(image->GetVersion(added)->Contrast, 3);
        EXPECT_EQ(image->GetVersion(added)->ColorModeByNum,
                  before->GetVersion(before->GetCurrentVersion())->ColorModeByNum);
    }
}

TEST(SaveSettingsThreads, KeepThePicturesOwnCorrectionOfItsLens)
{
    struct Case
    {
        const char* name;
        int pasted;
        int expected;
    };
    const ScratchFolder folder;
    JobProgram program;
    BcImageSaveSettings worker;
    for (const Case& c : {Case{"from a camera without lens data", 0, 2}, Case{"from another choice", 1, 1}}) {
        RawFile raw({});
        raw.MakeRewritable();
        raw.AddVersion("As shot", "").Set(0x8040, TagType::SLong, {1});
        raw.AddVersion("The lens as it is", "").Set(0x8040, TagType::SLong, {2});
        raw.currentVersion = 1;
        const XpString path = folder / "1.PNX";
        ASSERT_TRUE(raw.Save(path.c_str()));

        bcImageSaveParameters job;
        job.filePathList = {path};
        job.developParams.GetUserParameter()->DistortionCorrection = c.pasted;
        (void)Save(worker, job, program);
        const auto image = OpenRawFile(path);
        ASSERT_EQ(image->GetVersionCount(), 3);
        EXPECT_EQ(image->GetVersion(2)->DistortionCorrection, c.expected) << c.name;
    }
}

TEST(SaveSettingsThreads, AddNoVersionTwiceAndNoneAfterTheTenth)
{
    const ScratchFolder folder;
    JobProgram program;
    BcImageSaveSettings worker;
    const XpString path = WriteRawFile(folder, "1.PNX");
    const auto apply = [&](int exposure) {
        bcImageSaveParameters job;
        job.filePathList = {path};
        job.developParams.GetUserParameter()->Exposure = exposure;
        return GetTexts(Save(worker, job, program), BF_NOTIFY_SHOW_MESSAGE);
    };
    for (int count = OpenRawFile(path)->GetVersionCount(); count < BfVersionStack::mostVersions; ++count) {
        EXPECT_EQ(apply(10 * count), "");
        const std::string before = ReadWholeFile(path);
        EXPECT_EQ(apply(10 * count), "");
        EXPECT_TRUE(ReadWholeFile(path) == before);
        EXPECT_EQ(OpenRawFile(path)->GetVersionCount(), count + 1);
    }
    const std::string full = ReadWholeFile(path);
    EXPECT_THAT(apply(5), AllOf(testing::HasSubstr("ten versions"), testing::HasSubstr("1.PNX")));
    EXPECT_TRUE(ReadWholeFile(path) == full);
}

TEST(SaveSettingsThreads, LeaveWriteProtectedFilesAlone)
{
    const ScratchFolder folder;
    JobProgram program;
    BcImageSaveSettings worker;
    const XpString path = WriteRawFile(folder, "1.PNX");
    const std::string before = ReadWholeFile(path);
    std::filesystem::permissions(path.c_str(), std::filesystem::perms::owner_read);

    bcImageSaveParameters job;
    job.filePathList = {path};
    const auto events = Save(worker, job, program);
    EXPECT_THAT(GetTexts(events, BF_NOTIFY_SHOW_MESSAGE), testing::HasSubstr("write-protected"));
    EXPECT_TRUE(ReadWholeFile(path) == before);
}

TEST(SaveSettingsThreads, LeaveThePicturesTheirStarsAtAnyMoment)
{
    const ScratchFolder folder;
    JobProgram program;
    BcImageSaveSettings worker;
    const XpString path = WriteRawFile(folder, "1.PNX");
    GiveLabel(path, 3, 4);
    ASSERT_EQ(ReadLabel(path), 34);

    bcImageSaveParameters job;
    job.filePathList = {path};
    job.developParams.GetUserParameter()->Contrast = 3;
    (void)Save(worker, job, program);
    std::stop_source noTimeToRead;
    noTimeToRead.request_stop();
    BcLabelInfo::GetInstance().Follow(folder.GetPath(), {"1.PNX"}, noTimeToRead.get_token());
    EXPECT_EQ(GetLabel(path), 34);
    BcLabelInfo::GetInstance().Close();
}
