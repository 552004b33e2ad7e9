#include "SendToApplication.h"

#include "BcPostProblemMessage.h"
#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfExportParameters.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BfViewBatch.h"
#include "DesktopEntry.h"
#include "MessageDialogController.h"
#include "ProgressDialogController.h"
#include "Texts.h"
#include "XpPathText.h"

#include <QApplication>

#include <algorithm>
#include <csignal>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>

namespace {

// Starts a program that goes on when this one ends. The toolkit would change names that are no UTF-8.
bool Start(const std::vector<XpString>& words)
{
    std::vector<char*> command;
    for (const XpString& word : words)
        command.push_back(const_cast<char*>(word.c_str()));
    command.push_back(nullptr);
    sigset_t ignored; // signals that only this program ignores
    (void)sigemptyset(&ignored);
    (void)sigaddset(&ignored, SIGPIPE);
    posix_spawnattr_t attributes;
    (void)posix_spawnattr_init(&attributes);
    (void)posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF);
    (void)posix_spawnattr_setsigdefault(&attributes, &ignored);
    pid_t process = 0;
    const int error = posix_spawnp(&process, command[0], nullptr, &attributes, command.data(), environ);
    (void)posix_spawnattr_destroy(&attributes);
    if (error == 0)
        std::thread([process] { (void)waitpid(process, nullptr, 0); }).detach(); // else a zombie stays
    return error == 0;
}

void StartApplication(const BfExportParameters& application, const std::vector<XpString>& files)
{
    if (files.empty())
        return;
    const auto commands = MakeStartCommands(application.GetPath(), files);
    const bool isStarted = !commands.empty() && std::ranges::all_of(commands, Start);
    if (!isStarted)
        MessageDialogController(
            ToQString(BfFormatString("Errors/RegisteredPrograms/NotStarted", application.GetName())),
            BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)
            ._doModal();
}

// Exports the document, and adds the new file to `files`. If that fails, tells the user. Returns false when
// the user has stopped it.
bool Export(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
            ProgressDialogController& progress, std::vector<XpString>& files)
{
    XpString file;
    if (BfGetDocumentController()->ExportWithParameters(document, application, file) != XpOK)
        return true;
    // The session may end meanwhile, and save the document with another writer.
    const XpSharedPtr<BfDocumentWriter> writer = document->GetWriter();
    progress.exec();
    const XpResult result = writer->Wait();
    if (result == XpOK)
        files.push_back(file);
    return result != BfSaveCancelled && !progress._isAborted(); // perhaps too late
}

bool ExportFile(const XpString& path, const BfExportParameters& application,
                ProgressDialogController& progress, std::vector<XpString>& files)
{
    const auto summary = std::make_shared<BfDocSummary>(path);
    const XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    document->SetReader(BfDocumentManager::CreateReader(summary->m_fileKind));
    progress._setDocument(document);
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const XpResult result = BfGetDocumentController()->ReadDocument(document);
    QApplication::restoreOverrideCursor();
    const bool isGoing =
        !progress._isAborted() && (result != XpOK || Export(document, application, progress, files));
    if (result == XpOK)
        BfGetDocumentController()->CloseDocument(document);
    document->SetReader({});
    return isGoing;
}

// Exports the pictures, or adds them to `missing` if they have gone. Returns false when the user has stopped.
bool ExportFiles(const std::vector<XpChosenFile>& pictures, const BfExportParameters& application,
                 QWidget* window, std::vector<XpString>& files, std::vector<XpString>& missing)
{
    ProgressDialogController progress(ProgressJob::Save, int(pictures.size()), window);
    progress.show();
    for (const XpChosenFile& picture : pictures) {
        bool isThere = false;
        BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(picture)),
                      [&] { isThere = picture.IsThere(); });
        if (!isThere)
            missing.push_back(picture);
        else if (!ExportFile(picture, application, progress, files))
            return false;
    }
    return !progress._isAborted();
}

} // namespace

void SendToApplication(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                       QWidget* window)
{
    if (!BfViewBatch::CheckFolder(BfGetConfiguration()->GetExportDirPath()))
        return;
    std::vector<XpString> files;
    ProgressDialogController progress(ProgressJob::Save, 1, window);
    progress._setDocument(document);
    if (Export(document, application, progress, files))
        StartApplication(application, files);
}

void SendToApplication(const std::vector<XpChosenFile>& pictures, const BfExportParameters& application,
                       QWidget* window)
{
    std::vector<bfBatchFileName> sources;
    for (const XpChosenFile& picture : pictures)
        sources.push_back({picture, {}});
    if (!BfViewBatch::AskAboutChanges(sources) ||
        !BfViewBatch::CheckFolder(BfGetConfiguration()->GetExportDirPath()))
        return;
    std::vector<XpString> files;
    std::vector<XpString> missing;
    if (!ExportFiles(pictures, application, window, files, missing))
        return;
    StartApplication(application, files);
    if (!missing.empty())
        BcPostProblemMessage({{BC_PROBLEM_MISSING, missing}});
}
