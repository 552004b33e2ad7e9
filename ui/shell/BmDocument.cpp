#include "BmDocument.h"

#include "BcLabelInfo.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "DialogParent.h"
#include "LaunchFiles.h"
#include "MainThread.h"
#include "ProgressDialogController.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <optional>
#include <vector>

namespace {

// Returns the index that the edited version will have in the file. The version as shot is always the first
// there, even if it isn't among `versions`.
xpint32 GetPlaceInFile(const BfVersionStack& versions)
{
    xpint32 place = 0;
    for (unsigned i = 0; i < versions.GetCount(); ++i) {
        const xpint32 id = versions.GetIdAt(i);
        place += id != BfVersionStack::AsShotVersionId();
        if (id == versions.GetEditedId())
            return place;
    }
    return 0;
}

// Finds out which stars and labels belong to these files of one folder. Called before they are written anew:
// afterwards nobody could tell.
void FindLabels(const std::vector<XpString>& paths)
{
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"), [&] {
        BcLabelInfo& labels = BcLabelInfo::GetInstance();
        const XpString folder = XpGetDirectory(paths.front());
        // On a memory card, files that have exchanged their names can only be told apart by their pixels,
        // which are about to change.
        if (!XpKeepsFileNumbers(folder))
            return labels.Follow(folder, {});
        for (const XpString& path : paths)
            labels.Recognize(path);
    });
}

// Finds the stars of a picture that is about to be copied, for the copy to have them, too. New stars of a
// protected file are only in the label file, which may not have been read yet.
void FindStars(const XpString& path)
{
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"), [&] {
        if (XpIsPathReadOnly(path))
            BcLabelInfo::GetInstance().Recognize(path);
    });
}

void ConfirmLabels(const XpString& path)
{
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"), [&] { BcLabelInfo::GetInstance().Confirm(path); });
}

// Gives a new file the stars and labels of its original before it is written, in case that is interrupted.
void SendLabelsAhead(const XpChosenFile& original, const XpString& path)
{
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"),
                  [&] { BcLabelInfo::GetInstance().HandOnAhead(original, path); });
}

void TakeLabelsBack(const XpString& path)
{
    BfRunSlowWork(BfGetString("Messages/SaveLabels/Name"), [&] {
        if (!XpIsFile(path))
            BcLabelInfo::GetInstance().LetGo(path);
    });
}

// Shows a new file in the browser. If it takes the place of `original`, it gets the stars and labels of that,
// and is selected instead of it.
void ShowNewFile(const XpString& path, const XpChosenFile& original = {})
{
    BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(path)), [&] {
        BcLabelInfo::GetInstance().Confirm(path);
        if (!original.GetPath().IsEmpty())
            BcLabelInfo::GetInstance().HandOn(original, path);
        if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
            browser->AddFile(path, original);
    });
}

} // namespace

BmDocument::BmDocument(const BmParts& parts, LaunchFiles& launchFiles)
    : m_parts(parts), m_launchFiles(launchFiles)
{
    m_view->Observe();
}

void BmDocument::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    m_view->SetDocument(document);
}

bool BmDocument::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    const bfNotificationCode code = (*notification)->GetCode();
    if (code != BF_NOTIFY_COMMAND_HISTORY_CHANGED && code != BF_NOTIFY_DOCUMENT_MODIFIED)
        return false;
    CallOnMainThread(this, [this, code, document = (*notification)->GetDocument()] {
        // If the user has left the tab meanwhile, its state was stored then.
        if (!document || document != m_view->GetDocument())
            return;
        BfDocSummary& summary = *document->GetSummary();
        summary.m_bModified = code == BF_NOTIFY_DOCUMENT_MODIFIED || summary.m_commandHistory.IsEdited();
        emit EditedChanged();
    });
    return false;
}

XpResult BmDocument::Save(AfterSave after)
{
    const XpSharedPtr<BfDocument> document = m_view->GetDocument();
    if (!document)
        return XpErrNoObject;
    BmSaveTarget target;
    target.path = document->GetSourcePath();
    target.parameters = BfDocumentManager::GetOwnFormat(*document);
    if (document->IsLegacyRaw())
        target.path = BfGetDocumentManager()->AskForConvertedPath(target.path);
    if (target.path.IsEmpty())
        return XpErrCancelled;
    const Into into = target.path == document->GetSourcePath() ? Into::OwnFile : Into::NewFile;
    const XpResult result = Write(document, target, into);
    if (result == XpOK && after == AfterSave::GoOn)
        GoOn(document, target.path, into);
    return result;
}

void BmDocument::SaveUnderNewName(bool isExport)
{
    const XpSharedPtr<BfDocument> document = m_view->GetDocument();
    if (!document || !m_parts.askForTarget)
        return;
    m_parts.askForTarget(document, isExport, FindDialogParent(), [&](const BmSaveTarget& target) {
        const bool isOwnFile = BfGetDocumentManager()->FindSummary(target.path) == document->GetSummary();
        const Into into = isOwnFile ? Into::OwnFile : isExport ? Into::Copy : Into::NewFile;
        const XpResult result = Write(document, target, into);
        if (result == XpOK)
            GoOn(document, target.path, into);
        // A raw file is made from the samples of the old one. If these can't be read, no other name and no
        // other folder helps.
        const bool isHopeless = target.parameters.GetType() == BF_FILE_KIND_RAW && BfIsFaultOfSource(result);
        return result == XpOK || result == BfSaveCancelled || isHopeless;
    });
}

XpResult BmDocument::Write(const XpSharedPtr<BfDocument>& document, const BmSaveTarget& target, Into into)
{
    if (into != Into::NewFile)
        return WriteFile(document, target, into);
    SendLabelsAhead(document->GetSummary()->m_origin, target.path);
    const XpResult result = WriteFile(document, target, into);
    if (result == XpOK)
        BfGetDocumentManager()->SetCurrentPath(target.path);
    else
        TakeLabelsBack(target.path);
    return result;
}

XpResult BmDocument::WriteFile(const XpSharedPtr<BfDocument>& document, const BmSaveTarget& target, Into into)
{
    const bool isOwnFile = into == Into::OwnFile;
    if (isOwnFile && !BfDocumentManager::MayReplace(*document->GetSummary()))
        return XpErrCancelled;
    FindLabels({target.path});
    if (into == Into::Copy)
        FindStars(document->GetSourcePath());
    const BfExportParameters& parameters = target.parameters;
    const XpRect* const rect = parameters.m_targetRect.IsRectEmpty() ? nullptr : &parameters.m_targetRect;
    const XpColorSpace colorSpace = parameters.GetColorSpace();
    BfDocumentController& controller = *BfGetDocumentController();
    std::optional<ProgressDialogController> ownProgress;
    ProgressDialogController& progress =
        m_sharedProgress ? *m_sharedProgress : ownProgress.emplace(ProgressJob::Save, 1, FindDialogParent());
    progress._setDocument(document);

    XpResult result = XpErrGeneric;
    switch (parameters.GetType()) {
    case BF_FILE_KIND_RAW:
        result = controller.SaveRaw(isOwnFile, document, target.path, colorSpace);
        break;
    case BF_FILE_KIND_JPEG:
        result = controller.ExportJpeg(isOwnFile, document, target.path, colorSpace, parameters.GetQuality(),
                                       rect, target.angle, parameters.m_bTrimming);
        break;
    case BF_FILE_KIND_TIFF:
        result = controller.ExportTiff(isOwnFile, document, target.path, colorSpace, parameters.GetBitCount(),
                                       rect, target.angle, parameters.m_bTrimming);
        break;
    }
    if (result != XpOK)
        return result;
    result = WaitForEnd(progress, document, into == Into::Copy);
    document->SetWriter({}); // document and writer keep each other alive
    if (result != XpOK)
        return result;
    if (isOwnFile) {
        ConfirmLabels(target.path);
        m_launchFiles.ReportSaved(target.path);
        return XpOK;
    }
    ShowNewFile(target.path, into == Into::NewFile ? document->GetSummary()->m_origin : XpChosenFile());
    return XpOK;
}

XpResult BmDocument::WaitForEnd(ProgressDialogController& progress, const XpSharedPtr<BfDocument>& document,
                                bool isCopy)
{
    // The session may end meanwhile, and save the document with another writer.
    const XpSharedPtr<BfDocumentWriter> writer = document->GetWriter();
    if (!isCopy)
        m_saving = document;
    progress.exec();
    m_saving.reset();
    return writer->Wait();
}

bool BmDocument::HasWritten(const XpSharedPtr<BfDocSummary>& file) const
{
    const XpSharedPtr<BfDocumentWriter> writer = m_saving ? m_saving->GetWriter() : nullptr;
    return writer && m_saving->GetSummary() == file && writer->IsFinished() && writer->GetResult() == XpOK;
}

void BmDocument::GoOn(const XpSharedPtr<BfDocument>& document, const XpString& path, Into into)
{
    if (into == Into::OwnFile)
        FinishOwnFile(document);
    if (into == Into::NewFile)
        emit Moved(path, GetPlaceInFile(*document->GetVersionStack()));
}

void BmDocument::FinishOwnFile(const XpSharedPtr<BfDocument>& document)
{
    BfDocSummary& summary = *document->GetSummary();
    BfGetDocumentController()->ClearHistory(document);
    summary.m_bModified = false;
    summary.m_bSaved = true;
    // The settings of a JPEG or TIFF file are in its pixels now: kept beside them, they would work twice.
    emit Saved(summary.m_fileKind != BF_FILE_KIND_RAW);
}

XpResult BmDocument::SaveStored(const XpSharedPtr<BfDocSummary>& file)
{
    // A raw file of an older format is saved into a new file beside it, which may replace another one.
    FindLabels({file->m_sourcePath, BfDocumentManager::MakeOutputPath(file->m_sourcePath, file->m_fileKind)});
    return BfGetDocumentManager()->CloseSummary(
        file, [this](const XpSharedPtr<BfDocument>& document) { FollowSave(document); });
}

void BmDocument::FollowSave(const XpSharedPtr<BfDocument>& document)
{
    const XpSharedPtr<BfDocumentWriter> writer = document->GetWriter();
    const bool isNewFile = !(writer->GetPath() == document->GetSourcePath());
    if (isNewFile)
        SendLabelsAhead(document->GetSummary()->m_origin, writer->GetPath());
    std::optional<ProgressDialogController> ownProgress;
    ProgressDialogController& progress =
        m_sharedProgress ? *m_sharedProgress : ownProgress.emplace(ProgressJob::Save, 1, FindDialogParent());
    progress._setDocument(document);
    const bool isWritten = WaitForEnd(progress, document, false) == XpOK;
    if (isWritten && isNewFile)
        ShowNewFile(writer->GetPath(), document->GetSummary()->m_origin);
    else if (isWritten)
        ConfirmLabels(writer->GetPath());
    else if (isNewFile)
        TakeLabelsBack(writer->GetPath());
}
