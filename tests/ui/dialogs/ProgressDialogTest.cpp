#include "ProgressDialogController.h"

#include "BcMoveFiles.h"
#include "BfApplication.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfStringsManager.h"
#include "MessageDialogController.h"
#include "OpenDialog.h"
#include "PictureFile.h"
#include "ScratchFolder.h"
#include "WaitWithWindows.h"
#include "XpFileQueries.h"

#include <QLabel>
#include <QListWidget>
#include <QTest>
#include <gtest/gtest.h>

#include <thread>

namespace {

// The whole program, with the real workers behind the dialog.
class ProgressDialogThreads : public testing::Test
{
protected:
    ProgressDialogThreads()
    {
        qputenv("XDG_CACHE_HOME", (m_folder / "cache").c_str());
        BfCreateApplication();
    }
    ~ProgressDialogThreads() override { BfDestroyApplication(); }

    XpSharedPtr<BfDocument> OpenPicture() const
    {
        const std::vector<uint8_t> file =
            EncodeJpeg(std::vector<uint8_t>(size_t{300} * 200 * 3, 90), 300, 200, 90);
        const XpString path =
            m_folder.Write("a.jpg", {reinterpret_cast<const char*>(file.data()), file.size()});
        const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(path));
        document->SetReader(BfDocumentManager::CreateReader(BF_FILE_KIND_JPEG));
        EXPECT_EQ(BfGetDocumentController()->ReadDocument(document), XpOK);
        return document;
    }
    XpResult Export(const XpSharedPtr<BfDocument>& document) const
    {
        return BfGetDocumentController()->ExportJpeg(false, document, m_folder / "b.jpg", XpColorSpaceSrgb, 2,
                                                     nullptr, 0, false);
    }

    const ScratchFolder m_folder;
};

// What the batch worker tells about a file that it has saved, or left out.
void PostFile(const char* name, const char* result = "Messages/Batch/CompleteProcessing")
{
    const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(name));
    document->GetSummary()->m_name = name;
    BfPostEvent(document, BF_NOTIFY_DOCUMENT_LOADED);
    BfPostEvent(document, BF_NOTIFY_PROGRESS_LOG, BfMakeData(BfFormatString(result, name)));
    BfPostEvent(document, BF_NOTIFY_FILE_SAVED);
}

bool ShowsText(const QWidget& window, const QString& text)
{
    for (const QLabel* label : window.findChildren<QLabel*>())
        if (label->text() == text)
            return true;
    return false;
}

} // namespace

TEST_F(ProgressDialogThreads, EndWithTheSave)
{
    const XpSharedPtr<BfDocument> document = OpenPicture();
    {
        ProgressDialogController progress(ProgressJob::Save);
        progress._setDocument(document);
        ASSERT_EQ(Export(document), XpOK);
        progress.exec();
        EXPECT_FALSE(progress._isAborted());
        EXPECT_TRUE(XpIsFile(m_folder / "b.jpg"));
    }
    // The dialog also ends when the save was over before it opened.
    ASSERT_EQ(Export(document), XpOK);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    ProgressDialogController progress(ProgressJob::Save);
    progress._setDocument(document);
    progress.exec();
    EXPECT_EQ(document->GetWriter()->Wait(), XpOK);
    document->SetWriter({});
}

TEST_F(ProgressDialogThreads, LetTheUserReadWhatBecameOfABatch)
{
    ProgressDialogController progress(ProgressJob::SaveSeveral, 2);
    WhenOpen([](QDialog& dialog) {
        const QListWidget& log = *dialog.findChild<QListWidget*>();
        PostFile("a.PNX");
        EXPECT_TRUE(WaitWithWindows([&] { return ShowsText(dialog, "2 of 2"); }));
        EXPECT_TRUE(ShowsText(dialog, "Developing a.PNX"));
        PostFile("b.PNX");
        BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
        EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(dialog) == QStringList("Close"); }));
        EXPECT_EQ(log.count(), 2);
        EXPECT_EQ(log.item(1)->text(), "b.PNX is saved");
        Press(dialog, "Close");
    });
    progress.exec();
    EXPECT_FALSE(progress._isAborted());
}

TEST_F(ProgressDialogThreads, NameThePictureThatIsDevelopedForPrinting)
{
    ProgressDialogController progress(ProgressJob::PrintSeveral, 2);
    WhenOpen([](QDialog& dialog) {
        BfPostEvent({}, BF_NOTIFY_PRINT_ITEM_STARTED, BfMakeData(XpString("a.PNX")));
        EXPECT_TRUE(WaitWithWindows([&] { return ShowsText(dialog, "Developing a.PNX"); }));
        BfPostEvent({}, BF_NOTIFY_PRINT_FINISHED);
    });
    progress.exec();
}

TEST_F(ProgressDialogThreads, StayUntilStoppedWorkHasEnded)
{
    ProgressDialogController progress(ProgressJob::SaveSeveral, 2);
    WhenOpen([](QDialog& dialog) {
        QTest::keyClick(&dialog, Qt::Key_Escape);
        EXPECT_EQ(GetButtonTexts(dialog), QStringList("Stopping…"));
        QTest::qWait(20);
        EXPECT_TRUE(dialog.isVisible());
        BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
    });
    progress.exec();
    EXPECT_TRUE(progress._isAborted());
}

TEST_F(ProgressDialogThreads, LeaveTheKeyboardWhileSettingsArePastedIntoOnePicture)
{
    ProgressDialogController progress(ProgressJob::ApplySettings);
    QTimer::singleShot(0, [] {
        EXPECT_FALSE(QApplication::activeModalWidget());
        BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
    });
    progress.exec();
}

TEST_F(ProgressDialogThreads, CountWhatAStoppedBatchHasSaved)
{
    ProgressDialogController progress(ProgressJob::SaveSeveral, 4);
    WhenOpen([](QDialog& dialog) {
        PostFile("a.PNX");
        EXPECT_TRUE(WaitWithWindows([&] { return ShowsText(dialog, "2 of 4"); }));
        dialog.reject();
        for (const char* name : {"b.PNX", "c.PNX", "d.PNX"})
            PostFile(name, "Messages/Batch/SkipProcessing");
        BfPostEvent({}, BF_NOTIFY_PROGRESS_LOG, BfMakeData(BfGetString("Messages/Batch/BatchStopped")));
        BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
        EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(dialog) == QStringList("Close"); }));
        EXPECT_TRUE(ShowsText(dialog, "1 of 4"));
        Press(dialog, "Close");
    });
    progress.exec();
}

TEST_F(ProgressDialogThreads, LeaveAnErrorOnTheScreen)
{
    ProgressDialogController progress(ProgressJob::ApplySettings, 2);
    int answer = 0;
    WhenOpen([&](QDialog&) {
        WhenOpen([&](QDialog& message) {
            EXPECT_NE(message.parentWidget(), &progress) << "some desktops would close it with its parent";
            BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
            QTest::qWait(50);
            EXPECT_TRUE(message.isVisible());
            message.reject();
        });
        answer = MessageDialogController("Text", BF_PROMPT_OK)._doModal();
    });
    progress.exec();
    EXPECT_EQ(answer, BF_PROMPT_OK);
}

TEST_F(ProgressDialogThreads, StartWorkThatWaitsForThem)
{
    const std::unique_ptr<BcMoveFiles, decltype(&ReleaseViewPeer)> worker(new BcMoveFiles, &ReleaseViewPeer);
    bcMoveFileParameters job;
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        job.filePathList.push_back(m_folder.Write(name, "picture"));

    // Once is enough: the machine may be busy.
    int count = 0;
    EXPECT_TRUE(WaitFor([&] {
        job.dstFolder = m_folder / std::to_string(++count).c_str();
        EXPECT_EQ(XpMakeDirectory(job.dstFolder), XpOK);
        const auto start = std::chrono::steady_clock::now();
        ProgressDialogController progress(ProgressJob::CopyFiles, 3);
        EXPECT_EQ(worker->CopyFiles(job), XpOK);
        progress.exec();
        EXPECT_TRUE(XpIsFile(job.dstFolder + "/c.jpg"));
        return std::chrono::steady_clock::now() - start < std::chrono::seconds(2);
    }));
}
