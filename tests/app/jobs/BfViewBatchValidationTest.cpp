#include "BfViewBatch.h"

#include "BfDocSummary.h"
#include "BfDocumentManager.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "ScratchFolder.h"

#include <gmock/gmock.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

std::vector<std::string> GetTargets(const bfBatchParameters& params)
{
    std::vector<std::string> names;
    for (const bfBatchFileName& file : params.fileNameList)
        names.emplace_back(file.targetName.GetView());
    return names;
}

bfBatchParameters MakeJob(const XpString& folder, int type, const std::vector<bfBatchFileName>& files)
{
    bfBatchParameters params;
    params.targetFolder = folder;
    params.exportParams.SetType(type);
    params.fileNameList = files;
    return params;
}

// A user who gives the answers one after the other, and OK when there is none left.
class BatchValidation : public testing::Test
{
protected:
    BatchValidation()
    {
        (void)m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
        BfSetMessageDialog([this](int flags, const XpString& message) {
            m_messages.push_back(std::to_string(flags & 0xFFF) + " " + std::string(message.GetView()));
            if (m_answers.empty())
                return int(BF_PROMPT_OK);
            const int answer = m_answers.front();
            m_answers.erase(m_answers.begin());
            return answer;
        });
    }
    ~BatchValidation() override { BfSetMessageDialog({}); }

    const ScratchFolder m_folder;
    BfStringsManager m_strings;
    std::vector<std::string> m_messages; // the buttons and the text
    std::vector<int> m_answers;
};

} // namespace

TEST(BfViewBatch, GivesEachFileATargetOfItsOwn)
{
    struct Case
    {
        const char* name;
        int type;
        std::vector<bfBatchFileName> files;
        std::vector<std::string> targets;
    };
    const Case cases[] = {
        {"three alike",
         2,
         {{"/a.PNX", "IMG"}, {"/b.PNX", "IMG"}, {"/c.PNX", "IMG"}},
         {"IMG.JPG", "IMG(1).JPG", "IMG(2).JPG"}},
        {"one with the name of a copy",
         3,
         {{"/a.PNX", "IMG"}, {"/b.PNX", "IMG"}, {"/c.PNX", "IMG(1)"}},
         {"IMG.TIF", "IMG(2).TIF", "IMG(1).TIF"}},
        {"in other letters", 1, {{"/a.PNX", "A"}, {"/A.pnx", "a"}}, {"A.PNX", "a(1).PNX"}},
        {"developed, and as the camera made it",
         2,
         {{"/1.KT2", "1"}, {"/1.PNX", "1"}, {"/2.kt2", "2"}},
         {"1(1).JPG", "1.JPG", "2.JPG"}},
        {"a date and a time", 2, {{"/a.PNX", "1.5.24 12:30"}}, {"1.5.24 12:30.JPG"}},
    };
    for (const Case& c : cases) {
        bfBatchParameters params = MakeJob("/out", c.type, c.files);
        BfViewBatch::BuildTargetPaths(params);
        EXPECT_THAT(GetTargets(params), ElementsAreArray(c.targets)) << c.name;
    }
}

// Otherwise the second picture would be replaced before it has been read.
TEST(BfViewBatch, ReplacesNoOriginalByAnotherPicture)
{
    const ScratchFolder folder;
    std::vector<XpString> sources;
    for (const char* name : {"in/1.KT2", "in/2.PNX", "in/3.PNX"})
        sources.push_back(folder.Write(name, ""));
    ASSERT_EQ(symlink("in", folder / "link"), 0);
    ASSERT_EQ(symlink("in/1.KT2", folder / "1.JPG"), 0);
    ASSERT_EQ(symlink("in/1.KT2", folder / "1.PNX"), 0);
    struct Case
    {
        const char* folder;
        int type;
        std::vector<const char*> names;
        std::vector<std::string> targets;
    };
    const Case cases[] = {
        {"in", 1, {"1", "2", "3"}, {"1.PNX", "2.PNX", "3.PNX"}},
        {"in", 1, {"2", "3", "4"}, {"2(1).PNX", "3(1).PNX", "4.PNX"}},
        {"in/./", 1, {"2", "3", "4"}, {"2(1).PNX", "3(1).PNX", "4.PNX"}},
        {"link", 1, {"2", "3", "4"}, {"2(1).PNX", "3(1).PNX", "4.PNX"}},
        {".", 1, {"1", "2", "3"}, {"1(1).PNX", "2.PNX", "3.PNX"}},
        {".", 2, {"1", "2", "3"}, {"1(1).JPG", "2.JPG", "3.JPG"}},
    };
    for (const Case& c : cases) {
        bfBatchParameters params = MakeJob(folder / c.folder, c.type, {});
        for (size_t i = 0; i < sources.size(); ++i)
            params.fileNameList.push_back({sources[i], c.names[i]});
        BfViewBatch::BuildTargetPaths(params);
        EXPECT_THAT(GetTargets(params), ElementsAreArray(c.targets)) << c.folder;
    }
}

TEST_F(BatchValidation, TellsWhatIsWrongWithAJob)
{
    const XpString folder = m_folder.GetPath();
    struct Case
    {
        const char* name;
        bfBatchParameters job;
        std::vector<std::string> messages;
    };
    const Case cases[] = {
        {"forbidden", MakeJob(folder, 2, {{"/a.PNX", "a/b"}}), {"1 File names cannot contain"}},
        {"no raw files",
         MakeJob(folder, 2, {{"/a.JPG", "a"}, {"/a.TIF", "a"}}),
         {"1 Only raw files can be saved in this way. 2 ", "1 There is nothing"}},
        {"no folder", MakeJob("", 2, {{"/a.PNX", "a"}}), {"1 "}},
    };
    for (Case c : cases) {
        m_messages.clear();
        EXPECT_EQ(BfViewBatch::ValidateParameters(c.job), XpErrGeneric) << c.name;
        ASSERT_EQ(m_messages.size(), c.messages.size()) << c.name;
        for (size_t i = 0; i < c.messages.size(); ++i)
            EXPECT_THAT(m_messages[i], testing::StartsWith(c.messages[i])) << c.name;
    }
}

// The JPEG files were chosen together with their raw files.
TEST_F(BatchValidation, KeepsTheJpegFilesOfTheCamera)
{
    bfBatchParameters job = MakeJob(m_folder.GetPath(), 2, {});
    for (const char* name : {"1.JPG", "1.PNX", "2.PNX", "2.JPG", "3.PNX"})
        job.fileNameList.push_back({m_folder.Write(name, ""), XpString(name).Left(1)});
    EXPECT_EQ(BfViewBatch::ValidateParameters(job), XpOK);
    EXPECT_THAT(GetTargets(job), ElementsAre("1(1).JPG", "2(1).JPG", "3.JPG"));
    EXPECT_THAT(m_messages, ElementsAre(HasSubstr("2 other pictures")));
}

TEST_F(BatchValidation, MakesTheFolderOnlyIfTheUserAgrees)
{
    const XpString folder = m_folder / "new/one";
    bfBatchParameters job = MakeJob(folder, 2, {{"/a.PNX", "  photo"}, {"/b.JPG", "b"}});
    m_answers = {BF_PROMPT_OK, BF_PROMPT_CANCEL};
    EXPECT_EQ(BfViewBatch::ValidateParameters(job), XpErrGeneric);
    EXPECT_EQ(m_folder.List(), "");
    EXPECT_EQ(BfViewBatch::ValidateParameters(job), XpOK);
    EXPECT_EQ(m_folder.List(), "new new/one ");
    EXPECT_THAT(GetTargets(job), ElementsAre("photo.JPG"));
}

TEST_F(BatchValidation, TellsOfChangesThatAreNotSaved)
{
    BfDocumentManager documents;
    bfBatchParameters job = MakeJob(m_folder.GetPath(), 2, {});
    for (const char* name : {"a.PNX", "b.PNX"}) {
        job.fileNameList.push_back({m_folder.Write(name, ""), name});
        (void)documents.OpenDocument(m_folder / name, false);
    }
    documents.FindSummary(m_folder / "b.PNX")->m_bModified = true;
    m_answers = {BF_PROMPT_CANCEL, BF_PROMPT_OK};
    EXPECT_EQ(BfViewBatch::ValidateParameters(job), XpErrGeneric);
    EXPECT_EQ(BfViewBatch::ValidateParameters(job), XpOK);
    ASSERT_EQ(m_messages.size(), 2u);
    EXPECT_THAT(m_messages[0], HasSubstr("not saved yet: b.PNX."));
}

TEST_F(BatchValidation, ReplacesOnlyWhatTheUserGivesUp)
{
    struct Case
    {
        const char* name;
        std::vector<int> answers;
        XpResult result;
        std::vector<std::string> targets;
    };
    const Case cases[] = {
        {"one by one", {BF_PROMPT_NO, BF_PROMPT_YES, BF_PROMPT_NO}, XpOK, {"2.JPG", "new.JPG"}},
        {"all from now on", {BF_PROMPT_NO, BF_PROMPT_YES_TO_ALL}, XpOK, {"2.JPG", "3.JPG", "new.JPG"}},
        {"not at all",
         {BF_PROMPT_YES, BF_PROMPT_CANCEL},
         XpErrGeneric,
         {"1.JPG", "2.JPG", "3.JPG", "new.JPG"}},
    };
    for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
        m_folder.Write(name, "");
    for (const Case& c : cases) {
        bfBatchParameters job = MakeJob(
            m_folder.GetPath(), 2, {{"/a.PNX", "1"}, {"/b.PNX", "2"}, {"/c.PNX", "3"}, {"/d.PNX", "new"}});
        m_messages.clear();
        m_answers = c.answers;
        EXPECT_EQ(BfViewBatch::ValidateParameters(job), c.result) << c.name;
        EXPECT_THAT(GetTargets(job), ElementsAreArray(c.targets)) << c.name;
        EXPECT_EQ(m_messages.size(), c.answers.size()) << c.name;
        EXPECT_THAT(m_messages[0], HasSubstr("1.JPG")) << c.name;
        for (const bfBatchFileName& file : job.fileNameList)
            EXPECT_EQ(file.isNameFree, file.outputName == "new") << c.name;
    }
}
