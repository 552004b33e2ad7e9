#include "BfCommandVersionEdit.h"
#include "BfDocSummary.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentReader.h"
#include "BfStringsManager.h"
#include "XpSingleLock.h"
#include "XpStandardFolders.h"

namespace {

XpSharedPtr<BfNotificationWithPrompt> MakeUnsupportedFileError(const XpSharedPtr<BfDocument>& document,
                                                               const XpString& name)
{
    return BfMakePrompt<BfNotificationError>(document, BF_COMMAND_OPEN,
                                             BfFormatString("Errors/DocumentRead/NonSupportedFile", name));
}

// JPEG and TIFF files take fewer settings than raw files. The user is told once for each tab, until a check
// box ends it for good.
void TellWhatOpens(const XpSharedPtr<BfDocument>& document)
{
    static bool s_isShown = false;
    const int kind = document->GetFileKind();
    if (s_isShown || document->GetSummary()->m_bClosedBefore || kind == BF_FILE_KIND_RAW)
        return;
    const bool isJpeg = kind == BF_FILE_KIND_JPEG;
    const auto message = BfMakePrompt<BfNotificationInformation>(
        document, BF_COMMAND_OPEN,
        BfGetString(isJpeg ? "Messages/DocumentRead/OpenJPEGFileAtFirst"
                           : "Messages/DocumentRead/OpenTIFFFileAtFirst"));
    message->SetCheckMessage(BfGetString("Messages/NotDisplayedAgain"));
    message->SetCheckSignature(isJpeg ? "OpenJPEGFileAtFirst" : "OpenTIFFFileAtFirst");
    s_isShown = true;
    (void)BfAskUser(message);
    s_isShown = false;
}

} // namespace

XpSharedPtr<BfDocument> BfDocumentController::OpenDocument(const XpString& path, XpResult& result)
{
    if (BfGetFileKind(path) == BF_FILE_KIND_NONE) {
        result = XpErrFileOpenFailed;
        (void)BfAskUser(MakeUnsupportedFileError({}, XpGetHFSFileName(path)));
        return {};
    }

    BfDocumentManager& manager = *BfGetDocumentManager();
    if (const XpSharedPtr<BfDocument> before = manager.GetCurrentDocument()) {
        (void)LeaveTwoPane(before);
        CloseDocument(before);
    }
    XpSharedPtr<BfDocument> document = manager.OpenDocument(path, true);
    TellWhatOpens(document);
    // The user may open another file while a message or question is there.
    const auto isLive = [&] { return document == manager.GetCurrentDocument(); };
    result = isLive() ? ReadDocument(document) : XpErrCancelled;
    if (result == XpOK && isLive()) {
        ShowRequestedVersion(document);
        return document;
    }
    if (result == XpOK) {
        result = XpErrCancelled;
        CloseDocument(document);
    }
    manager.CloseDocument(document);
    // The tab stays when it was left before its file was read: the user can choose it again.
    if (result != XpErrCancelled && !document->GetSummary()->m_bClosedBefore)
        manager.RemoveSummary(document->GetSummary());
    return {};
}

XpResult BfDocumentController::ReadDocument(const XpSharedPtr<BfDocument>& document)
{
    if (const XpSharedPtr<BfDocumentReader> reader = document->GetReader())
        return reader->Read(document);
    BfPostNotification(MakeUnsupportedFileError(document, document->GetName()));
    return XpErrNoObject;
}

void BfDocumentController::ShowRequestedVersion(const XpSharedPtr<BfDocument>& document)
{
    const auto request = gRequestedVersionByPath.extract(document->GetFilePath());
    const BfVersionStack& versions = *document->GetVersionStack();
    if (request && versions.Find(request.mapped()) && request.mapped() != versions.GetEditedId())
        BfExecuteCommand(std::make_shared<BfCommandVersionEdit>(document, request.mapped()));
}

void BfDocumentController::CloseDocument(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    document->SetWriter({}); // a save that is under way comes to its end first
    {
        const XpSingleLock operation(document->GetOperationLock());
        document->ReleaseRenderBuffers();
        BfGetDocumentManager()->CloseDocument(document);
        const XpSingleLock lock(document->GetStateLock());
        document->SetOpen(false);
        document->GetImage(0)->Clear();
        document->GetImage(1)->Clear();
    }
    // Frees the picture at once, since the next one needs the memory. Notifications may keep the document
    // itself for a moment.
    document->SetEngineImage({});
    BfPostEvent(document, BF_NOTIFY_DOCUMENT_CLOSED);
}
