#include "BfCommandDevelopment.h"
#include "BfCommandRotate.h"
#include "BfCommandVersionAdd.h"
#include "BfCommandVersionEdit.h"
#include "BfDocument.h"
#include "BfDocumentReader.h"
#include "BfDocumentWriter.h"
#include "BfShell.h"
#include "FailingDisk.h"
#include "PictureFile.h"
#include "Program.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>

namespace {

std::string_view AsText(const std::vector<uint8_t>& bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Opens another picture while the user reads a warning.
class OtherProgram : public IBfNotificationObserver
{
public:
    explicit OtherProgram(const XpString& path) : m_path(path) {}

    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        if (notification->GetNotificationType() != BF_TYPE_WARNING || m_isDone)
            return;
        BfCallOnMainThread([this] {
            XpResult result = XpErrGeneric;
            EXPECT_TRUE(BfGetDocumentController()->OpenDocument(m_path, result));
            m_isDone = true;
            BfWakeWaiters();
        });
        BfWaitUntil([this] { return m_isDone.load(); });
    }

private:
    const XpString m_path;
    std::atomic<bool> m_isDone = false;
};

class BfDocumentManagerThreads : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(quor_velmic::InitializeEngine(), 0); }
    static void TearDownTestSuite() { quor_velmic::TerminateEngine(); }

    ~BfDocumentManagerThreads() override
    {
        m_program.controller.CloseDocument(m_manager.GetCurrentDocument());
    }

    XpString WriteJpeg(const char* name) const
    {
        return m_folder.Write(name, AsText(EncodeJpeg(std::vector<uint8_t>(3 * 32 * 24, 90), 32, 24, 90)));
    }
    XpString WriteRaw(const char* name) const
    {
        RawFile raw({});
        raw.MakeRewritable();
        EXPECT_TRUE(raw.Save((m_folder / name).c_str()));
        return m_folder / name;
    }
    XpSharedPtr<BfDocument> Open(const XpString& path, XpResult expected = XpOK)
    {
        XpResult result = XpErrGeneric;
        XpSharedPtr<BfDocument> document = m_program.controller.OpenDocument(path, result);
        EXPECT_EQ(result, expected) << path;
        EXPECT_EQ(document != nullptr, result == XpOK);
        return document;
    }
    // Turns the live picture and leaves its tab for another one.
    XpSharedPtr<BfDocSummary> TurnAndLeave(const XpString& path, const XpString& other)
    {
        XpSharedPtr<BfDocSummary> tab = Open(path)->GetSummary();
        BfExecuteCommand(std::make_shared<BfCommandRotateLeft90>(m_manager.GetCurrentDocument()));
        Open(other);
        return tab;
    }

    const ScratchFolder m_folder;
    Program m_program;
    BfDocumentManager& m_manager = m_program.manager;
};

TEST_F(BfDocumentManagerThreads, NamesOutputByKind)
{
    EXPECT_STREQ(BfDocumentManager::MakeOutputPath("/a.b/IMG.1.PNX", BF_FILE_KIND_JPEG), "/a.b/IMG.1.JPG");
    EXPECT_STREQ(BfDocumentManager::MakeOutputPath("/a.b/IMG", BF_FILE_KIND_TIFF), "/a.b/IMG.TIF");
    EXPECT_STREQ(BfDocumentManager::MakeOutputPath("/a.b/IMG.kt2", BF_FILE_KIND_RAW), "/a.b/IMG.PNX");
}

TEST_F(BfDocumentManagerThreads, KeepsTheStateOfATabWhileAnotherIsLive)
{
    const XpString first = WriteJpeg("a.jpg");
    const XpString second = WriteJpeg("b.jpg");
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(first, second);
    EXPECT_EQ(m_manager.GetSummaryCount(), 2);
    EXPECT_EQ(m_manager.GetModifiedCount(), 1);
    EXPECT_EQ(m_manager.GetNeighbourPath(tab), second);
    EXPECT_EQ(m_manager.GetNeighbourPath(m_manager.GetSummaryAt(1)), first);

    // The same file by another name, also when it was written anew.
    ASSERT_EQ(symlink(first, m_folder / "link.jpg"), 0);
    ASSERT_EQ(rename(WriteJpeg("new.jpg"), first), 0);
    const XpSharedPtr<BfDocument> document = Open(m_folder / "link.jpg");
    EXPECT_EQ(document->GetSummary(), tab);
    EXPECT_EQ(document->GetImageInformation()->GetOrientation(), 1);
    EXPECT_EQ(m_program.controller.Undo(document), XpOK);
    EXPECT_EQ(document->GetImageInformation()->GetOrientation(), 0);
}

TEST_F(BfDocumentManagerThreads, KeepsTheColourSpaceInWhichATabIsShown)
{
    const XpString path = WriteJpeg("a.jpg");
    const XpString other = WriteJpeg("b.jpg");
    // The colour space of new pictures, which the user may change meanwhile. Unknown stands for the picture's
    // own.
    for (const XpColorSpace preferred : {XpColorSpaceUnknown, XpColorSpaceSrgb, XpColorSpaceUnknown}) {
        m_program.configuration.SetWorkingColorSpace(preferred);
        const XpSharedPtr<BfDocument> document = Open(path);
        EXPECT_EQ(document->GetImageInformation()->GetDisplayColorSpace(),
                  document->GetSummary()->m_bClosedBefore ? XpColorSpaceAdobeRgb : XpColorSpaceSrgb);
        m_program.controller.SetDisplayColorSpace(document, XpColorSpaceAdobeRgb);
        Open(other);
    }
}

TEST_F(BfDocumentManagerThreads, LeavesTheOpenPictureAloneWhenAFileIsOfNoKnownKind)
{
    const XpSharedPtr<BfDocument> document = Open(WriteJpeg("a.jpg"));
    (void)m_program.log.TakeMessages();
    Open(m_folder.Write("film.gif", "GIF89a"), XpErrFileOpenFailed);
    EXPECT_EQ(m_manager.GetCurrentDocument(), document);
    EXPECT_TRUE(document->IsOpen());
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("film.gif"), 0);
}

TEST_F(BfDocumentManagerThreads, KeepsTheStateOfATabThatCantBeReadAgain)
{
    const XpString path = WriteJpeg("a.jpg");
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(path, WriteJpeg("b.jpg"));
    m_folder.Write("a.jpg", "no picture");
    Open(path, XpErrImageUnsupported);
    EXPECT_EQ(m_manager.GetCurrentDocument(), nullptr);
    EXPECT_EQ(m_manager.FindSummary(path), tab);
    EXPECT_EQ(tab->m_orientation, 1);
    EXPECT_EQ(tab->m_fullImageRect.Size(), (XpSize{32, 24}));

    // A file that was never read leaves no tab.
    const XpString other = m_folder.Write("c.jpg", "no picture");
    Open(other, XpErrImageUnsupported);
    EXPECT_EQ(m_manager.FindSummary(other), nullptr);

    WriteJpeg("a.jpg");
    EXPECT_EQ(Open(path)->GetImageInformation()->GetOrientation(), 1);
}

TEST_F(BfDocumentManagerThreads, KeepsThePictureThatWasOpenedDuringAQuestion)
{
    const XpString other = WriteRaw("other.PNX");
    std::vector<uint8_t> damaged = EncodeTiff(std::vector<uint8_t>(3 * 32 * 24, 90), 32, 24);
    damaged.resize(damaged.size() - 7);
    const XpString path = m_folder.Write("a.tif", AsText(damaged));
    auto program = std::make_unique<OtherProgram>(other);
    m_program.notifications.AddObserver(program.get());
    m_program.log.SetAnswer(BF_PROMPT_YES);
    Open(path, XpErrCancelled);
    (void)m_program.log.TakeMessages();
    m_program.notifications.RemoveAndDeleteObserver(std::move(program));
    ASSERT_TRUE(m_manager.GetCurrentDocument());
    EXPECT_EQ(m_manager.GetCurrentDocument()->GetSourcePath(), other);
    EXPECT_NE(m_manager.FindSummary(path), nullptr) << "its tab can be chosen again";
}

// Another program asks for a version of a picture that has a history.
TEST_F(BfDocumentManagerThreads, TakesChangesBackInTheirOwnVersion)
{
    const XpString path = WriteRaw("a.PNX");
    XpSharedPtr<BfDocument> document = Open(path);
    const BfVersionStack& versions = *document->GetVersionStack();
    const auto exposureOf = [&](xpint32 id) {
        return versions.Find(id)->GetParameters()->GetUserParameter()->Exposure;
    };
    const auto expose = [&](int exposure) {
        BfDevelopmentParameters parameters(document->GetImage(0)->GetDevelopmentParameters());
        parameters.GetUserParameter()->Exposure = exposure;
        BfExecuteCommand(
            std::make_shared<BfCommandDevelopment>(document, BF_COMMAND_DEVELOP_EXPOSURE, parameters));
    };
    BfExecuteCommand(std::make_shared<BfCommandVersionAdd>(document, 1));
    expose(200);
    BfExecuteCommand(std::make_shared<BfCommandVersionEdit>(document, 1));
    expose(100);

    Open(WriteJpeg("b.jpg"));
    gRequestedVersionByPath[path] = 2;
    document = Open(path);
    EXPECT_EQ(versions.GetEditedId(), 2);
    EXPECT_EQ(m_program.controller.MultiUndo(document, 2), XpOK);
    EXPECT_EQ(versions.GetEditedId(), 1);
    EXPECT_EQ(exposureOf(1), 0);
    EXPECT_EQ(exposureOf(2), 200);
    gRequestedVersionByPath[path] = 2;
    m_program.controller.ShowRequestedVersion(document);
    EXPECT_EQ(versions.GetEditedId(), 2);
    EXPECT_TRUE(gRequestedVersionByPath.empty());
}

TEST_F(BfDocumentManagerThreads, RenewsAnOldFileInItsPlaceWhenTheNameIsTheSame)
{
    RawFile old({});
    old.header.SetText(305, "KPRX-B200 v1.00"); // the software of the first cameras
    const XpString path = m_folder / "old.PNX";
    ASSERT_TRUE(old.Save(path.c_str()));
    EXPECT_TRUE(m_manager.OpenDocument(path, false)->IsLegacyRaw());
    EXPECT_EQ(m_manager.AskForConvertedPath(path), path);
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("only original “old.PNX”"), 0);
}

TEST_F(BfDocumentManagerThreads, AsksOnceWhereAnOldFileIsSaved)
{
    const XpString old = WriteRaw("old.KT2");
    for (const char* question : {"new file “old.PNX”", "“old.PNX” already exists"}) {
        EXPECT_EQ(m_manager.AskForConvertedPath(old), m_folder / "old.PNX");
        const std::vector<XpString> messages = m_program.log.TakeMessages();
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_GE(messages[0].Find(question), 0) << messages[0].c_str();
        WriteRaw("old.PNX");
    }
}

TEST_F(BfDocumentManagerThreads, NamesAnOldFileWhoseCardWasPulledOut)
{
    (void)m_manager.AskForConvertedPath(m_folder / "gone.KT2");
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("“gone.KT2” stays"), 0) << messages[0].c_str();
}

TEST_F(BfDocumentManagerThreads, NamesTheTabThatIsInTheWayOfAnOldFile)
{
    m_manager.AddTab(std::make_shared<BfDocSummary>(WriteRaw("old.PNX")));
    EXPECT_TRUE(m_manager.AskForConvertedPath(WriteRaw("old.KT2")).IsEmpty());
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("“old.PNX” is open"), 0) << messages[0].c_str();
}

TEST_F(BfDocumentManagerThreads, ClosesAChangedTabOnlyWhenItsFileIsWritten)
{
    // A file of an older format is saved as a new one beside it.
    const XpString path = WriteRaw("old.KT2");
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(path, WriteJpeg("b.jpg"));
    (void)m_program.log.TakeMessages();

    m_program.log.SetAnswer(BF_PROMPT_CANCEL);
    EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpErrCancelled);
    EXPECT_EQ(m_program.log.TakeMessages().size(), 1u);

    // A folder with the name of the new file can't be replaced.
    m_program.log.SetAnswer(BF_PROMPT_OK);
    m_folder.Write("old.PNX/file", "");
    EXPECT_NE(m_manager.CloseSummary(tab, {}), XpOK);
    EXPECT_EQ(m_program.log.TakeMessages().size(), 2u); // the question, and what went wrong
    EXPECT_EQ(m_manager.GetSummaryCount(), 2);
    EXPECT_EQ(m_manager.GetModifiedCount(), 1);

    ASSERT_EQ(rename(m_folder / "old.PNX", m_folder / "aside"), 0);
    int savings = 0;
    EXPECT_EQ(m_manager.CloseSummary(tab, [&savings](const auto&) { ++savings; }), XpOK);
    EXPECT_EQ(savings, 1);
    EXPECT_EQ(m_manager.GetSummaryCount(), 1);
    EXPECT_EQ(Open(m_folder / "old.PNX")->GetImageInformation()->GetOrientation(), 1);
}

TEST_F(BfDocumentManagerThreads, AsksBeforeASaveLosesAPartOfTheFile)
{
    const XpString page =
        m_folder.Write("page.tif", AsText(EncodeTiff(std::vector<uint8_t>(3 * 32 * 24, 90), 32, 24)));
    ASSERT_EQ(std::system("tiffcp -c none " + page + " " + page + " " + (m_folder / "pages.tif")), 0);
    const std::vector<uint8_t> jpeg =
        EncodeJpeg(std::vector<uint8_t>(size_t{400} * 300 * 3, 90), 400, 300, 100);
    m_folder.Write("half.jpg", AsText(jpeg).substr(0, jpeg.size() * 3 / 4));
    const XpString other = WriteJpeg("b.jpg");
    const std::pair<const char*, const char*> files[] = {{"pages.tif", "further pages"},
                                                         {"half.jpg", "missing or damaged part"}};
    for (const auto& [name, lost] : files) {
        SCOPED_TRACE(name);
        const XpString path = m_folder / name;
        const std::string before = ReadWholeFile(path);
        const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(path, other);
        (void)m_program.log.TakeMessages();

        m_program.log.SetAnswer(BF_PROMPT_CANCEL);
        EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpErrCancelled);
        EXPECT_TRUE(ReadWholeFile(path) == before);
        EXPECT_TRUE(tab->m_bModified);
        const std::vector<XpString> messages = m_program.log.TakeMessages();
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_GE(messages[0].Find(XpString("“") + name + "”"), 0);
        EXPECT_GE(messages[0].Find(lost), 0);

        m_program.log.SetAnswer(BF_PROMPT_OK);
        EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpOK);
        EXPECT_EQ(m_program.log.TakeMessages().size(), 1u);
        const XpSharedPtr<BfDocSummary> saved = TurnAndLeave(path, other);
        (void)m_program.log.TakeMessages();
        EXPECT_EQ(m_manager.CloseSummary(saved, {}), XpOK);
        EXPECT_TRUE(m_program.log.TakeMessages().empty()) << "nothing is lost by now";
    }
}

TEST_F(BfDocumentManagerThreads, ReplacesNoFileThatItCouldNotLookInto)
{
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(WriteJpeg("a.jpg"), WriteJpeg("b.jpg"));
    (void)m_program.log.TakeMessages();
    {
        const FailingOpening opening(tab->m_sourcePath, 0);
        EXPECT_FALSE(BfDocumentManager::MayReplace(*tab));
        EXPECT_TRUE(opening.HasFailed());
    }
    EXPECT_EQ(m_program.log.TakeMessages().size(), 1u);
    EXPECT_TRUE(BfDocumentManager::MayReplace(*tab));
}

TEST_F(BfDocumentManagerThreads, KeepsTheChangesOfATabFromAnotherPictureThatTookItsName)
{
    const XpString other = WriteJpeg("other.jpg");
    for (const XpString& path : {WriteRaw("a.PNX"), WriteJpeg("a.jpg")}) {
        const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(path, other);
        (void)m_program.log.TakeMessages();
        const std::string first = ReadWholeFile(path);
        RawFileOptions options;
        options.mosaic.assign(size_t(options.width) * options.height, 5000);
        ASSERT_TRUE(
            tab->m_fileKind == BF_FILE_KIND_RAW
                ? RawFile(options).Save(path.c_str())
                : !m_folder
                       .Write("a.jpg", AsText(EncodeJpeg(std::vector<uint8_t>(3 * 32 * 24, 180), 32, 24, 90)))
                       .IsEmpty());
        const std::string second = ReadWholeFile(path);
        EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpErrImageReplaced) << path;
        EXPECT_TRUE(ReadWholeFile(path) == second);
        EXPECT_EQ(m_program.log.TakeMessages().size(), 1u);
        Open(path, XpErrImageReplaced);

        m_folder.Write(XpGetFileName(path), first);
        EXPECT_EQ(Open(path)->GetImageInformation()->GetOrientation(), 1);
    }
}

TEST_F(BfDocumentManagerThreads, SavesATabOnceItsFolderIsBack)
{
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(WriteJpeg("day/a.jpg"), WriteJpeg("b.jpg"));
    (void)m_program.log.TakeMessages();
    ASSERT_EQ(rename(m_folder / "day", m_folder / "away"), 0);
    EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpErrFilePathNotFound);
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("save again"), 0);
    ASSERT_EQ(rename(m_folder / "away", m_folder / "day"), 0);
    EXPECT_EQ(m_manager.CloseSummary(tab, {}), XpOK);
}

// Once a JPEG file is saved, its settings lie in its pixels: kept in the tab, they would be applied twice.
TEST_F(BfDocumentManagerThreads, ClosesATabWhenItsSaveIsStoppedTooLate)
{
    const XpString path = WriteJpeg("a.jpg");
    const XpSharedPtr<BfDocSummary> tab = TurnAndLeave(path, WriteJpeg("b.jpg"));
    const XpString before = XpGetFileState(path);
    const auto stopWhenWritten = [&](const XpSharedPtr<BfDocument>& document) {
        while (XpGetFileState(path) == before && !document->GetWriter()->IsFinished())
            std::this_thread::yield();
        document->GetWriter()->Cancel();
    };
    EXPECT_EQ(m_manager.CloseSummary(tab, stopWhenWritten), XpOK);
    EXPECT_EQ(m_manager.GetSummaryCount(), 1);
}

} // namespace
