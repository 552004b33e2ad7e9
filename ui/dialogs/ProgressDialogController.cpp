#include "ProgressDialogController.h"

#include "BfApplication.h"
#include "BfDocument.h"
#include "BfDocumentWriter.h"
#include "BfStringsManager.h"
#include "BfViewProgress.h"
#include "BusyWatch.h"
#include "ButtonRow.h"
#include "Icons.h"
#include "Texts.h"
#include "XpPathText.h"

#include <QApplication>
#include <QEventLoop>
#include <QListWidget>
#include <QPushButton>
#include <QTextDocument>
#include <QTimer>

namespace {

constexpr int logHeight = 132;
constexpr std::chrono::seconds timeForOne(5); // mostly enough to store settings in one file

void SetModalProgressRunning(bool isRunning)
{
    if (BfApplication* const application = BfGetApplication())
        application->SetModalProgressRunning(isRunning);
}

// Keeps the place of an icon, so that the texts of all lines begin at one edge.
QIcon MakeEmptyIcon()
{
    QPixmap pixmap(Look::iconSize, Look::iconSize);
    pixmap.fill(Qt::transparent);
    return {pixmap};
}

} // namespace

struct ProgressDialogController::Job
{
    const char* texts; // the key of the title; the texts of the stages are below it
    void (BfViewProgress::*start)();
    bfNotificationCode command;
    bfNotificationCode progress; // tells how far the file in work is
    bfNotificationCode fileEnd;  // tells that a file is done; 0 if nothing does
    bfNotificationCode end;      // tells that all is done; 0 if the document's writer tells it

    static const Job all[];
};

// In the order of ProgressJob.
const ProgressDialogController::Job ProgressDialogController::Job::all[] = {
    {"Messages/DocumentWrite", &BfViewProgress::StartProgress, BF_COMMAND_SAVE, BF_COMMAND_SAVE,
     BF_NOTIFY_FILE_SAVED, bfNotificationCode(0)},
    {"Messages/Batch", &BfViewProgress::StartBatch, BF_COMMAND_SAVE, BF_COMMAND_SAVE, BF_NOTIFY_FILE_SAVED,
     BF_NOTIFY_BATCH_COMPLETE},
    {"Messages/ApplySettings", &BfViewProgress::StartBatch, BF_COMMAND_SAVE, BF_COMMAND_SAVE,
     BF_NOTIFY_FILE_SAVED, BF_NOTIFY_BATCH_COMPLETE},
    {"Messages/CopyFiles", &BfViewProgress::StartMovingFiles, BF_COMMAND_MOVE_FILES, BF_COMMAND_MOVE_FILES,
     BF_NOTIFY_MOVE_FILES_FINISHED, BF_NOTIFY_PROGRESS_END},
    {"Messages/MoveFiles", &BfViewProgress::StartMovingFiles, BF_COMMAND_MOVE_FILES, BF_COMMAND_MOVE_FILES,
     BF_NOTIFY_MOVE_FILES_FINISHED, BF_NOTIFY_PROGRESS_END},
    {"Messages/DocumentPrint", &BfViewProgress::StartProgress, BF_COMMAND_PRINT, BF_NOTIFY_IMAGE_UPDATED,
     bfNotificationCode(0), BF_NOTIFY_PRINT_FINISHED},
    {"Messages/DocumentPrint", &BfViewProgress::StartPluralPrint, BF_COMMAND_PRINT,
     BF_NOTIFY_PRINT_RENDERING_PROGRESS, BF_NOTIFY_PRINT_PROGRESS, BF_NOTIFY_PRINT_FINISHED},
};

ProgressDialogController::ProgressDialogController(ProgressJob job, int fileCount, QWidget* parent)
    : ProgressWindow(GetText(Job::all[int(job)].texts), parent), m_job(Job::all[int(job)]),
      m_fileCount(fileCount), m_buttonClose(m_buttons->Add(GetText("ProgressDialog/Close"))), m_view(*this)
{
    setModal(true);
    SetModalProgressRunning(true);
    m_view->SetOperationCode(m_job.command);
    m_view->SetProgressPattern({{m_job.progress, m_job.fileEnd, 1}});
    m_view->SetLoopCount(fileCount);

    if (job == ProgressJob::SaveSeveral) {
        m_log = new QListWidget;
        m_log->setFocusPolicy(Qt::NoFocus);
        m_log->setTextElideMode(Qt::ElideMiddle); // the end tells what became of the file
        m_log->setFixedHeight(logHeight);
        m_rows->addWidget(m_log);
    }
    m_buttonClose->hide();
    connect(m_buttonClose, &QPushButton::clicked, this, &QDialog::accept);
    ShowJob();
}

ProgressDialogController::~ProgressDialogController()
{
    if (isVisible())
        accept();
    SetModalProgressRunning(false);
}

void ProgressDialogController::_setDocument(const XpSharedPtr<BfDocument>& document)
{
    m_view->SetDocument(document);
    m_fileName = document->GetName();
    ShowJob();
}

int ProgressDialogController::exec()
{
    if (!m_job.end) {
        // The writer's last notification may have come before the dialog was there.
        const XpSharedPtr<BfDocument> document = m_view->GetDocument();
        const XpSharedPtr<BfDocumentWriter> writer = document ? document->GetWriter() : nullptr;
        if (!writer || writer->IsFinished())
            return Accepted;
        m_fileName = XpGetFileName(writer->GetPath());
        m_saveEnd = std::jthread([this, writer] {
            (void)writer->Wait();
            CallOnMainThread(this, [this] { End(); });
        });
        if (_isAborted()) // before the save began
            writer->Cancel();
    }
    (m_view.Get()->*m_job.start)();
    ShowJob();
    // While settings go into a single file, the window stays away at first: it would take arrow keys and
    // digits that are meant for the next picture. Keys and clicks wait, and keep their order.
    if (&m_job == &Job::all[int(ProgressJob::ApplySettings)] && m_fileCount == 1 && !m_hasEnded) {
        const BusyWatch::Work busy;
        QEventLoop events;
        connect(this, &QDialog::finished, &events, &QEventLoop::quit);
        QTimer look;
        connect(&look, &QTimer::timeout, &events, [&] {
            if (QApplication::activeWindow()) // else it would take the keyboard from another program
                events.quit();
        });
        look.start(timeForOne);
        events.exec(QEventLoop::ExcludeUserInputEvents);
    }
    if (m_hasEnded || !isVisible())
        return m_hasEnded ? int(Accepted) : QDialog::exec();
    QEventLoop events;
    connect(this, &ProgressDialogController::FileEnded, &events, &QEventLoop::quit);
    connect(this, &QDialog::finished, &events, &QEventLoop::quit);
    return events.exec();
}

void ProgressDialogController::ShowPrinting()
{
    CallOnMainThread(this, [this] {
        m_isPrinting = true;
        ShowJob();
    });
}

bool ProgressDialogController::_isAborted() const
{
    return m_view->IsAborted();
}

void ProgressDialogController::reject()
{
    if (m_hasEnded)
        return accept();
    ShowStopping();
    m_view->Abort();
    CallOnMainThread(this, [this] {
        // The end of the session can't wait for the next file, which is only being read.
        if (!m_job.end && !m_saveEnd.joinable() && m_isAwaited)
            End();
    });
}

bool ProgressDialogController::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    CallOnMainThread(this, [this, kept = *notification] { Receive(*kept); });
    return true;
}

void ProgressDialogController::Receive(const BfNotification& notification)
{
    switch (notification.GetCode()) {
    case BF_NOTIFY_DOCUMENT_LOADED:
        if (const XpSharedPtr<BfDocument> document = notification.GetDocument())
            m_fileName = document->GetName();
        break;
    case BF_NOTIFY_PRINT_ITEM_STARTED:
        if (const auto* name = notification.GetValueOf<XpString>())
            m_fileName = *name;
        break;
    case BF_NOTIFY_PROGRESS_PASS_DONE:
    case BF_NOTIFY_PRINT_PROGRESS:
        ++m_passedCount;
        break;
    case BF_NOTIFY_PROGRESS_LOG:
        if (const auto* line = notification.GetValueOf<XpString>(); line && m_log)
            AddLogLine(*line);
        break;
    default:
        break;
    }
    ShowJob();
    if (m_job.end && notification.GetCode() == m_job.end)
        End();
}

// Adds a line that says what became of a file. The file in work is shown above the bar.
void ProgressDialogController::AddLogLine(const XpString& line)
{
    auto* item = new QListWidgetItem(ToQString(line), m_log);
    item->setSizeHint({0, Look::listRowHeight}); // as wide as the list, whatever the name
    item->setToolTip(Qt::convertFromPlainText(item->text()));
    const bool isSaved = IsTextOf("Messages/Batch/CompleteProcessing", line) ||
                         IsTextOf("Messages/Batch/CompleteProcessing/As", line);
    const bool isEnd =
        IsTextOf("Messages/Batch/BatchComplete", line) || IsTextOf("Messages/Batch/BatchStopped", line);
    const bool isGood = isSaved || isEnd;
    item->setIcon(isGood ? MakeEmptyIcon() : Icons::Get("error", Look::error));
    m_savedCount += isSaved;
    if (!isGood && !m_firstProblem)
        m_firstProblem = item;
    m_log->scrollToItem(item);
}

void ProgressDialogController::ShowJob()
{
    // m_passedCount also counts files that were left out. At the end, only the saved ones count.
    const int number = m_hasEnded ? m_savedCount : std::min(m_passedCount + 1, m_fileCount);
    const double progress = m_hasEnded ? double(m_savedCount) / m_fileCount : m_view->GetProgress() / 100;
    const XpString count =
        m_fileCount > 1 ? BfFormatString("ProgressDialog/Count", number, m_fileCount) : XpString();
    ShowProgress(GetStageText(), progress, ToQString(count));
}

QString ProgressDialogController::GetStageText() const
{
    if (m_hasEnded && _isAborted())
        return GetText("Messages/Batch/BatchStopped");
    if (m_hasEnded)
        return GetText(m_firstProblem ? "Messages/Batch/BatchIncomplete" : "Messages/Batch/BatchComplete");
    if (m_isPrinting)
        return windowTitle();
    XpString key = m_job.texts;
    key.AppendFormat("/%d", m_view->GetStageLabel(m_view->GetStage()));
    const XpString text = BfGetString(key);
    const bool namesFile = text.Find("%s") >= 0;
    return namesFile && m_fileName.IsEmpty() ? windowTitle() : ToQString(XpFormatText(text, m_fileName));
}

void ProgressDialogController::End()
{
    m_saveEnd = {};
    if (!m_job.end && m_fileCount > 1 && !_isAborted())
        return FileEnded();
    m_hasEnded = true;
    if (!m_log || (_isAborted() && !m_firstProblem)) // or the stop came too late to leave anything out
        return accept();
    ShowJob();
    if (m_firstProblem)
        m_log->scrollToItem(m_firstProblem, QAbstractItemView::PositionAtTop);
    m_buttonAbort->hide();
    m_buttonClose->show();
    m_buttonClose->setDefault(true);
    m_buttonClose->setFocus();
    emit EndShown();
}
