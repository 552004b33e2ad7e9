#include "BmDocumentController.h"

#include "BcFolderViewController.h"
#include "BfApplication.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentReader.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BusyWatch.h"
#include "DialogParent.h"
#include "FileFilter.h"
#include "FilePanel.h"
#include "IBmApplication.h"
#include "MainThread.h"
#include "MessageDialogController.h"
#include "PendingInput.h"
#include "ProgressDialogController.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpFileRevision.h"
#include "XpFileTransfer.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QApplication>

#include <chrono>
#include <iterator>
#include <optional>

namespace {

class BusyCursor
{
public:
    BusyCursor() { QApplication::setOverrideCursor(Qt::WaitCursor); }
    ~BusyCursor() { QApplication::restoreOverrideCursor(); }
    BusyCursor(const BusyCursor&) = delete;
    BusyCursor& operator=(const BusyCursor&) = delete;
};

void ReportMissingFile(const XpString& path)
{
    (void)BfAskUser(BfMakePrompt<BfNotificationError>(
        nullptr, BF_COMMAND_OPEN, BfGetErrorString(XpErrFileNotFound, XpGetFileName(path))));
}

// Whether another program is just writing the file. Some keep theirs open for hours after that.
bool IsUnfinished(const XpString& path)
{
    using namespace std::chrono;
    const std::optional<XpFileFacts> facts = XpGetFileFacts(path);
    const auto age = system_clock::now().time_since_epoch() - nanoseconds(facts ? facts->written : 0);
    return abs(age) < 5s && XpIsOpenForWriting(path);
}

// The file is about to be read again. The version that the user has chosen stays in sight.
void PrepareReadingAgain(BfDocSummary& file)
{
    const BfVersionStack& versions = file.m_versionStack;
    if (versions.GetEditedId() != versions.GetCurrentId())
        gRequestedVersionByPath.try_emplace(file.m_filePath, versions.IndexOf(versions.GetEditedId()));
    file.ForgetEdits();
}

int AskToSave(const std::vector<BmDocumentController::Summary>& files)
{
    const bool isOne = files.size() == 1;
    const XpString question = isOne ? BfFormatString("Messages/DocumentClose/One", files.front()->m_name)
                                    : BfFormatString("Messages/DocumentClose/Several", int(files.size()));
    MessageDialogController dialog(
        ToQString(question), BF_PROMPT_CANCEL | BF_PROMPT_NO | BF_PROMPT_YES | BF_PROMPT_ICON_WARNING,
        {{BF_PROMPT_YES, GetText(isOne ? "Messages/DocumentClose/Save" : "Messages/DocumentClose/SaveAll")},
         {BF_PROMPT_NO, GetText("Messages/DocumentClose/DontSave")}});
    return dialog._doModal();
}

} // namespace

struct BmDocumentController::WantedFile
{
    XpString path;
    Summary picture{}; // empty for other files, and when there is none
    bool isFolder = false;
    bool isMissing = false;
};

BmDocumentController::BmDocumentController(const BmParts& parts) : m_document(parts, m_launchFiles)
{
    connect(&m_document, &BmDocument::EditedChanged, this, &BmDocumentController::FilesChanged);
    connect(&m_document, &BmDocument::Moved, this, &BmDocumentController::MoveTo);
    connect(&m_document, &BmDocument::Saved, this, [this](bool isInPixels) {
        if (isInPixels)
            ReadAgain();
        else
            m_chosen->m_revision = AskForRevision(m_chosen);
    });
    m_nextLook.setSingleShot(true);
    m_nextLook.setInterval(100);
    connect(&m_nextLook, &QTimer::timeout, this, &BmDocumentController::LookForChanges);
}

XpSharedPtr<BfDocument> BmDocumentController::current_doc()
{
    const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
    return document && document->IsOpen() ? document : nullptr;
}

std::vector<BmDocumentController::Summary> BmDocumentController::GetFiles() const
{
    std::vector<Summary> files;
    for (int i = 0; i < BfGetDocumentManager()->GetSummaryCount(); ++i)
        files.push_back(BfGetDocumentManager()->GetSummaryAt(unsigned(i)));
    return files;
}

bool BmDocumentController::HasTab(const Summary& file) const
{
    const std::vector<Summary> files = GetFiles();
    return std::ranges::find(files, file) != files.end();
}

bool BmDocumentController::IsLive(const Summary& file)
{
    const XpSharedPtr<BfDocument> document = current_doc();
    return document && document->GetSummary() == file;
}

bool BmDocumentController::IsEdited(const Summary& file)
{
    // m_bModified of the live document follows its history a moment later.
    return file->m_bModified || (IsLive(file) && file->m_commandHistory.IsEdited());
}

// Opening

void BmDocumentController::AskForFiles()
{
    XpString folder = XpGetDirectory(BfGetDocumentManager()->GetCurrentPath());
    if (folder.IsEmpty())
        folder = BfGetFolderViewController()->GetFolder();
    if (folder.IsEmpty())
        folder = XpGetSpecialFolder(XpSpecialFolderPictures, false);
    FilePanel panel(FindDialogParent(), GetText("Strings/OpenTitle"), ToQString(folder),
                    MakeFileFilter("Strings/FileFilter/Pictures/Name",
                                   {XpFileTypePNX, XpFileTypeKT2, XpFileTypeJpeg, XpFileTypeTiff}));
    panel.setFileMode(QFileDialog::ExistingFiles);
    panel.setOption(QFileDialog::HideNameFilterDetails);
    OpenFiles(panel.Run());
}

void BmDocumentController::OpenFiles(const QStringList& paths, const QString& shown)
{
    if (IsWindowBusy()) {
        m_waitingFiles += paths;
        return LookForChanges(); // which opens them when the window isn't busy any more
    }
    if (paths.isEmpty())
        return;
    std::vector<WantedFile> files;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(ToXpString(paths.front()))), [&] {
        for (const QString& path : paths)
            files.push_back(Examine(ToXpString(path)));
    });
    std::vector<Summary> pictures;
    XpString folder;
    for (size_t i = 0; i < files.size(); ++i) {
        const WantedFile& file = files[i];
        if (file.picture) {
            const Summary tab = BfGetDocumentManager()->AddTab(file.picture); // it is read when it is shown
            pictures.insert(paths[qsizetype(i)] == shown ? pictures.begin() : pictures.end(), tab);
        } else if (file.isFolder) {
            folder = file.path;
        } else if (file.isMissing) {
            ReportMissingFile(file.path);
        } else {
            XpResult result = XpOK;
            (void)BfGetDocumentController()->OpenDocument(file.path, result); // tells the user why not
        }
    }
    if (!pictures.empty()) {
        pictures.push_back(m_chosen);
        ShowOneOf(std::move(pictures));
    } else if (!folder.IsEmpty()) {
        emit FolderOpened(folder);
    }
    emit FilesChanged();
}

BmDocumentController::WantedFile BmDocumentController::Examine(const XpString& path)
{
    WantedFile file{m_launchFiles.Resolve(path)};
    if (!XpIsRegularFile(file.path)) {
        file.isFolder = XpIsDirectory(file.path);
        file.isMissing = !file.isFolder;
    } else if (BfGetFileKind(file.path) != BF_FILE_KIND_NONE) {
        file.picture = std::make_shared<BfDocSummary>(file.path);
    }
    return file;
}

void BmDocumentController::Choose(const Summary& file)
{
    if (!IsReading())
        return ShowOneOf({file, m_chosen});
    if (file != m_chosen || m_afterReading) // else it is already being read
        LeaveReading([this, file] { Choose(file); });
}

bool BmDocumentController::IsReading()
{
    const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
    return document && !document->IsOpen();
}

void BmDocumentController::LeaveReading(std::function<void()> next)
{
    m_afterReading = std::move(next);
    BfDocument::GetCurrent()->GetReader()->Stop();
}

void BmDocumentController::ShowOneOf(std::vector<Summary> files)
{
    BmGetApplication()->changeViewMode(BF_VIEW_MODE_EDIT, false);
    std::ranges::copy(GetFiles(), std::back_inserter(files));
    if (std::ranges::none_of(files, [this](const Summary& file) { return HasTab(file) && Show(file); }))
        SetChosen({}, {}, XpOK);
}

// Shows the file. Returns false when its tab has gone: it turned out to be damaged before it was ever shown,
// or the session was about to end, and has saved and closed it.
bool BmDocumentController::Show(const Summary& file)
{
    if (IsLive(file)) {
        BfGetDocumentController()->ShowRequestedVersion(current_doc());
        return true;
    }

    TakePendingInput(); // it belongs to the former document
    const BusyCursor busy;
    const XpString revision = AskForRevision(file);
    if (!HasTab(file))
        return false;
    m_isMissing = revision.IsEmpty();
    if (!IsEdited(file) && file->IsOutdated(revision))
        PrepareReadingAgain(*file);

    m_document.SetDocument({});
    emit DocumentChanged({});
    m_chosen = file;
    m_fault = {};
    emit FilesChanged();
    XpResult result = XpOK;
    const XpSharedPtr<BfDocument> document =
        BfGetDocumentController()->OpenDocument(file->m_sourcePath, result);
    if (document)
        file->m_revision = revision;
    else if (!HasTab(file))
        return false;
    SetChosen(file, document, result);
    return true;
}

void BmDocumentController::SetChosen(const Summary& file, const XpSharedPtr<BfDocument>& document,
                                     XpResult result)
{
    m_chosen = file;
    m_fault = result == XpOK ? XpString() : BfGetErrorString(result, file->m_name);
    m_document.SetDocument(document);
    emit DocumentChanged(document);
    emit FilesChanged();
    // Now comes what has waited for this. It may open a picture that is left as well, and so call this
    // function again: the inner call returns here, and the loop of the outer one goes on.
    if (std::exchange(m_isLeaving, true))
        return;
    while (const auto next = std::exchange(m_afterReading, {}))
        next();
    m_isLeaving = false;
}

void BmDocumentController::ReadAgain()
{
    const XpSharedPtr<BfDocument> document = current_doc();
    BfImageInformation& information = *document->GetImageInformation();
    const XpColorSpace displayed = information.GetDisplayColorSpace();
    const bool isDisplayChosen = displayed != information.GetColorSpace();
    const BusyCursor busy;
    document->StopRendering();
    (void)BfGetDocumentController()->LeaveTwoPane(document);
    m_document.SetDocument({});
    emit DocumentChanged({});
    document->SetOpen(false);
    PrepareReadingAgain(*document->GetSummary());
    document->GetSummary()->m_revision = AskForRevision(document->GetSummary());
    const XpResult result = BfGetDocumentController()->ReadDocument(document);
    if (result != XpOK)
        BfGetDocumentController()->CloseDocument(document);
    if (isDisplayChosen)
        information.SetDisplayColorSpace(displayed);
    SetChosen(document->GetSummary(), result == XpOK ? document : nullptr, result);
    if (result == XpOK)
        BfPostEvent(document, BF_NOTIFY_IMAGE_GEOMETRY_CHANGED);
}

// Files that change outside

XpString BmDocumentController::AskForRevision(const Summary& file)
{
    XpString revision;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", file->m_name),
                  [&] { revision = XpGetFileRevision(file->m_sourcePath); });
    return revision;
}

void BmDocumentController::LookForChanges()
{
    if (IsWindowBusy())
        return m_nextLook.start();
    if (!m_waitingFiles.isEmpty())
        OpenFiles(std::exchange(m_waitingFiles, {}));
    if (!m_chosen || m_chosen->m_revision.IsEmpty())
        return;
    m_look.Start([this, file = m_chosen, known = m_chosen->m_revision](const std::stop_token& stop) {
        const XpString now = XpGetFileRevision(file->m_sourcePath);
        const bool isUnfinished = !(now == known) && IsUnfinished(file->m_sourcePath);
        CallOnMainThread(this, [=, this] {
            const bool isBusy = stop.stop_requested() || IsWindowBusy();
            const bool isOutdated = !isBusy && file == m_chosen && IsLive(file) && !IsEdited(file) &&
                                    file->m_revision == known && file->IsOutdated(now);
            // Such as when its memory card is connected again.
            const bool isBack = !isBusy && file == m_chosen && m_isMissing && !now.IsEmpty() &&
                                BfGetViewMode() == BF_VIEW_MODE_EDIT;
            if (!isOutdated && !isBack)
                return;
            if (isUnfinished)
                return m_nextLook.start();
            if (isOutdated)
                ReadAgain();
            else
                ShowOneOf({file});
        });
    });
}

// Saving and closing

void BmDocumentController::Save()
{
    if (m_chosen && IsLive(m_chosen))
        (void)m_document.Save();
}

bool BmDocumentController::SaveEdits(const Summary& file, BmDocument::AfterSave after)
{
    if (!IsReading() || file != m_chosen)
        return (IsLive(file) ? m_document.Save(after) : m_document.SaveStored(file)) == XpOK;
    // The program or the session ends while the file is being read. Its edits still lie in its tab, as for
    // tabs in the back.
    const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
    document->GetReader()->Stop();
    BfDocument::SetCurrent({});
    const bool isSaved = m_document.SaveStored(file) == XpOK;
    // On a slow disk, the reading may take a while to stop: what the user chooses now waits for that.
    BfDocument::SetCurrent(document);
    if (!isSaved && !m_afterReading)
        m_afterReading = [this, file] { Choose(file); };
    return isSaved;
}

bool BmDocumentController::Close(const Summary& file)
{
    if (!HasTab(file)) // it had to wait, and the session was about to end meanwhile
        return true;
    if (IsReading() && file == m_chosen) {
        LeaveReading([this, file] { Close(file); });
        return false;
    }
    if (IsReading() && IsEdited(file)) { // the question waits until the chosen picture is read
        if (!m_afterReading)
            m_afterReading = [this, file] { Close(file); };
        return false;
    }
    const XpString neighbour = BfGetDocumentManager()->GetNeighbourPath(file);
    if (IsEdited(file)) {
        const int answer = AskToSave({file});
        if (answer == BF_PROMPT_CANCEL)
            return false;
        if (answer == BF_PROMPT_YES && !SaveEdits(file, BmDocument::AfterSave::Close)) {
            emit FilesChanged();
            return false;
        }
    }
    Remove(file);
    if (file != m_chosen)
        emit FilesChanged();
    else if (neighbour.IsEmpty())
        ShowNoFile();
    else
        ShowOneOf({BfGetDocumentManager()->FindSummary(neighbour)});
    return true;
}

bool BmDocumentController::CloseAll()
{
    if (!SaveEdits(BmDocument::AfterSave::Close))
        return false;
    for (const Summary& file : GetFiles())
        Remove(file);
    ShowNoFile();
    return true;
}

void BmDocumentController::ForgetEdits()
{
    for (const Summary& file : GetFiles())
        file->ForgetEdits();
}

bool BmDocumentController::SaveEdits(BmDocument::AfterSave after)
{
    TakePendingInput();
    std::vector<Summary> edited;
    for (const Summary& file : GetFiles())
        if (IsEdited(file) && !m_document.HasWritten(file))
            edited.push_back(file);
    // The live one comes last: it is the only one that stays open when it has been saved.
    std::stable_partition(edited.begin(), edited.end(), [](const Summary& file) { return !IsLive(file); });
    const int answer = edited.empty() ? BF_PROMPT_NO : AskToSave(edited);
    if (answer == BF_PROMPT_CANCEL)
        return false;
    if (answer == BF_PROMPT_NO)
        return true;
    ProgressDialogController progress(ProgressJob::Save, int(edited.size()), FindDialogParent());
    progress.show();
    // When the user has stopped one file too late, the next one isn't saved.
    const auto save = [&](const Summary& file) { return !progress._isAborted() && SaveEdits(file, after); };
    m_document.ShareProgress(&progress);
    const bool areSaved = std::ranges::all_of(edited, save);
    m_document.ShareProgress(nullptr);
    emit FilesChanged(); // those that weren't shown are closed by now
    return areSaved;
}

void BmDocumentController::Remove(const Summary& file)
{
    if (IsLive(file)) {
        m_document.SetDocument({});
        emit DocumentChanged({});
        BfGetDocumentController()->CloseDocument(current_doc());
    }
    BfGetDocumentManager()->RemoveSummary(file);
}

void BmDocumentController::ShowNoFile()
{
    SetChosen({}, {}, XpOK);
    if (!BfGetApplication()->IsClosingForQuit())
        BmGetApplication()->changeViewMode(BcFolderViewController::GetDefaultMode(), false);
}

void BmDocumentController::MoveTo(const XpString& path, xpint32 version)
{
    const Summary former = m_chosen;
    if (BfGetFileKind(path) == BF_FILE_KIND_RAW)
        gRequestedVersionByPath[path] = version;
    // The new tab takes the place of the old one and shows the same part of the picture.
    Summary next;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(path)),
                  [&] { next = std::make_shared<BfDocSummary>(path); });
    next = BfGetDocumentManager()->AddTab(next);
    next->m_viewSettings.TakeOver(former->m_viewSettings);
    BfGetDocumentManager()->PutBefore(former, next);
    ShowOneOf({next, former});
    if (m_chosen != next)
        return; // the former one is shown again, with its changes
    Remove(former);
    emit FilesChanged();
}
