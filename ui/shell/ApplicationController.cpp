#include "ApplicationController.h"

#include "BcLabelInfo.h"
#include "BcPostProblemMessage.h"
#include "BfApplication.h"
#include "BfConfiguration.h"
#include "BfFileWork.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BmApplication.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "BringToFront.h"
#include "DesktopEntry.h"
#include "FileSteps.h"
#include "IBmBrowserView.h"
#include "IBmFilterBar.h"
#include "Icons.h"
#include "MessageDialogController.h"
#include "ProgressDialogController.h"
#include "ScreenColors.h"
#include "ScreenProfile.h"
#include "SettingsClipboard.h"
#include "SingleInstance.h"
#include "SlowWork.h"
#include "Texts.h"
#include "XpColorManagement.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QApplication>
#include <QDialog>
#include <QSessionManager>
#include <QTimer>

#include <utility>

namespace {

XpString GetConfigurationPath()
{
    return XpJoinPath(XpGetPreferencePath(true), "config.xml");
}

// Shows a dialog with the normal pointer, even if the program is busy behind it.
template <class Show>
int ShowDialog(Show show)
{
    const bool isBusy = QApplication::overrideCursor();
    if (isBusy)
        QApplication::setOverrideCursor(Qt::ArrowCursor);
    const int answer = show();
    if (isBusy)
        QApplication::restoreOverrideCursor();
    return answer;
}

// Closes the question, but not before the user has read the messages of the work: on Wayland, these would
// close with it.
void CloseAfterMessages(QDialog& question)
{
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (dialog == &question)
        question.accept();
    else if (dialog) // without a dialog, the user has just answered
        QObject::connect(dialog, &QDialog::finished, &question, [&] { CloseAfterMessages(question); });
}

// Asks whether the work that is going on may be stopped, and returns false if not. It goes on behind the
// question, which closes when there is nothing to stop any more.
bool MayStopWork()
{
    const ProgressWindow* const work = ProgressWindow::FindRunning();
    if (!work)
        return true;
    MessageDialogController question(GetText("Messages/StopWork"),
                                     BF_PROMPT_CANCEL | BF_PROMPT_YES | BF_PROMPT_ICON_WARNING |
                                         BF_PROMPT_RETURN_CANCELS,
                                     {{BF_PROMPT_YES, GetText("ProgressDialog/Stop")}});
    const auto close = [&] { CloseAfterMessages(question); };
    QObject::connect(work, &ProgressWindow::EndShown, &question, close);
    QObject::connect(work, &QDialog::finished, &question, close);
    return question._doModal() != BF_PROMPT_CANCEL;
}

// A disk may have to wake up first, but a server that has gone keeps nobody from quitting.
constexpr std::chrono::seconds longestSave(15);

constexpr std::chrono::milliseconds timeBetweenLooks(200);

// Saves the stars and labels. Returns false when that fails and the user doesn't want to quit without them.
bool SaveLabels()
{
    std::vector<XpString> unsaved;
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"), [&] {
        BcLabelInfo::GetInstance().SaveWithin(longestSave);
        unsaved = BcLabelInfo::GetInstance().GetUnsavedFolders();
    });
    if (unsaved.empty())
        return true;
    const char* const key = unsaved.size() == 1 ? "Messages/SaveLabels/Lost/One" : "Messages/SaveLabels/Lost";
    MessageDialogController dialog(ToQString(BfFormatString(key, BcJoinNames(unsaved))),
                                   BF_PROMPT_CANCEL | BF_PROMPT_YES | BF_PROMPT_ICON_WARNING |
                                       BF_PROMPT_RETURN_CANCELS,
                                   {{BF_PROMPT_YES, GetText("Messages/SaveLabels/Quit")}});
    return dialog._doModal() == BF_PROMPT_YES;
}

} // namespace

ApplicationController::Core::Core()
{
    (void)BusyWatch::Get(); // sees all dialogs from now on
    BfSetMainThreadWaker([] { CallOnMainThread(qApp, BfRunWaitingCalls); });
    BfSetMessageDialog([](int flags, const XpString& message) {
        return ShowDialog([&] { return MessageDialogController(ToQString(message), flags)._doModal(); });
    });
    BfSetFileSteps(RunFileSteps);
    BfSetSlowWork(RunSlowWork);
    Icons::InstallNamedImages();
    XpSetDisplayProfileQuery([profile = FindScreenProfile()] { return profile; });
    InstallSettingsClipboard();
    BfCreateApplication();
}

ApplicationController::Core::~Core()
{
    BfDestroyApplication();
    BfSetMainThreadWaker({});
}

ApplicationController::ApplicationController(BmParts parts, std::unique_ptr<SingleInstance> instance)
    : m_parts(std::move(parts)), m_instance(std::move(instance))
{
    m_plug = std::make_unique<UIPlugBinding>(*BfGetApplication(), static_cast<IUIPlugOwner&>(*this));
    BfGetApplication()->ReportProblemsOfStart();
    (void)BfGetApplication()->LoadConfiguration(GetConfigurationPath()); // which reports errors to the user
    BfConfiguration& configuration = *BfGetConfiguration();
    if (RegisterInstalledEditors(configuration))
        (void)BfGetApplication()->SaveConfiguration(GetConfigurationPath()); // it is saved again at quit
    (void)SetScreenProfile(configuration.GetUseMonitorProfile() ? configuration.GetMonitorProfilePath()
                                                                : GetDefaultDisplayProfile().second);

    m_application = std::make_unique<BmApplication>();
    m_files = std::make_unique<BmDocumentController>(m_parts);
    connect(m_files.get(), &BmDocumentController::FilesChanged, this, [this] { m_isSessionSettled = false; });
    m_window = std::make_unique<BmWindowController>(m_parts, *m_files);
    connect(m_instance.get(), &SingleInstance::FilesReceived, this, &ApplicationController::ReceiveFiles);
    m_instance->TakeFiles();
    connect(qApp, &QGuiApplication::commitDataRequest, this, &ApplicationController::EndSession,
            Qt::DirectConnection);
}

ApplicationController::~ApplicationController()
{
    // From here on, no notification reaches the windows and view models, which are about to be destroyed.
    BfGetNotificationManager()->Stop();
}

void ApplicationController::Start(const QStringList& paths)
{
    const bool isFolder = paths.size() == 1 && XpIsDirectory(ToXpString(paths.front()));
    const bool hasFiles = !paths.isEmpty() && !isFolder;
    m_window->changeViewMode(hasFiles ? int{BF_VIEW_MODE_EDIT} : BfGetConfiguration()->GetStartViewMode(),
                             false);
    m_window->show();
    if (isFolder)
        m_window->ShowFolder(ToXpString(paths.front()));
    // The files are opened a moment later, when the window has its size.
    if (hasFiles)
        CallOnMainThread(m_files.get(), [this, paths] { m_files->OpenFiles(paths); });
}

void ApplicationController::ReceiveFiles(const QStringList& paths, const QByteArray& activationToken)
{
    m_isWantedAgain = true;
    BringToFront(*m_window, activationToken);
    // A user who is already here may leave while the files are examined, and type elsewhere.
    m_input.SetCalled(!QApplication::activeWindow());
    if (!paths.isEmpty())
        m_files->OpenFiles(paths);
    m_input.SetCalled(false);
}

bool ApplicationController::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    if (const auto prompt = std::dynamic_pointer_cast<BfNotificationWithPrompt>(*notification)) {
        BfCallOnMainThread([prompt] {
            prompt->SetResult(ShowDialog([&] { return MessageDialogController::Ask(*prompt); }));
        });
        return true;
    }
    const bfNotificationCode code = (*notification)->GetCode();
    if (const XpString* const message = (*notification)->GetValueOf<XpString>();
        message && code == BF_NOTIFY_SHOW_MESSAGE) {
        BfCallOnMainThread([message = *message] {
            (void)ShowMessageDialog(BF_PROMPT_OK | BF_PROMPT_ICON_WARNING, message);
        });
        return true;
    }
    if (code != BF_NOTIFY_BROWSER_MODEL_LENS_UPDATED && code != BF_NOTIFY_BROWSER_REMOVE_FINISHED)
        return false;
    CallOnMainThread(this, [this] {
        if (IBmBrowserView* const browser = m_window ? m_window->GetBrowser() : nullptr)
            browser->getFilterBar()->setDrawModelLensName(true);
    });
    return true;
}

// Quitting

bool ApplicationController::CloseDocuments()
{
    BfGetApplication()->SetClosingForQuit(true);
    const bool isClosed = m_files->CloseAll();
    BfGetApplication()->SetClosingForQuit(false);
    return isClosed;
}

void ApplicationController::terminate()
{
    if (IsWindowBusy()) {
        if (!QApplication::activeModalWidget()) // busy for a moment only
            QTimer::singleShot(100, this, &ApplicationController::terminate);
        return;
    }
    m_isWantedAgain = false;
    if (!(m_isSessionSettled || SaveLabels()) || !CloseDocuments())
        return;
    if (m_isWantedAgain)
        return m_files->LookForChanges(); // opens the files that have waited meanwhile
    // From here on, a new start of the program opens a window of its own.
    m_instance.reset();
    m_window->StoreState();
    m_window->hide();
    (void)BfGetApplication()->SaveConfiguration(GetConfigurationPath());
    m_end.emplace();
    QApplication::exit();
}

void ApplicationController::SaveAtOnce()
{
    // Else the program is still starting, or ends already.
    if (ApplicationController* const self = GetInstance(); self && self->m_window && self->m_instance) {
        BfGetNotificationManager()->StopAsking();
        self->m_instance.reset();
        self->m_window->StoreState();
        (void)BfGetApplication()->SaveConfiguration(GetConfigurationPath());
    }
    BfGetFileWork().LetPass();
    // Nobody waits for the program: a slow disk may take its time.
    BcLabelInfo::GetInstance().SaveWithin(std::chrono::minutes(1));
}

void ApplicationController::EndSoon()
{
    if (BfGetApplication()->IsClosingForQuit())
        return; // the user is being asked
    // A dialog can't end while one of its menus is open.
    while (QWidget* const menu = QApplication::activePopupWidget())
        if (!menu->close())
            break;
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog && IsWindowBusy()) { // for a moment
        QTimer::singleShot(100, this, &ApplicationController::EndSoon);
        return;
    }
    if (!dialog) {
        if (m_isSessionSettled)
            m_files->ForgetEdits();
        return terminate();
    }
    // Cancels the dialog in front, and comes back for those behind it. A long job takes a moment to stop, and
    // then lists what it has left out: if the user keeps the session, the list stays.
    const auto once = Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection);
    connect(dialog, &QDialog::finished, this, &ApplicationController::EndSoon, once);
    if (const auto* const job = qobject_cast<ProgressDialogController*>(dialog)) {
        connect(job, &ProgressDialogController::EndShown, this, &ApplicationController::EndSoon, once);
        if (job->HasEnded() && !m_isSessionSettled && !SettleSession()) {
            disconnect(job, nullptr, this, nullptr);
            return;
        }
    }
    dialog->reject();
}

void ApplicationController::EndSession(QSessionManager& session)
{
    if (!session.allowsInteraction())
        return;
    // When another program or the user cancels the end of the session, the question must close. Qt doesn't
    // tell, but allows no interaction any more.
    QTimer look;
    connect(&look, &QTimer::timeout, this, [&] {
        if (session.allowsInteraction())
            return;
        look.stop();
        auto* const question = qobject_cast<MessageDialogController*>(QApplication::activeModalWidget());
        if (question && question->CanCancel())
            question->reject();
    });
    look.start(timeBetweenLooks);
    // Qt ends the interaction with the answer. After a release(), MATE would take "Cancel" for a yes.
    m_input.SetCalled(true);
    if (!SettleSession())
        session.cancel();
    m_input.SetCalled(false);
}

bool ApplicationController::SettleSession()
{
    if (std::exchange(m_isSettling, true))
        return false; // the questions of an earlier logout are still open
    BfGetApplication()->SetClosingForQuit(true);
    const bool mayStop = MayStopWork();
    if (mayStop)
        ProgressWindow::StopRunning(); // it would go on behind the next question, and be cut off after it
    m_isSessionSettled = mayStop && SaveLabels() && m_files->SaveEdits();
    BfGetApplication()->SetClosingForQuit(false);
    m_isSettling = false;
    return m_isSessionSettled;
}
