#include "BfViewProgress.h"

#include "BfDocument.h"
#include "EventLog.h"
#include "Window.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Progress : public testing::Test
{
protected:
    Progress()
    {
        m_dialog->SetOperationCode(BF_COMMAND_SAVE);
        m_dialog->SetDocument(m_document);
    }

    bool Send(bfNotificationCode code) { return Send(MakeEvent(code, m_document)); }
    // Whether it is handled.
    bool Send(const XpSharedPtr<BfNotification>& notification)
    {
        m_dialog->Update(notification);
        return notification->IsHandled();
    }
    bool SendProgress(bfNotificationCode code, int percent, const XpSharedPtr<BfDocument>& document)
    {
        const auto progress = std::make_shared<BfNotificationProgress>(document, code, nullptr);
        progress->SetValue(percent);
        return Send(progress);
    }

    const XpSharedPtr<BfDocument> m_document =
        BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    Window<BfViewProgress> m_dialog;
};

} // namespace

TEST_F(Progress, AddsUpStagesAndPasses)
{
    m_dialog->SetProgressPattern(
        {{BF_COMMAND_OPEN, BF_NOTIFY_IMAGE_UPDATED, 1}, {BF_COMMAND_SAVE, BF_NOTIFY_FILE_SAVED, 3}});
    m_dialog->SetLoopCount(2);
    m_dialog->StartProgress();
    EXPECT_EQ(m_dialog->GetStageLabel(m_dialog->GetStage()), BF_COMMAND_OPEN);
    EXPECT_EQ(m_dialog->GetStageLabel(-1), -1);
    EXPECT_EQ(m_dialog->GetStageLabel(2), -1);

    EXPECT_TRUE(Send(BF_NOTIFY_IMAGE_UPDATED));
    EXPECT_EQ(m_dialog->GetProgress(), 12.5);
    EXPECT_TRUE(SendProgress(BF_COMMAND_SAVE, 50, m_document));
    EXPECT_EQ(m_dialog->GetProgress(), 31.25);
    EXPECT_TRUE(SendProgress(BF_COMMAND_SAVE, 44, m_document)); // from a slower thread
    EXPECT_EQ(m_dialog->GetProgress(), 31.25);
    EXPECT_TRUE(SendProgress(BF_COMMAND_OPEN, 99, m_document));
    EXPECT_FALSE(SendProgress(BF_COMMAND_SAVE, 99, nullptr));
    EXPECT_EQ(m_dialog->GetProgress(), 31.25);
    EXPECT_TRUE(Send(BF_NOTIFY_FILE_SAVED));
    EXPECT_EQ(m_dialog->GetProgress(), 50);
    EXPECT_THAT(m_dialog.TakeCalls(),
                ElementsAre(BF_NOTIFY_PROGRESS_STEP, 0, 0, BF_NOTIFY_PROGRESS_PASS_DONE));

    EXPECT_TRUE(Send(BF_NOTIFY_FILE_SAVED)); // without the first stage
    EXPECT_EQ(m_dialog->GetProgress(), 100);
    SendProgress(BF_COMMAND_OPEN, 10, m_document);
    EXPECT_EQ(m_dialog->GetProgress(), 100);
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(BF_NOTIFY_PROGRESS_FINISHED));
}

TEST_F(Progress, TellsThatASaveFailed)
{
    m_dialog->SetProgressPattern({{BF_COMMAND_SAVE, BF_NOTIFY_FILE_SAVED, 1}});
    m_dialog->StartProgress();
    EXPECT_FALSE(Send(std::make_shared<BfNotificationWarning>(m_document, BF_COMMAND_SAVE, nullptr)));
    EXPECT_FALSE(Send(std::make_shared<BfNotificationError>(m_document, BF_COMMAND_PRINT, nullptr)));
    EXPECT_FALSE(m_dialog->HasError());
    // The application still shows the prompt.
    EXPECT_FALSE(Send(std::make_shared<BfNotificationError>(m_document, BF_COMMAND_SAVE, nullptr)));
    EXPECT_TRUE(m_dialog->HasError());
    EXPECT_TRUE(Send(BF_NOTIFY_SAVE_FINISHED));
    EXPECT_THAT(m_dialog.TakeCalls(),
                ElementsAre(BF_NOTIFY_PROGRESS_WARNING, BF_NOTIFY_PROGRESS_ERROR, BF_NOTIFY_SAVE_FINISHED));
}

TEST_F(Progress, StaysWithTheDocumentThatIsSaved)
{
    m_dialog->StartProgress();
    // Another tab, which was saved before this one, tells of its end a little later.
    const auto other = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/other.PNX"));
    for (const bfNotificationCode code : {BF_NOTIFY_DOCUMENT_LOADED, BF_NOTIFY_DOCUMENT_CLOSED})
        Send(MakeEvent(code, other));
    EXPECT_EQ(m_dialog->GetDocument(), m_document) << "or the user can't stop it";
}

TEST_F(Progress, FollowsTheFilesOfABatch)
{
    m_dialog->SetDocument({});
    m_dialog->SetProgressPattern({{BF_COMMAND_SAVE, BF_NOTIFY_FILE_SAVED, 1}});
    m_dialog->SetLoopCount(2);
    m_dialog->StartBatch();
    Send(BF_NOTIFY_DOCUMENT_LOADED);
    SendProgress(BF_COMMAND_SAVE, 50, m_document);
    EXPECT_EQ(m_dialog->GetProgress(), 25);
    Send(BF_NOTIFY_FILE_SAVED);
    const auto next = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/next.PNX"));
    Send(MakeEvent(BF_NOTIFY_DOCUMENT_LOADED, next));
    Send(MakeEvent(BF_NOTIFY_PROGRESS_PASS_COMPLETE, next)); // left out
    EXPECT_EQ(m_dialog->GetProgress(), 100);
    Send(MakeEvent(BF_NOTIFY_BATCH_COMPLETE));
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(BF_NOTIFY_DOCUMENT_LOADED, 0, BF_NOTIFY_PROGRESS_PASS_DONE,
                                                  BF_NOTIFY_DOCUMENT_LOADED, BF_NOTIFY_PROGRESS_FINISHED,
                                                  BF_NOTIFY_BATCH_COMPLETE));
}

TEST_F(Progress, FollowsMovedFilesAndPrintedPictures)
{
    m_dialog->SetDocument({});
    m_dialog->SetProgressPattern({{BF_COMMAND_MOVE_FILES, BF_NOTIFY_MOVE_FILES_FINISHED, 1}});
    m_dialog->SetLoopCount(4);
    m_dialog->StartMovingFiles();
    for (const bfNotificationCode code : {BF_NOTIFY_MOVE_FILES_STARTED, BF_NOTIFY_PROGRESS_STEP_DONE,
                                          BF_NOTIFY_MOVE_FILES_FINISHED, BF_NOTIFY_PROGRESS_END})
        Send(MakeEvent(code));
    EXPECT_EQ(m_dialog->GetProgress(), 25);
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(BF_NOTIFY_MOVE_FILES_STARTED, BF_NOTIFY_PROGRESS_PASS_DONE,
                                                  BF_NOTIFY_PROGRESS_END));

    m_dialog->SetProgressPattern({{BF_NOTIFY_PRINT_RENDERING_PROGRESS, BF_NOTIFY_PRINT_PROGRESS, 10}});
    m_dialog->StartPluralPrint();
    SendProgress(BF_NOTIFY_PRINT_RENDERING_PROGRESS, 100, nullptr);
    EXPECT_EQ(m_dialog->GetProgress(), 50);
    SendProgress(BF_NOTIFY_PRINT_PROGRESS, 0, nullptr);
    EXPECT_EQ(m_dialog->GetProgress(), 50);
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(0, BF_NOTIFY_PRINT_PROGRESS));
}

TEST_F(Progress, EndsThePrintOfOnePictureWithItsDevelopment)
{
    m_dialog->StartProgress(); // without any stage
    SendProgress(BF_NOTIFY_PRINT_RENDERING_PROGRESS, 99, nullptr);
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(0));
    SendProgress(BF_NOTIFY_PRINT_RENDERING_PROGRESS, 100, nullptr);
    EXPECT_THAT(m_dialog.TakeCalls(), ElementsAre(0, BF_NOTIFY_PRINT_FINISHED));
}

TEST(ProgressThreads, TellTheWorkersToBeginAndToStop)
{
    EventLog log;
    BfNotificationManager notifications;
    notifications.AddObserver(&log);
    Window<BfViewProgress> dialog;
    dialog->SetOperationCode(BF_COMMAND_MOVE_FILES);
    dialog->StartMovingFiles();
    EXPECT_THAT(log.TakeCodes(), ElementsAre(BF_NOTIFY_PROGRESS_START));
    dialog->Abort();
    dialog->Abort();
    EXPECT_TRUE(dialog->IsAborted());
    const auto events = log.Take();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0]->GetCode(), BF_NOTIFY_PROGRESS_ABORT);
    EXPECT_EQ(*events[0]->GetValueOf<bfNotificationCode>(), BF_COMMAND_MOVE_FILES);
}
