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
#include <QProcess>

namespace {

// On its own: it goes on when this program ends.
bool StartApplication(const XpString& program, const XpString& file)
{
    QStringList command;
    for (const XpString& word : MakeStartCommand(program, file))
        command << ToQString(word);
    return !command.isEmpty() && QProcess::startDetached(command.takeFirst(), command);
}

// Empty when the picture was not written; the user knows why.
XpString Export(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                QWidget* window)
{
    if (!BfViewBatch::CheckFolder(BfGetConfiguration()->GetExportDirPath()))
        return "";
    ProgressDialogController progress(ProgressJob::Save, 1, window);
    progress._setDocument(document);
    XpString file;
    if (BfGetDocumentController()->ExportWithParameters(document, application, file) != XpOK)
        return "";
    progress.exec();
    return document->GetWriter()->Wait() == XpOK ? file : XpString();
}

} // namespace

void SendToApplication(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                       QWidget* window)
{
    const XpString file = Export(document, application, window);
    if (!file.IsEmpty() && !StartApplication(application.GetPath(), file))
        MessageDialogController(
            ToQString(BfFormatString("Errors/RegisteredPrograms/NotStarted", application.GetName())),
            BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)
            ._doModal();
}

void SendToApplication(const XpChosenFile& path, const BfExportParameters& application, QWidget* window)
{
    if (!BfViewBatch::AskAboutChanges({{path, {}}}))
        return;
    bool isThere = false;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(path)),
                  [&] { isThere = path.IsThere(); });
    if (!isThere)
        return BcPostProblemMessage({{BC_PROBLEM_MISSING, {path}}});
    const auto summary = std::make_shared<BfDocSummary>(path);
    const XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    document->SetReader(BfDocumentManager::CreateReader(summary->m_fileKind));
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const XpResult result = BfGetDocumentController()->ReadDocument(document);
    QApplication::restoreOverrideCursor();
    if (result == XpOK) {
        SendToApplication(document, application, window);
        BfGetDocumentController()->CloseDocument(document);
    }
    document->SetReader({});
}
