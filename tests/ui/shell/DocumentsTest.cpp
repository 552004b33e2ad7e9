#include "Program.h"

#include "BfApplication.h"
#include "BfConfiguration.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfExportParameters.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BmEditView.h"
#include "BmTabSlipView.h"
#include "BmWidgetView.h"
#include "CBcThumbnailPropertyLoader.h"
#include "EditCommands.h"
#include "EventLog.h"
#include "FileSteps.h"
#include "IconButton.h"
#include "Labels.h"
#include "MainThread.h"
#include "NumberField.h"
#include "OpenDialog.h"
#include "PaletteRow.h"
#include "PictureFile.h"
#include "ProgressDialogController.h"
#include "SendToApplication.h"
#include "SingleInstance.h"
#include "SlowWork.h"
#include "WaitWithWindows.h"
#include "XpFileQueries.h"
#include "XpImageIo.h"
#include "XpPathText.h"

#include <QContextMenuEvent>
#include <QDropEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMimeData>
#include <QScrollBar>
#include <QUrl>
#include <QWindow>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <linux/magic.h>
#include <semaphore>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

namespace {

// Makes each volume look like a memory card, where files have no numbers.
std::atomic<bool> isMemoryCard = false;

using Documents = Program;

// Two edited pictures, of which the second is shown.
class EditedDocuments : public Program
{
protected:
    EditedDocuments()
    {
        Start({ToQString(stored), ToQString(live)});
        SetExposure(30);
        Files().Choose(File(1));
        SetExposure(60);
    }

    const XpString live = MakeRawFile("live.PNX");
    const XpString stored = MakeRawFile("stored.PNX");
};

// A picture with an exposure of 0.1 EV, and the field in which the user types another one.
class TypedNumbers : public Program
{
protected:
    TypedNumbers()
    {
        m_parts.makeSidePanel = BmMakeParts().makeSidePanel;
        Start({ToQString(MakeRawFile("a.PNX")), ToQString(MakeRawFile("b.PNX"))});
        const auto rows = BmGetWindow().findChildren<PaletteRow*>();
        m_row = *std::ranges::find(rows, int{BF_COMMAND_DEVELOP_EXPOSURE}, &PaletteRow::GetTag);
        qobject_cast<BmWidgetView*>(m_row->parentWidget()->parentWidget())->closePanel(); // opens it
        Show(30);
        BfGetDocumentController()->ClearHistory(BmDocumentController::current_doc()); // as if it was saved
    }

    // Sets the exposure, and waits for the palettes, which hear of another picture a little later.
    void Show(int exposure) const
    {
        SetExposure(exposure);
        WaitFor([&] { return m_row->GetValue() == exposure; });
    }
    void Type(const char* text) const
    {
        // Work that takes long opens a window. Without a desktop nobody gives the keyboard back after it.
        BmGetWindow().activateWindow();
        WaitFor([] { return BmGetWindow().isActiveWindow(); });
        m_row->field->setFocus();
        m_row->field->selectAll();
        QTest::keyClicks(m_row->field, text);
    }
    static void Run(BmCommand command)
    {
        QAction& action = *BmApplication::Get().GetCommandAction(command);
        WaitFor([&] { return action.isEnabled(); });
        action.trigger();
    }

    PaletteRow* m_row = nullptr;
};

} // namespace

extern "C" int statfs(const char* path, struct statfs* volume) noexcept
{
    const int result = int(syscall(SYS_statfs, path, volume));
    if (isMemoryCard)
        volume->f_type = MSDOS_SUPER_MAGIC;
    return result;
}

namespace {

TEST_F(TypedNumbers, AreSaved)
{
    Type("1");
    Run(BmCommand::Save);
    EXPECT_EQ(GetExposure(), 300);
    EXPECT_FALSE(BmDocumentController::current_doc()->GetCommandHistory()->IsEdited());
    EXPECT_TRUE(Files().Close(File(0)));
    Files().OpenFiles({ToQString(m_folder / "a.PNX")});
    EXPECT_EQ(GetExposure(), 300);
}

TEST_F(TypedNumbers, AreUndone)
{
    Type("1");
    Run(BmCommand::Undo);
    EXPECT_EQ(GetExposure(), 30);
    BmGetWindow().setFocus();
    EXPECT_EQ(GetExposure(), 30);
    EXPECT_TRUE(BmDocumentController::current_doc()->GetCommandHistory()->CanRedo());
}

TEST_F(TypedNumbers, BelongToTheirPicture)
{
    Type("1");
    Files().Choose(File(1));
    EXPECT_EQ(GetExposure(), 0);
    Files().Choose(File(0));
    EXPECT_EQ(GetExposure(), 300);
    Show(150);
    Type("2");
    QTest::keyClick(m_row->field, Qt::Key_Escape);
    EXPECT_EQ(GetExposure(), 150);
    Type("2");
    m_answers = {"Cancel"};
    EXPECT_FALSE(Files().CloseAll());
    EXPECT_EQ(GetExposure(), 600);
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().CloseAll());
}

// A click on a button beside the field leaves the focus in the field.
TEST_F(TypedNumbers, AreTakenByAClickElsewhere)
{
    Type("1");
    QTest::mouseClick(m_row->plus, Qt::LeftButton);
    EXPECT_EQ(GetExposure(), 400);
}

TEST_F(Documents, KeepTheirEditsWhileAnotherTabIsShown)
{
    const XpString a = MakeRawFile("a.PNX");
    const XpString b = MakeRawFile("b.PNX");
    const std::string before = ReadWholeFile(a);
    Start({ToQString(a), ToQString(b)});
    EXPECT_EQ(BfGetViewMode(), BF_VIEW_MODE_EDIT);
    EXPECT_EQ(Files().GetChosen(), File(0));
    SetExposure(60);

    Files().Choose(File(1));
    EXPECT_EQ(GetExposure(), 0);
    EXPECT_TRUE(File(0)->m_bModified);
    Files().Choose(File(0));
    EXPECT_EQ(GetExposure(), 60);
    QAction& undo = *BmApplication::Get().GetCommandAction(BmCommand::Undo);
    WaitFor([&] { return undo.isEnabled() && undo.text().contains("Exposure"); });
    undo.trigger();
    EXPECT_EQ(GetExposure(), 0);
    WaitFor([] { return !File(0)->m_bModified; });
    SetExposure(30);
    WaitFor([] { return File(0)->m_bModified; });
    EditCommands::Undo(0);
    Files().Choose(File(1)); // at once
    EXPECT_FALSE(File(0)->m_bModified);
    EXPECT_EQ(ReadWholeFile(a), before);
}

TEST_F(EditedDocuments, AskBeforeTheirEditsAreLost)
{
    m_answers = {"Cancel", "Cancel"};
    EXPECT_FALSE(Files().Close(File(1)));
    EXPECT_FALSE(Files().CloseAll());
    EXPECT_EQ(GetExposure(), 60);
    m_answers = {"Save all"};
    EXPECT_TRUE(Files().CloseAll());
    EXPECT_TRUE(Files().GetFiles().empty());
    EXPECT_EQ(BfGetViewMode(), BF_VIEW_MODE_THUMBNAIL);

    Files().OpenFiles({ToQString(stored), ToQString(live)});
    EXPECT_EQ(GetExposure(), 30);
    SetExposure(90);
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().Close(File(0)));
    EXPECT_EQ(GetExposure(), 60) << "the other one is shown, as it was saved";
    Files().OpenFiles({ToQString(stored)});
    EXPECT_EQ(GetExposure(), 30);
}

// The user may already type in another program, from which a second window would take the keys.
TEST_F(EditedDocuments, AreSavedWithOneWindow)
{
    int count = 0;
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &BmGetWindow(),
                     [&](const QWindow* window) { count += window && window->title() == "Saving"; });
    m_answers = {"Save all"};
    EXPECT_TRUE(Files().CloseAll());
    EXPECT_EQ(count, 1);
}

// What is written before the stop counts as saved.
TEST_F(EditedDocuments, StayOpenWhenTheUserStopsTheirSaves)
{
    const XpString before = XpGetFileState(stored);
    bool isStopped = false; // on a busy machine, the save may have ended before
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        auto* const progress = qobject_cast<ProgressDialogController*>(QApplication::activeModalWidget());
        if (isStopped || !progress || progress->HasEnded() || XpGetFileState(stored) == before)
            return;
        isStopped = true;
        progress->reject();
    });
    user.start(0);
    m_answers = {"Save all"};
    const bool isClosed = Files().CloseAll();
    EXPECT_EQ(isClosed, !isStopped);
    EXPECT_FALSE(IsOpen(stored));
    EXPECT_EQ(IsOpen(live), isStopped);
    user.stop();
    m_answers = isStopped ? QStringList("Don’t save") : QStringList();
    EXPECT_TRUE(Files().CloseAll());
}

// Until all programs have agreed, the session may go on.
TEST_F(Documents, StayOpenWhenTheSessionIsAboutToEnd)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    SetExposure(60);
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().SaveEdits());
    EXPECT_EQ(GetExposure(), 60);
    m_answers = {"Save"};
    EXPECT_TRUE(Files().SaveEdits());
    EXPECT_EQ(GetExposure(), 60);
    EXPECT_TRUE(Files().SaveEdits()) << "there is nothing to ask for";
}

// The file is written, but the save still waits for its dialog, and hasn't told the tab yet.
TEST_F(Documents, AreSavedWhenTheSessionEndsTooLateToStopThat)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    SetExposure(60);
    m_answers = {"Cancel"};
    const XpString before = XpGetFileState(path);
    QTimer session;
    QObject::connect(&session, &QTimer::timeout, [&] {
        if (XpGetFileState(path) == before)
            return;
        session.stop();
        ProgressDialogController::StopRunning();
        EXPECT_TRUE(Files().SaveEdits());
    });
    session.start(0);
    Files().Save();
    WaitFor([&] { return !session.isActive(); });
    EXPECT_FALSE(File(0)->m_bModified);
    (void)PassingEventLog()->Take(); // or the stop might reach the next save
    SetExposure(90);
    Files().Save();
    EXPECT_FALSE(File(0)->m_commandHistory.IsEdited());
    EXPECT_EQ(m_answers.size(), 1) << "asks about its own changes";
    m_answers.clear();
}

// The end of the session stops the other save first, and then saves the pictures itself if the user wants
// that.
TEST_F(Documents, AreSavedWhenTheSessionEndsDuringAnotherSave)
{
    m_parts.askForTarget = [&](const auto&, bool, QWidget*, const auto& save) {
        BmSaveTarget copy;
        copy.path = m_folder / "copy.JPG";
        copy.parameters.SetType(BF_FILE_KIND_JPEG);
        save(copy);
    };
    BfExportParameters editor;
    editor.SetPath(
        m_folder.Write("editor.desktop", "[Desktop Entry]\nType=Application\nName=A\nExec=true %F\n"));
    Start({ToQString(MakeRawFile("a.PNX"))});
    BfGetConfiguration()->SetExportDirPath(m_folder.GetPath());
    const std::function<void()> saves[] = {
        [] { Files().Save(); },
        [] { Files().GetDocument().Export(); },
        [&] { SendToApplication(BmDocumentController::current_doc(), editor, nullptr); },
    };
    int exposure = 0;
    for (const auto& save : saves) {
        QTimer session;
        QObject::connect(&session, &QTimer::timeout, [&] {
            if (!qobject_cast<ProgressDialogController*>(QApplication::activeModalWidget()))
                return;
            session.stop();
            ProgressDialogController::StopRunning();
            (void)PassingEventLog()->Take(); // or the stop might reach the next save
            m_answers = {"Save"};
            EXPECT_TRUE(Files().SaveEdits());
            m_answers.clear(); // the stop may have come too late
        });
        session.start(0);
        while (session.isActive()) { // a busy machine may have ended the save before
            SetExposure(exposure += 10);
            save();
        }
        EXPECT_FALSE(File(0)->m_commandHistory.IsEdited());
    }
}

TEST_F(Documents, AreSavedWhenTheSessionEndsWhileTheyAreOpened)
{
    const XpString path = MakeRawFile("a.PNX");
    const XpString other = MakeRawFile("b.PNX");
    Start({ToQString(path), ToQString(other)});
    for (const bool isRead : {false, true}) { // or the disk is still asked whether the file has changed
        SetExposure(isRead ? 60 : 30);
        Files().OpenFiles({ToQString(other)});
        bool isEnding = true;
        BfSetSlowWork([&](const XpString& text, const std::function<void()>& work) {
            if (isEnding && isRead == !BmDocumentController::current_doc()) {
                isEnding = false;
                m_answers = {"Save"};
                EXPECT_TRUE(Files().SaveEdits());
            }
            RunSlowWork(text, work);
        });
        Files().Choose(BfGetDocumentManager()->FindSummary(path));
        BfSetSlowWork(RunSlowWork);
        EXPECT_FALSE(IsOpen(path));
        EXPECT_EQ(BmGetWindow().findChild<BmTabSlipView*>()->count(), 1);
        EXPECT_EQ(BmDocumentController::current_doc()->GetSourcePath(), other);
        Files().OpenFiles({ToQString(path)});
        EXPECT_EQ(GetExposure(), isRead ? 60 : 30);
    }
}

// A slow disk may still keep the program busy with the picture that was being opened.
TEST_F(Documents, CanBeChosenWhenTheSessionGoesOnAfterAll)
{
    const XpString path = MakeRawFile("a.PNX");
    const XpString other = MakeRawFile("b.PNX");
    const XpString third = MakeRawFile("c.PNX");
    Start({ToQString(path), ToQString(other), ToQString(third)});
    const struct
    {
        const char* name;
        bool isSaved;
        std::function<void()> before; // the end of the session
        std::function<void()> after;
        XpString shown;
    } cases[] = {
        {"not saved", false, {}, {}, path},
        {"not saved, left", false, {}, [] { Files().Choose(File(2)); }, third},
        {"closed", true, [] { Files().Close(File(0)); }, {}, other},
        {"left", true, {}, [] { Files().Choose(File(1)); }, third},
    };
    int exposure = 0;
    for (const auto& end : cases) {
        SCOPED_TRACE(end.name);
        Files().OpenFiles({ToQString(path)});
        SetExposure(exposure += 10);
        Files().OpenFiles({ToQString(other)});
        bool isEnding = true;
        BfSetSlowWork([&](const XpString& text, const std::function<void()>& work) {
            if (isEnding && !BmDocumentController::current_doc()) {
                isEnding = false;
                if (end.before)
                    end.before();
                std::filesystem::last_write_time(path.c_str(), {}); // there is a question about that
                m_answers = {"Save", end.isSaved ? "Replace" : "Cancel"};
                EXPECT_EQ(Files().SaveEdits(), end.isSaved);
                m_answers = {"Cancel"}; // nobody asks again
                if (end.after)
                    end.after();
            }
            RunSlowWork(text, work);
        });
        Files().Choose(BfGetDocumentManager()->FindSummary(path));
        BfSetSlowWork(RunSlowWork);
        EXPECT_EQ(m_answers, QStringList("Cancel"));
        m_answers.clear();
        EXPECT_EQ(IsOpen(path), !end.isSaved);
        EXPECT_EQ(Files().GetChosen()->m_sourcePath, end.shown);
        ASSERT_TRUE(BmDocumentController::current_doc());
        EXPECT_EQ(BmDocumentController::current_doc()->GetSourcePath(), end.shown);
        EXPECT_EQ(GetExposure(), end.shown == path ? exposure : 0);
    }
}

// The program asks even while a dialog is open, and in that a menu which somebody waits for.
TEST_F(Documents, AskBeforeTheDesktopEndsTheProgram)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    SetExposure(60);
    QDialog dialog;
    QScrollBar scrollBar(&dialog);
    m_answers = {"Cancel"};
    WhenOpen([&](QDialog&) {
        QTimer::singleShot(0, [] { QCoreApplication::postEvent(qApp, new QEvent(QEvent::Quit)); });
        QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {}, scrollBar.mapToGlobal(QPoint()));
        QApplication::sendEvent(&scrollBar, &rightClick);
    });
    EXPECT_EQ(dialog.exec(), QDialog::Rejected);
    WaitFor([&] { return m_answers.isEmpty(); });
    EXPECT_EQ(GetExposure(), 60);
}

// The batch ends first. When the user stays after all, what it has left out can still be read.
TEST_F(Documents, AskAfterABatchHasStopped)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    SetExposure(60);
    ProgressDialogController batch(ProgressJob::SaveSeveral, 2);
    m_answers = {"Cancel"};
    WhenOpen([&](QDialog&) {
        QCoreApplication::postEvent(qApp, new QEvent(QEvent::Quit));
        WaitFor([&] { return batch._isAborted(); });
        EXPECT_EQ(m_answers.size(), 1);
        BfPostEvent({}, BF_NOTIFY_PROGRESS_LOG,
                    BfMakeData(BfFormatString("Messages/Batch/SkipProcessing", "b.PNX")));
        BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
        WaitFor([&] { return m_answers.isEmpty() && QApplication::activeModalWidget() == &batch; });
        EXPECT_EQ(batch.findChild<QListWidget*>()->count(), 1);
        m_answers = {"Close"};
    });
    batch.exec();
    QTest::qWait(20);
    EXPECT_FALSE(QApplication::activeModalWidget()) << "asks again";
    EXPECT_EQ(GetExposure(), 60);
}

// The work goes on behind the question, and closes that when it has ended.
TEST_F(Documents, AskBeforeTheEndOfTheSessionStopsWork)
{
    Start({});
    const struct
    {
        const char* name;
        QStringList answers;
        bool mayEnd;
        bool isComplete;
    } cases[] = {
        {"kept", {"Cancel"}, false, true},
        {"stopped", {"Stop"}, true, false},
        {"ended meanwhile", {}, true, true},
    };
    for (const auto& end : cases) {
        SCOPED_TRACE(end.name);
        std::counting_semaphore mayGoOn(0);
        WhenOpen([&](QDialog& work) {
            WhenOpen([&](QDialog& question) {
                if (end.mayEnd)
                    mayGoOn.release();
                EXPECT_NE(&question, &work) << "nobody asks";
                EXPECT_FALSE(m_controller->SettleSession()) << "asks twice";
                m_answers = end.answers;
                if (!end.answers.isEmpty())
                    return;
                WhenOpen([&](QDialog& message) {
                    WaitFor([&] { return !work.isVisible(); });
                    EXPECT_TRUE(question.isVisible()) << "some desktops would close the message with it";
                    message.accept();
                });
                (void)ShowMessageDialog(BF_PROMPT_OK, "What the work has left out");
            });
            EXPECT_EQ(m_controller->SettleSession(), end.mayEnd);
            EXPECT_EQ(work.isVisible(), !end.mayEnd);
            mayGoOn.release();
        });
        const size_t count = end.isComplete ? 20 : 10000;
        const size_t doneCount = RunFileSteps("Work", count, [&](size_t i) {
            if (i == 0)
                mayGoOn.acquire();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        });
        EXPECT_EQ(doneCount == count, end.isComplete);
    }
}

// Whether a picture is being read or saved. The window with the progress stays open for all of them.
TEST_F(Documents, AskBeforeTheEndOfTheSessionLeavesOutPicturesToSend)
{
    Start({});
    BfExportParameters editor;
    editor.SetPath(
        m_folder.Write("editor.desktop", "[Desktop Entry]\nType=Application\nName=A\nExec=true %F\n"));
    const std::vector<XpChosenFile> pictures = {MakeRawFile("a.PNX"), MakeRawFile("b.PNX"),
                                                MakeRawFile("c.PNX")};
    for (const auto& [name, isSaving, mayEnd] :
         {std::tuple("read", false, true), {"saved", true, true}, {"all", true, false}}) {
        const XpString copies = m_folder / name;
        std::filesystem::create_directory(copies.c_str());
        BfGetConfiguration()->SetExportDirPath(copies);
        QTimer session;
        QObject::connect(&session, &QTimer::timeout, [&] {
            const auto* const work =
                qobject_cast<ProgressDialogController*>(QApplication::activeModalWidget());
            if (!work || (isSaving && std::filesystem::is_empty(copies.c_str())))
                return;
            session.stop();
            WhenOpen([&](QDialog& question) {
                QTest::qWait(200); // the picture is done meanwhile
                EXPECT_TRUE(question.isVisible() && work->isVisible());
                Press(question, mayEnd ? "Stop" : "Cancel");
            });
            EXPECT_EQ(m_controller->SettleSession(), mayEnd);
        });
        session.start(0);
        SendToApplication(pictures, editor, nullptr);
        const auto files = std::filesystem::directory_iterator(copies.c_str());
        const auto count = size_t(std::distance(begin(files), end(files)));
        EXPECT_EQ(count < pictures.size(), mayEnd);
    }
}

// A slow disk is still being read: without the window, the program would seem to be free.
TEST_F(Documents, ShowThatASaveIsBeingStoppedWhileTheUserQuits)
{
    Start({});
    BfGetApplication()->SetClosingForQuit(true);
    ProgressDialogController progress(ProgressJob::Save, 2);
    progress.show();
    progress.reject();
    QTest::qWait(100);
    EXPECT_TRUE(progress.isVisible());
    BfGetApplication()->SetClosingForQuit(false);
}

// The window of the batch stays open for the user to read.
TEST_F(Documents, LetTheSessionEndWithABatch)
{
    Start({});
    ProgressDialogController batch(ProgressJob::SaveSeveral, 2);
    WhenOpen([&](QDialog&) {
        WhenOpen([](QDialog&) { BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE); });
        EXPECT_TRUE(m_controller->SettleSession());
        m_answers = {"Close"};
    });
    batch.exec();
    EXPECT_FALSE(batch._isAborted());
}

TEST_F(EditedDocuments, KeepWhatCouldNotBeSaved)
{
    // A raw file can't be written anew without the old one.
    std::filesystem::remove(live.c_str());
    std::filesystem::remove(stored.c_str());

    m_answers = {"OK"};
    Files().Save();
    EXPECT_TRUE(File(1)->m_commandHistory.IsEdited());
    m_answers << "Save"
              << "OK";
    EXPECT_FALSE(Files().Close(File(1)));
    m_answers << "Save all"
              << "OK";
    m_controller->terminate();
    EXPECT_EQ(Files().GetFiles().size(), 2u);
    EXPECT_EQ(GetExposure(), 60);

    // A file is only missed when its tab is shown. The edits wait for it.
    m_answers << "OK";
    Files().Choose(File(0));
    EXPECT_FALSE(Files().GetFault().IsEmpty());
    EXPECT_EQ(Files().GetChosen(), File(0));
    MakeRawFile("stored.PNX");
    Files().LookForChanges(); // the user comes back to the window
    WaitFor([] { return BmDocumentController::current_doc() != nullptr; });
    EXPECT_TRUE(Files().GetFault().IsEmpty());
    EXPECT_EQ(GetExposure(), 30);
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().CloseAll());
}

TEST_F(Documents, TakeNoticeOfOtherPrograms)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    const auto brightness = [] {
        const XpSharedPtr<BfDocument> document = BmDocumentController::current_doc();
        document->WaitForFullRendering();
        return document->GetImage(0)
            ->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)
            ->GetXpPixmap()
            ->Row(24)[100];
    };
    const int before = brightness();
    Files().LookForChanges();
    EXPECT_EQ(brightness(), before);
    std::filesystem::remove(path.c_str());
    MakeRawFile("a.PNX", 6000);
    emit qApp->applicationStateChanged(Qt::ApplicationActive); // the user comes back by a floating palette
    WaitFor([&] { return brightness() > before; });

    SetExposure(60);
    std::filesystem::remove(path.c_str());
    const std::string theirs = ReadWholeFile(MakeRawFile("a.PNX", 4000));
    Files().LookForChanges();
    EXPECT_EQ(GetExposure(), 60) << "what the user has done stays";
    m_answers = {"OK"}; // nobody asks whether to replace it: the samples are those of another picture
    Files().Save();
    WaitFor([&] { return m_answers.isEmpty(); });
    EXPECT_EQ(ReadWholeFile(path), theirs);
    EXPECT_TRUE(File(0)->m_commandHistory.IsEdited());
    std::filesystem::remove(path.c_str());
    const std::string original = ReadWholeFile(MakeRawFile("a.PNX", 6000));
    m_answers = {"Cancel"};
    Files().Save();
    EXPECT_EQ(ReadWholeFile(path), original);
    m_answers = {"Replace"};
    Files().Save();
    EXPECT_NE(ReadWholeFile(path), original);
    EXPECT_FALSE(File(0)->m_commandHistory.IsEdited());
}

TEST_F(Documents, StayWithTheirVersionWhenOtherProgramsChangeTheirFiles)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path), ToQString(MakeRawFile("b.PNX"))});
    const BfVersionStack& versions = File(0)->m_versionStack;
    const xpint32 chosen = 1 - versions.GetCurrentId();
    BfGetDocumentController()->EditVersion(BmDocumentController::current_doc(), chosen);
    for (const bool isInBack : {false, true}) {
        const XpString revision = File(0)->m_revision;
        Files().Choose(File(isInBack));
        std::filesystem::last_write_time(path.c_str(), {});
        Files().LookForChanges();
        Files().Choose(File(0));
        WaitFor([&] { return File(0)->m_revision != revision && BmDocumentController::current_doc(); });
        EXPECT_EQ(versions.GetEditedId(), chosen) << isInBack;
    }
}

TEST_F(Documents, ForgetTheChosenVersionOfADamagedFile)
{
    const XpString path = MakeRawFile("a.PNX");
    const std::string whole = ReadWholeFile(path);
    Start({ToQString(path), ToQString(MakeRawFile("b.PNX"))});
    const xpint32 current = File(0)->m_versionStack.GetCurrentId();
    BfGetDocumentController()->EditVersion(BmDocumentController::current_doc(), 1 - current);
    m_answers = {"OK"};
    std::ofstream(path.c_str(), std::ios::binary) << "damaged";
    Files().LookForChanges();
    WaitFor([&] { return !Files().GetFault().IsEmpty(); });
    Files().Close(File(0));
    std::ofstream(path.c_str(), std::ios::binary) << whole;
    Files().OpenFiles({ToQString(path)});
    EXPECT_EQ(Files().GetChosen()->m_versionStack.GetEditedId(), current);
}

TEST_F(Documents, WaitUntilOtherProgramsHaveWrittenTheirFiles)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    const XpString revision = File(0)->m_revision;
    const std::string changed = ReadWholeFile(MakeRawFile("b.PNX", 6000));
    std::ofstream theirs(path.c_str(), std::ios::binary);
    theirs << changed.substr(0, changed.size() / 2) << std::flush;
    Files().LookForChanges();
    QTest::qWait(300);
    EXPECT_TRUE(File(0)->m_revision == revision) << "half a picture was read";
    theirs << changed.substr(changed.size() / 2) << std::flush;
    theirs.close();
    WaitFor([&] { return File(0)->m_revision != revision && BmDocumentController::current_doc(); });
}

TEST_F(Documents, DontWaitForProgramsThatKeepTheirFilesOpen)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    const XpString revision = File(0)->m_revision;
    const std::fstream theirs(path.c_str(), std::ios::in | std::ios::out | std::ios::binary);
    std::filesystem::last_write_time(path.c_str(), {});
    Files().LookForChanges();
    WaitFor([&] { return File(0)->m_revision != revision && BmDocumentController::current_doc(); });
}

TEST_F(Documents, AskBeforeTheyReplaceWhatOthersHaveWritten)
{
    const XpString path = MakeRawFile("a.PNX", 2000, true);
    m_parts.askForTarget = BmMakeParts().askForTarget;
    Start({ToQString(path)});
    SetExposure(60);
    GiveLabel(path, 4, 0);
    EXPECT_EQ(BcLabelInfo::GetInstance().Save(), XpOK);
    EXPECT_EQ(BcLabelInfo::GetInstance().ReadStars(path), 4);
    Files().Save(); // asks nothing: the stars are the program's own
    EXPECT_FALSE(File(0)->m_bModified);

    SetExposure(90);
    const auto date = std::filesystem::last_write_time(path.c_str());
    {
        std::fstream theirs(path.c_str(), std::ios::in | std::ios::out | std::ios::binary);
        theirs.seekp(-1, std::ios::end);
        theirs.put('x');
    }
    std::filesystem::last_write_time(path.c_str(), date);
    m_answers = {"Cancel"};
    Files().Save();
    WhenOpen([](QDialog& panel) {
        panel.findChild<QLineEdit*>("fileNameEdit")->setText("a.PNX");
        Press(panel, "Save");
    });
    m_answers = {"Replace", "Cancel", "Cancel"}; // the file, but not what others have written; then the panel
    Files().GetDocument().SaveAs();
    EXPECT_TRUE(ReadWholeFile(path).ends_with('x'));
}

TEST_F(Documents, ReplaceNoPictureOfAnotherMemoryCard)
{
    const auto writeJpeg = [&](const char* name, uint8_t grey) {
        const std::vector<uint8_t> bytes = EncodeJpeg(std::vector<uint8_t>(64 * 48 * 3, grey), 64, 48, 90);
        return m_folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    const XpString path = writeJpeg("card/a.jpg", 60);
    (void)writeJpeg("other card/a.jpg", 150);
    m_parts.askForTarget = [&](const auto&, bool, QWidget*, const auto& save) {
        BmSaveTarget copy;
        copy.path = m_folder / "copy.jpg";
        copy.parameters.SetType(BF_FILE_KIND_JPEG);
        save(copy);
    };
    m_answers = {"OK"}; // a JPEG file has fewer settings
    Start({ToQString(path)});
    WaitFor([&] { return m_answers.isEmpty(); });
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
    model.SetPeripheralIllumination(50, 80, 100);
    model.ApplyDevelopment();

    (void)writeJpeg("card/new.jpg", 61); // another program saves it so
    std::filesystem::rename((m_folder / "card/new.jpg").c_str(), path.c_str());
    m_answers = {"Cancel"};
    Files().Save();

    m_folder.SwapFolders("card", "other card");
    const std::string theirs = ReadWholeFile(path);
    m_answers = {"OK"}; // there is nothing to ask
    Files().Save();
    WaitFor([&] { return m_answers.isEmpty(); });
    EXPECT_EQ(ReadWholeFile(path), theirs);
    EXPECT_TRUE(File(0)->m_commandHistory.IsEdited());
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    labels.SetColors(path, 2, 7);
    m_answers = {"OK"}; // the new one is a JPEG file too
    Files().GetDocument().SaveAs();
    EXPECT_TRUE(IsOpen(m_folder / "copy.jpg"));
    xpint8u rate = 0;
    xpint8u color = 0;
    (void)labels.GetRateAndColor(m_folder / "copy.jpg", &rate, &color);
    EXPECT_EQ(color, 0) << "theirs";
}

// Tabs do nothing while a dialog is open, nor in the moment in which it has closed and hasn't told its answer
// yet.
TEST_F(Documents, StayAsTheyAreWhileTheUserIsAskedAboutThem)
{
    const auto useTabs = [] {
        const BmTabSlipView& tabs = *BmGetWindow().findChild<BmTabSlipView*>();
        QWindow* const window = BmGetWindow().windowHandle();
        QTest::mouseClick(window, Qt::LeftButton, {}, tabs.mapTo(&BmGetWindow(), tabs.tabRect(1).center()));
        QTest::keyClick(window, Qt::Key_Tab, Qt::ControlModifier);
    };
    m_parts.askForTarget = [&](const auto& document, bool, QWidget* window, const auto& save) {
        QDialog dialog(window);
        WhenOpen([&](QDialog& open) {
            useTabs();
            open.accept();
            useTabs();
        });
        dialog.exec();
        BmSaveTarget answer;
        answer.path = m_folder / "new.PNX";
        answer.parameters.SetType(document->GetFileKind());
        save(answer);
    };
    Start({ToQString(MakeRawFile("a.PNX")), ToQString(MakeRawFile("b.PNX"))});
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    SetExposure(60);
    Files().GetDocument().SaveAs();
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, m_folder / "new.PNX");
    EXPECT_EQ(GetExposure(), 60);

    SetExposure(90);
    WhenOpen([&](QDialog& question) {
        Press(question, "Don’t save");
        useTabs();
    });
    EXPECT_TRUE(Files().Close(Files().GetChosen()));
    EXPECT_FALSE(IsOpen(m_folder / "new.PNX"));
    EXPECT_TRUE(IsOpen(m_folder / "b.PNX"));
    useTabs();
}

TEST_F(Documents, GoOnUnderTheirNewName)
{
    const XpString old = MakeRawFile("old.KT2");
    const std::string before = ReadWholeFile(old);
    const XpString another = MakeRawFile("another.PNX");
    const XpString target = m_folder / "copy.PNX";
    m_parts.askForTarget = [&](const auto& document, bool, QWidget*, const auto& save) {
        BmSaveTarget answer;
        answer.path = target;
        answer.parameters.SetType(document->GetFileKind());
        save(answer);
    };
    Start({ToQString(old), ToQString(another)});
    SetExposure(60);
    const XpString inTheWay = MakeRawFile("old.PNX");
    Files().OpenFiles({ToQString(inTheWay)});
    Files().Choose(File(0));
    m_answers = {"OK"}; // the new file is open
    Files().Save();
    EXPECT_EQ(Files().GetChosen(), File(0));
    EXPECT_TRUE(Files().Close(File(2)));
    std::filesystem::remove(inTheWay.c_str());

    BfGetDocumentController()->ZoomTo100(BmDocumentController::current_doc());
    GiveLabel(old, 4, 1);
    m_answers = {"Save"}; // the format is too old to be written
    Files().Save();
    EXPECT_FALSE(IsOpen(old));
    EXPECT_EQ(ReadWholeFile(old), before);
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, m_folder / "old.PNX");
    EXPECT_EQ(Files().GetChosen(), File(0)) << "the tab stays in its place";
    EXPECT_EQ(Files().GetChosen()->m_viewSettings.GetScale(), 1);
    EXPECT_EQ(GetExposure(), 60);
    BcThumbnailItem shown(m_folder / "old.PNX", 0, nullptr, nullptr);
    CBcThumbnailPropertyLoader::LoadItem(shown);
    EXPECT_EQ(shown.GetRating(), 4);
    EXPECT_EQ(shown.GetLabels(), 1);

    Files().GetDocument().SaveAs();
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, target);
    EXPECT_EQ(GetExposure(), 60);
    EXPECT_EQ(Files().GetFiles().size(), 2u);
}

// The original has gone. A raw file can't be made without it, whatever its name. All others are made of what
// is in memory, and can be saved elsewhere.
TEST_F(Documents, NeedAnotherNameOnlyWhereItHelps)
{
    m_parts.askForTarget = [&](const auto&, bool isExport, QWidget*, const auto& save) {
        BmSaveTarget answer;
        answer.path = m_folder / (isExport ? "b.JPG" : "b.PNX");
        answer.parameters.SetType(isExport ? BF_FILE_KIND_JPEG : BF_FILE_KIND_RAW);
        m_answers = {"OK"};
        EXPECT_EQ(save(answer), !isExport);
        WaitFor([&] { return m_answers.isEmpty(); });
    };
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    std::filesystem::remove(path.c_str());
    Files().GetDocument().SaveAs();
    Files().GetDocument().Export();
}

// Cameras protect the best pictures: their files can't take the stars.
TEST_F(Documents, AreExportedWithStarsThatTheirFilesCantTake)
{
    const XpString target = m_folder / "out/b.JPG";
    std::filesystem::create_directory((m_folder / "out").c_str());
    m_parts.askForTarget = [&](const auto&, bool, QWidget*, const auto& save) {
        BmSaveTarget copy;
        copy.path = target;
        copy.parameters.SetType(BF_FILE_KIND_JPEG);
        EXPECT_TRUE(save(copy));
    };
    const XpString path = MakeRawFile("a.PNX", 2000, true);
    std::filesystem::permissions(path.c_str(), std::filesystem::perms::owner_read);
    Start({ToQString(path)});
    GiveLabel(path, 4, 0);
    for (const bool isNextSession : {false, true}) {
        if (isNextSession)
            BcLabelInfo::GetInstance().Close();
        Files().GetDocument().Export();
        uint32_t stars = 0;
        EXPECT_EQ(XpImageIo::CreateByPathname(target)->GetRating(target, &stars), XpOK);
        EXPECT_EQ(stars, 4U) << isNextSession;
    }
}

TEST_F(Documents, AreSavedWithTheirLabelsWhenTheWindowIsClosedMeanwhile)
{
    const XpString old = MakeRawFile("old.PNX");
    GiveLabel(old, 4, 1);
    m_parts.askForTarget = [&](const auto& document, bool, QWidget*, const auto& save) {
        BmSaveTarget answer;
        answer.path = m_folder / "new.PNX";
        answer.parameters.SetType(document->GetFileKind());
        save(answer);
    };
    Start({ToQString(old)});
    QTimer impatience;
    QObject::connect(&impatience, &QTimer::timeout, [&] { m_controller->terminate(); });
    impatience.start(0);
    Files().GetDocument().SaveAs();
    impatience.stop();
    EXPECT_EQ(ReadLabel(m_folder / "new.PNX"), 41);
}

TEST_F(Documents, AskBeforeLabelsAreLost)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    std::filesystem::create_symlink("elsewhere", (m_folder / "QMXLabelInfo.xml").c_str()); // can't be written
    GiveLabel(path, 3, 1);
    m_answers = {"OK"}; // the user is told at once
    WaitFor([&] { return m_answers.isEmpty(); });
    WhenOpen([&](QDialog& question) {
        const auto namesFolder = [&](const QLabel* text) {
            return text->text().contains(ToQString(XpGetFileName(m_folder.GetPath())));
        };
        EXPECT_TRUE(std::ranges::any_of(question.findChildren<QLabel*>(), namesFolder));
        Press(question, "Cancel");
    });
    m_controller->terminate();
    EXPECT_TRUE(IsOpen(path));
    m_answers = {"Quit anyway"};
    m_controller->terminate();
    EXPECT_FALSE(IsOpen(path));
}

TEST_F(Documents, OpenWhenTheProgramIsStartedAgainWhileItQuits)
{
    const XpString former = MakeRawFile("a.PNX");
    const XpString wanted = MakeRawFile("b.PNX");
    Start({ToQString(former)});
    SetExposure(60);
    const std::jthread later([&] {
        EXPECT_TRUE(SingleInstance::HandOver({ToQString(wanted)}));
        std::this_thread::sleep_for(std::chrono::milliseconds(100)); // the files follow the answer
        CallOnMainThread(qApp, [&] { m_answers = {"Don’t save"}; });
    });
    m_controller->terminate();
    WaitFor([&] { return IsOpen(wanted); });
    EXPECT_FALSE(IsOpen(former));
}

XpString MakeJpegFile(const ScratchFolder& folder, const char* name = "a.JPG", uint8_t brightness = 120)
{
    const std::vector<uint8_t> grey(64 * 48 * 3, brightness);
    const std::vector<uint8_t> bytes = EncodeJpeg(grey, 64, 48, 95);
    return folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

TEST_F(Documents, StayClosedWhenTheyWaitAndTheUserQuits)
{
    const XpString first = MakeJpegFile(m_folder);
    const XpString second = MakeRawFile("b.PNX");
    Start({});
    WhenOpen([&](QDialog& message) {
        Files().OpenFiles({ToQString(second)});
        Press(message, "OK");
    });
    Files().OpenFiles({ToQString(first)});
    m_controller->terminate();
    EXPECT_FALSE(IsOpen(first));
    QTest::qWait(300); // events that were on their way
    EXPECT_FALSE(IsOpen(second));
}

TEST_F(Documents, CloseWithTheWindowWhenItHasWaitedForADisk)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    QTimer::singleShot(0, [] { BmGetWindow().close(); });
    BfRunSlowWork("", [] { std::this_thread::sleep_for(std::chrono::milliseconds(100)); });
    EXPECT_TRUE(IsOpen(path)); // not in the middle of the work
    WaitFor([&] { return !IsOpen(path); });
}

TEST_F(Documents, OpenAfterThoseThatAreBeingOpened)
{
    const XpString first = MakeJpegFile(m_folder);
    const XpString second = MakeRawFile("b.PNX");
    Start({});
    WhenOpen([&](QDialog& message) { // a JPEG file has fewer settings
        Files().OpenFiles({ToQString(second)});
        Press(message, "OK");
    });
    Files().OpenFiles({ToQString(first)});
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, first);
    WaitFor([&] { return Files().GetChosen()->m_sourcePath == second; });
    EXPECT_TRUE(IsOpen(first));
}

TEST_F(Documents, OpenWhenOldFilesAreDropped)
{
    const XpString path = MakeRawFile("caf\xE9.PNX");
    Start({});
    QMimeData files;
    files.setUrls({ToFileUrl(path)});
    QDragEnterEvent enter({20, 20}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QDropEvent drop({20, 20}, Qt::CopyAction, &files, Qt::LeftButton, {});
    for (QEvent* const event : std::initializer_list<QEvent*>{&enter, &drop})
        QApplication::sendEvent(BmGetWindow().findChild<BmEditView*>(), event);
    EXPECT_TRUE(IsOpen(path));
}

TEST_F(Documents, AreLeftBeforeTheyAreRead)
{
    const XpString left = MakeJpegFile(m_folder);
    const XpString chosen = MakeRawFile("b.PNX");
    Start({ToQString(chosen), ToQString(left)});
    const auto choose = [&](const std::function<void()>& meanwhile) {
        WhenOpen([&](QDialog& message) { // a JPEG file has fewer settings
            meanwhile();
            Press(message, "OK");
        });
        Files().Choose(File(1));
    };

    choose([] { Files().Choose(File(0)); });
    EXPECT_EQ(Files().GetChosen(), File(0));
    EXPECT_EQ(BmDocumentController::current_doc()->GetSourcePath(), chosen);
    EXPECT_FALSE(File(1)->m_bClosedBefore) << "was read";

    choose([] { Files().Choose(File(1)); }); // a double click
    EXPECT_EQ(BmDocumentController::current_doc()->GetSourcePath(), left);

    Files().Choose(File(0));
    File(1)->m_bClosedBefore = false;
    choose([] { Files().Close(File(1)); });
    EXPECT_FALSE(IsOpen(left));
    EXPECT_EQ(BmDocumentController::current_doc()->GetSourcePath(), chosen);
}

// The settings of a JPEG file lie in its pixels once it is saved: a second save must not apply them again.
TEST_F(Documents, ReadAJpegFileAgainThatWasSaved)
{
    const XpString path = MakeJpegFile(m_folder);
    m_answers = {"OK"}; // a JPEG file has fewer settings
    Start({ToQString(path)});
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
    const XpSharedPtr<BfDocument> document = BmDocumentController::current_doc();
    BfGetDocumentController()->SetDisplayColorSpace(document, XpColorSpaceAdobeRgb);
    for (const bool isStoppedTooLate : {false, true}) {
        model.SetPeripheralIllumination(50, 80, 100);
        model.ApplyDevelopment();
        EXPECT_TRUE(document->GetCommandHistory()->IsEdited());

        const std::jthread user([&, before = XpGetFileState(path)](const std::stop_token& saved) {
            while (isStoppedTooLate && XpGetFileState(path) == before && !saved.stop_requested())
                std::this_thread::yield();
            if (isStoppedTooLate)
                BfPostEvent(document, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_SAVE));
        });
        Files().Save();
        EXPECT_EQ(BmDocumentController::current_doc(), document);
        EXPECT_FALSE(document->GetCommandHistory()->IsEdited());
        int radius = 0;
        int central = 0;
        int peripheral = 0;
        document->GetImage(0)->GetDevelopmentParameters().GetPeripheralIllumination(&radius, &central,
                                                                                    &peripheral);
        EXPECT_EQ(peripheral, 0);
        EXPECT_EQ(document->GetImageInformation()->GetDisplayColorSpace(), XpColorSpaceAdobeRgb);
    }
}

// Another program has renamed the files while nobody looked at their folder.
TEST_F(Documents, KeepTheirLabelsWhenTheyAreSavedUnderAnotherName)
{
    for (const auto& [name, stars] : {std::pair("1.JPG", 1), {"2.JPG", 2}, {"3.JPG", 3}}) {
        GiveLabel(MakeJpegFile(m_folder, name, uint8_t(stars * 50)), stars, 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // as no disk tells shorter times
    }
    BcLabelInfo::GetInstance().Close();
    for (const auto& [from, to] : {std::pair("3.JPG", "4.JPG"), {"2.JPG", "3.JPG"}, {"1.JPG", "2.JPG"}})
        std::filesystem::rename((m_folder / from).c_str(), (m_folder / to).c_str());
    m_answers = {"OK", "OK"}; // a JPEG file has fewer settings
    Start({ToQString(m_folder / "2.JPG"), ToQString(m_folder / "3.JPG")});
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    for (const int tab : {0, 1}) {
        Files().Choose(File(unsigned(tab)));
        WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
        model.SetPeripheralIllumination(50, 80, 100);
        model.ApplyDevelopment();
    }
    m_answers = {"Save all"};
    EXPECT_TRUE(Files().CloseAll());
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 10);
    EXPECT_EQ(ReadLabel(m_folder / "3.JPG"), 20);
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 30);
}

// Another program has just brought the picture that is replaced.
TEST_F(Documents, TakeTheLabelsOfThePictureThatTheyReplace)
{
    const XpString old = MakeRawFile("old.KT2");
    const XpString marked = MakeRawFile("marked.PNX", 2200);
    GiveLabel(marked, 5, 0);
    EXPECT_EQ(ReadLabel(marked), 50);
    Start({ToQString(old), ToQString(MakeRawFile("another.PNX"))});
    SetExposure(30);
    Files().Choose(File(1));
    std::filesystem::rename(marked.c_str(), (m_folder / "old.PNX").c_str());
    m_answers = {"Save", "Replace"};
    EXPECT_TRUE(Files().Close(File(0)));
    EXPECT_EQ(ReadLabel(m_folder / "old.PNX"), 50);
}

TEST_F(Documents, KeepTheirLabelsOnAMemoryCardWhereTheyWereExchanged)
{
    isMemoryCard = true;
    const XpString first = MakeJpegFile(m_folder, "1.JPG", 50);
    const XpString second = MakeJpegFile(m_folder, "2.JPG", 100);
    std::filesystem::resize_file(second.c_str(), std::filesystem::file_size(second.c_str()) + 1);
    GiveLabel(first, 1, 0);
    GiveLabel(second, 2, 0);
    EXPECT_EQ(ReadLabel(first), 10);
    const XpString aside = m_folder / "aside";
    for (const auto& [from, to] : {std::pair(first, aside), {second, first}, {aside, second}})
        std::filesystem::rename(from.c_str(), to.c_str());
    m_answers = {"OK"}; // a JPEG file has fewer settings
    Start({ToQString(first)});
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
    model.SetPeripheralIllumination(50, 80, 100);
    model.ApplyDevelopment();
    Files().Save();
    EXPECT_EQ(ReadLabel(first), 20);
    EXPECT_EQ(ReadLabel(second), 10);
    isMemoryCard = false;
}

TEST_F(Documents, AskBeforePagesAreLost)
{
    const std::vector<uint8_t> bytes = EncodeTiff(std::vector<uint8_t>(64 * 48 * 3, 120), 64, 48);
    const XpString page =
        m_folder.Write("page.tif", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    const XpString path = m_folder / "a.tif";
    ASSERT_EQ(std::system("tiffcp -c none " + page + " " + page + " " + path), 0);
    const std::string before = ReadWholeFile(path);

    m_answers = {"OK"}; // a TIFF file has fewer settings
    Start({ToQString(path)});
    WaitFor([&] { return m_answers.isEmpty(); });
    for (const char* const answer : {"Cancel", "Replace"}) {
        m_answers = {answer};
        Files().Save();
        EXPECT_TRUE(m_answers.isEmpty());
        EXPECT_EQ(ReadWholeFile(path) == before, answer == std::string("Cancel"));
    }
    Files().Save(); // there is nothing to ask any more
}

TEST(Tabs, CutTheLongestNamesFirst)
{
    std::vector<BmTabSlipView::Summary> files;
    for (const char* name :
         {"a.PNX", "Evening at the lake, from the boat.PNX", "Evening at the lake, from the hill.PNX"}) {
        files.push_back(std::make_shared<BfDocSummary>(name));
        files.back()->m_name = name;
    }
    BmTabSlipView tabs;
    tabs.resize(2000, 28);
    tabs.show();
    tabs.Show(files, files.front());
    const int shortest = tabs.tabRect(0).width();
    tabs.resize(400, 28);
    EXPECT_EQ(tabs.tabRect(0).width(), shortest);
    EXPECT_EQ(tabs.tabRect(1).width(), tabs.tabRect(2).width());
    EXPECT_LE(tabs.tabRect(2).right(), 400);
}

TEST(Tabs, StayWhereTheyAreClicked)
{
    std::vector<BmTabSlipView::Summary> files;
    for (int i = 0; i < 20; ++i) {
        files.push_back(std::make_shared<BfDocSummary>("a.PNX"));
        files.back()->m_name.Format("Evening at the lake %02d.PNX", i);
    }
    BmTabSlipView tabs;
    tabs.resize(800, 28);
    tabs.show();
    const auto getPlaces = [&] {
        std::vector<int> places;
        for (int i = 0; i < tabs.count(); ++i)
            places.push_back(tabs.isTabVisible(i) ? tabs.tabRect(i).x() : -1);
        return places;
    };
    tabs.Show(files, files[0]);
    const std::vector<int> first = getPlaces();
    const int count = int(std::ranges::count_if(first, [](int x) { return x >= 0; }));
    EXPECT_GE(count, 4);
    tabs.Show(files, files[size_t(count) - 1]); // the last that is seen
    EXPECT_EQ(getPlaces(), first);
    tabs.Show(files, files[19]); // from the list
    EXPECT_TRUE(tabs.isTabVisible(19));
    const std::vector<int> last = getPlaces();
    tabs.Show(files, files[size_t(20 - count)]);
    EXPECT_EQ(getPlaces(), last);

    // Several can be closed one after the other in the same place.
    const int x = tabs.tabRect(18).x();
    files.erase(files.begin());
    tabs.Show(files, files[18]);
    EXPECT_EQ(tabs.tabRect(17).x(), x);
    tabs.resize(5000, 28);
    EXPECT_TRUE(tabs.isTabVisible(0));
}

// Each movement of a slider shows the tabs anew.
TEST(Tabs, AreLaidOutOnceForAllFiles)
{
    struct CountedTabs : BmTabSlipView
    {
        void tabLayoutChange() override { ++m_count; }
        int m_count = 0;
    };
    std::vector<BmTabSlipView::Summary> files;
    for (int i = 0; i < 60; ++i) {
        files.push_back(std::make_shared<BfDocSummary>("a & b.PNX"));
        files.back()->m_name = "a & b.PNX";
    }
    CountedTabs tabs;
    tabs.resize(1000, 28);
    tabs.show();
    tabs.Show(files, files[0]);
    tabs.m_count = 0;
    tabs.Show(files, files[1]);
    EXPECT_LE(tabs.m_count, 2);
}

TEST(Tabs, ChangeByKeyRoundTheEnd)
{
    std::vector<BmTabSlipView::Summary> files;
    for (const char* name : {"a.PNX", "b.PNX", "c.PNX"})
        files.push_back(std::make_shared<BfDocSummary>(name));
    BmTabSlipView tabs;
    tabs.Show(files, files[2]);
    QObject::connect(&tabs, &BmTabSlipView::Chosen,
                     [&](const BmTabSlipView::Summary& file) { tabs.Show(files, file); });
    tabs.show();
    tabs.activateWindow();
    EXPECT_TRUE(WaitWithWindows([&] { return tabs.isActiveWindow(); }));
    const struct
    {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        int expected;
    } cases[] = {
        {Qt::Key_Tab, Qt::ControlModifier, 0},
        {Qt::Key_Tab, Qt::ControlModifier, 1},
        {Qt::Key_Backtab, Qt::ControlModifier | Qt::ShiftModifier, 0}, // as the system calls Shift+Tab
        {Qt::Key_Backtab, Qt::ControlModifier | Qt::ShiftModifier, 2},
        {Qt::Key_PageDown, Qt::ControlModifier, 0},
        {Qt::Key_PageUp, Qt::ControlModifier, 2},
    };
    for (const auto& [key, modifiers, expected] : cases) {
        QTest::keyClick(tabs.windowHandle(), key, modifiers);
        EXPECT_EQ(tabs.currentIndex(), expected) << key;
    }
}

TEST(Tabs, CloseTheFileThatWasClicked)
{
    const auto a = std::make_shared<BfDocSummary>("a.PNX");
    const auto b = std::make_shared<BfDocSummary>("b.PNX");
    BmTabSlipView tabs;
    tabs.Show({a, b}, a);
    BmTabSlipView::Summary closed;
    QObject::connect(&tabs, &BmTabSlipView::CloseClicked, [&](const BmTabSlipView::Summary& file) {
        tabs.Show({b, a}, b); // while the user is asked
        closed = file;
    });
    emit tabs.tabCloseRequested(0);
    EXPECT_EQ(closed, a);
}

TEST_F(Documents, RefuseWhatIsNoPicture)
{
    const XpString picture = MakeRawFile("a.PNX");
    const XpString text = m_folder.Write("text.txt", "text");
    Start({ToQString(picture)});
    ASSERT_EQ(mkfifo(m_folder / "pipe.PNX", 0600), 0); // nobody ever writes into it
    m_answers = {"OK", "OK", "OK"};
    Files().OpenFiles(
        {ToQString(text), ToQString(m_folder / "missing.PNX"), ToQString(m_folder / "pipe.PNX")});
    EXPECT_EQ(Files().GetFiles().size(), 1u);
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, picture);
    EXPECT_TRUE(BmDocumentController::current_doc());

    const XpString damaged = m_folder.Write("damaged.PNX", "no picture");
    m_answers = {"OK"};
    Files().OpenFiles({ToQString(damaged)});
    EXPECT_FALSE(IsOpen(damaged));
    EXPECT_TRUE(BmDocumentController::current_doc()) << "the former one is shown again";

    const XpString good = MakeRawFile("b.PNX");
    m_answers = {"OK"};
    Files().OpenFiles({ToQString(damaged), ToQString(good)});
    EXPECT_EQ(Files().GetChosen()->m_sourcePath, good);
}

} // namespace
