#include "BfDocumentManager.h"

#include "BfConfiguration.h"
#include "BfDocSummary.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentReaderJPEG.h"
#include "BfDocumentReaderKTF.h"
#include "BfDocumentReaderTIFF.h"
#include "BfDocumentWriter.h"
#include "BfExportParameters.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "XpFile.h"
#include "XpFileExtras.h"
#include "XpFilePlace.h"
#include "XpFileQueries.h"
#include "XpFileRevision.h"
#include "XpPathText.h"

#include <algorithm>

namespace {

// A JPEG or TIFF file into which a part of its picture was saved begins at the corner of that part: the
// selection moves with the picture.
void MoveSelectionToOrigin(BfDocument& document)
{
    const XpRect imageRect = document.GetImage(0)->GetImageRect(BF_RESOLUTION_FULL);
    BfImageSelection& selection = *document.GetSelection();
    if ((imageRect.left == 0 && imageRect.top == 0) || !selection.IsValid())
        return;
    const XpRect displayed = document.GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
    XpRect rect = selection.GetRect();
    rect.OffsetRect(-displayed.left, -displayed.top);
    selection.Set(0, rect);
}

void KeepState(BfDocument& document)
{
    BfDocSummary& summary = *document.GetSummary();
    const BfImageInformation& information = *document.GetImageInformation();
    const BfImage& image = *document.GetImage(0);
    summary.m_bClosedBefore = true;
    summary.m_bModified = summary.m_commandHistory.IsEdited(); // it may have lagged behind the history
    summary.m_orientation = information.GetOrientation();
    summary.m_aspectMode = information.GetAspectMode();
    summary.m_displayColorSpace = information.GetDisplayColorSpace();
    summary.m_fullImageRect = image.GetImageRect(BF_RESOLUTION_FULL);
    summary.m_smallImageRect = image.GetImageRect(BF_RESOLUTION_SMALL);
    summary.m_previewImageRect = image.GetImageRect(BF_RESOLUTION_PREVIEW);
    summary.m_parameters = image.GetDevelopmentParameters();
}

XpSharedPtr<BfDocSummary> FindPlace(const std::vector<XpSharedPtr<BfDocSummary>>& summaries,
                                    const XpFilePlace& place)
{
    const auto found = std::ranges::find_if(
        summaries, [&](const auto& summary) { return XpIsSamePlace(summary->m_place, place); });
    return found == summaries.end() ? nullptr : *found;
}

bool AskToGoOn(const XpString& message)
{
    const auto question = BfMakePrompt<BfNotificationWarning>(nullptr, BF_COMMAND_SAVE, message,
                                                              BF_PROMPT_OK | BF_PROMPT_CANCEL);
    return BfAskUser(question) != BF_PROMPT_CANCEL;
}

bool HasFolder(const XpString& path)
{
    bool isThere = false;
    BfRunSlowWork(BfGetString("Messages/DocumentWrite/Name"),
                  [&] { isThere = XpIsDirectory(XpGetDirectory(path)); });
    return isThere;
}

bool HasSixteenBits(BfDocument& document)
{
    constexpr uint16_t bitsPerSample = 258;
    const XpSharedPtr<XpTiffTagManager> tags = document.GetImageInformation()->GetTagManager();
    const XpTiffTagIFD* ifd = tags ? tags->GetIFD(0) : nullptr;
    return ifd && ifd->GetShort(bitsPerSample, true, 0) == 16;
}

// Asks before changes that another program has made to the file are lost. True when there are none, or when
// the user agrees.
bool MayLoseChanges(const BfDocSummary& file)
{
    bool isOutdated = false;
    bool isLost = false;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", file.m_name), [&] {
        isOutdated = file.IsOutdated(XpGetFileRevision(file.m_sourcePath));
        // Raw files and closed ones are saved with the picture that their file holds. When that is another
        // one by now, or that of another memory card, the save refuses and says why: there is nothing to ask.
        const XpSharedPtr<BfDocument> live = BfDocument::GetCurrent();
        const bool isFromFile =
            file.m_fileKind == BF_FILE_KIND_RAW || !live || live->GetSummary().get() != &file;
        isLost = isOutdated && (isFromFile || !file.m_origin.IsThere()) && BfDocumentReader::IsReplaced(file);
    });
    return !isOutdated || isLost ||
           AskToGoOn(BfFormatString("Messages/DocumentWrite/ChangedOutside", file.m_name));
}

// Asks before parts of the file are lost that a save can't write, such as layers. True when there are none,
// or when the user agrees.
bool MayLoseExtras(const BfDocSummary& document)
{
    const XpString& path = document.m_sourcePath;
    if (document.m_fileKind == BF_FILE_KIND_RAW)
        return true;
    XpFileExtras extras;
    bool isRead = true;
    BfRunSlowWork(BfGetString("Messages/DocumentWrite/Name"), [&] {
        XpFile file(path);
        const XpResult opened = file.Open(XpOpenRead, XpNoLock);
        if (opened == XpOK)
            extras = XpFileExtras::Find(&file);
        isRead = opened == XpOK ? !file.HasReadError() : opened == XpErrFileNotFound; // then nothing is lost
    });
    if (!isRead) {
        (void)BfAskUser(BfMakePrompt<BfNotificationError>(
            nullptr, BF_COMMAND_SAVE, BfGetErrorString(XpErrFileRead, XpGetFileName(path))));
        return false;
    }
    const std::pair<bool, const char*> parts[] = {
        {extras.hasLayers, "Warnings/DocumentWrite/Extras/Layers"},
        {extras.hasTransparency, "Warnings/DocumentWrite/Extras/Transparency"},
        {extras.hasSelections, "Warnings/DocumentWrite/Extras/Selections"},
        {extras.hasPages, "Warnings/DocumentWrite/Extras/Pages"},
        {extras.hasInks, "Warnings/DocumentWrite/Extras/Inks"},
        {document.m_bIncomplete, "Warnings/DocumentWrite/Extras/MissingPart"},
    };
    XpString list;
    for (const auto& [isHere, text] : parts)
        if (isHere)
            list += (list.IsEmpty() ? XpString() : XpString(", ")) + BfGetString(text);
    return list.IsEmpty() ||
           AskToGoOn(BfFormatString("Warnings/DocumentWrite/LosesExtras", XpGetFileName(path), list));
}

} // namespace

BfDocumentManager::BfDocumentManager()
{
    if (BfConfiguration* configuration = BfGetConfiguration())
        configuration->SetRedevelop([this] { RedevelopCurrentDocument(); });
}

BfDocumentManager::~BfDocumentManager()
{
    if (BfConfiguration* configuration = BfGetConfiguration())
        configuration->SetRedevelop({});
    if (const XpSharedPtr<BfDocument> document = GetCurrentDocument())
        document->SetWriter({}); // a save that is under way comes to its end first
    BfDocument::SetCurrent({});
}

XpString BfDocumentManager::MakeOutputPath(const XpString& path, int kind)
{
    XpString folder;
    XpString title;
    XpSplitPath(path, &folder, &title, nullptr);
    switch (kind) {
    case BF_FILE_KIND_RAW:
        return folder + title + ".PNX";
    case BF_FILE_KIND_JPEG:
        return folder + title + ".JPG";
    case BF_FILE_KIND_TIFF:
        return folder + title + ".TIF";
    default:
        return folder + title;
    }
}

XpSharedPtr<BfDocumentReader> BfDocumentManager::CreateReader(int kind)
{
    switch (kind) {
    case BF_FILE_KIND_RAW:
        return std::make_shared<BfDocumentReaderKTF>();
    case BF_FILE_KIND_JPEG:
        return std::make_shared<BfDocumentReaderJPEG>();
    case BF_FILE_KIND_TIFF:
        return std::make_shared<BfDocumentReaderTIFF>();
    default:
        return {};
    }
}

BfExportParameters BfDocumentManager::GetOwnFormat(BfDocument& document)
{
    const int kind = document.GetFileKind();
    BfExportParameters parameters;
    parameters.SetType(kind);
    parameters.SetColorSpace(document.GetImageInformation()->GetColorSpace());
    parameters.SetBitCount(kind == BF_FILE_KIND_TIFF && HasSixteenBits(document) ? 16 : 8);
    parameters.SetQuality(3);
    return parameters;
}

XpSharedPtr<BfDocument> BfDocumentManager::GetCurrentDocument() const
{
    return BfDocument::GetCurrent();
}

XpSharedPtr<BfDocument> BfDocumentManager::OpenDocument(const XpString& path, bool makeCurrent)
{
    const XpSharedPtr<BfDocumentReader> reader = CreateReader(BfGetFileKind(path));
    if (!reader)
        return {};
    XpSharedPtr<BfDocSummary> summary = FindSummary(path);
    if (!summary)
        summary = AddTab(std::make_shared<BfDocSummary>(path));
    XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    document->SetOpen(false); // until it has been read: before that it has no state to keep
    document->SetReader(reader);
    if (makeCurrent) {
        m_currentPath = path;
        BfDocument::SetCurrent(document);
    }
    return document;
}

XpSharedPtr<BfDocSummary> BfDocumentManager::AddTab(const XpSharedPtr<BfDocSummary>& summary)
{
    if (const XpSharedPtr<BfDocSummary> open = FindPlace(m_summaries, summary->m_place))
        return open;
    Summaries summaries = m_summaries;
    summaries.push_back(summary);
    SetSummaries(std::move(summaries));
    return summary;
}

void BfDocumentManager::SetSummaries(Summaries summaries)
{
    const std::lock_guard lock(m_summariesMutex);
    m_summaries.swap(summaries);
}

bool BfDocumentManager::CloseDocument(const XpSharedPtr<BfDocument>& document)
{
    if (!document || document != GetCurrentDocument())
        return false;
    document->StopRendering();
    if (const XpSharedPtr<BfDocumentReader> reader = document->GetReader())
        reader->Stop();
    document->SetReader({});
    document->SetWriter({});
    BfDocument::SetCurrent({});
    if (document->IsOpen()) {
        if (document->GetSummary()->m_bSaved && document->GetFileKind() != BF_FILE_KIND_RAW)
            MoveSelectionToOrigin(*document);
        KeepState(*document);
    }
    return true;
}

XpSharedPtr<BfDocSummary> BfDocumentManager::FindSummary(const XpString& path) const
{
    Summaries summaries;
    {
        const std::lock_guard lock(m_summariesMutex);
        summaries = m_summaries;
    }
    const auto found = std::ranges::find(summaries, path, &BfDocSummary::m_sourcePath);
    if (found != summaries.end())
        return *found;
    return summaries.empty() ? nullptr : FindPlace(summaries, XpFilePlace(path));
}

XpSharedPtr<BfDocSummary> BfDocumentManager::GetSummaryAt(unsigned index) const
{
    return index < m_summaries.size() ? m_summaries[index] : nullptr;
}

int BfDocumentManager::GetModifiedCount() const
{
    return int(std::ranges::count_if(m_summaries, [](const auto& summary) { return summary->m_bModified; }));
}

XpString BfDocumentManager::GetNeighbourPath(const XpSharedPtr<BfDocSummary>& summary) const
{
    const auto found = std::ranges::find(m_summaries, summary);
    if (found != m_summaries.begin())
        return found[-1]->m_sourcePath;
    return m_summaries.size() > 1 ? m_summaries[1]->m_sourcePath : XpString();
}

void BfDocumentManager::PutBefore(const XpSharedPtr<BfDocSummary>& place,
                                  const XpSharedPtr<BfDocSummary>& summary)
{
    Summaries summaries = m_summaries;
    if (std::erase(summaries, summary))
        summaries.insert(std::ranges::find(summaries, place), summary);
    SetSummaries(std::move(summaries));
}

void BfDocumentManager::RemoveSummary(const XpSharedPtr<BfDocSummary>& summary)
{
    const XpSharedPtr<BfDocument> current = GetCurrentDocument();
    if (current && current->GetSummary() == summary)
        return;
    Summaries summaries = m_summaries;
    std::erase(summaries, summary);
    SetSummaries(std::move(summaries));
    gRequestedVersionByPath.erase(summary->m_filePath); // left over when the file couldn't be read
}

XpResult BfDocumentManager::CloseSummary(const XpSharedPtr<BfDocSummary>& summary,
                                         const SavingCallback& saving)
{
    const XpSharedPtr<BfDocument> current = GetCurrentDocument();
    if (current && current->GetSummary() == summary)
        return XpOK;
    if (summary->m_bModified) {
        if (const XpResult result = SaveSummaryDocument(summary, saving); result != XpOK)
            return result;
    }
    RemoveSummary(summary);
    return XpOK;
}

XpResult BfDocumentManager::SaveSummaryDocument(const XpSharedPtr<BfDocSummary>& summary,
                                                const SavingCallback& saving)
{
    if (!HasFolder(summary->m_sourcePath)) {
        (void)BfAskUser(BfMakePrompt<BfNotificationError>(
            nullptr, BF_COMMAND_SAVE, BfGetErrorString(XpErrFilePathNotFound, summary->m_name)));
        return XpErrFilePathNotFound;
    }
    const XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    XpString target = summary->m_sourcePath;
    if (document->IsLegacyRaw()) {
        target = AskForConvertedPath(target);
        if (target.IsEmpty())
            return XpErrCancelled;
    }
    if (target == summary->m_sourcePath && !MayReplace(*summary))
        return XpErrCancelled;

    BfDocumentController& controller = *BfGetDocumentController();
    document->SetReader(CreateReader(summary->m_fileKind));
    XpResult result = controller.ReadDocument(document);
    if (result == XpOK) {
        result = controller.SaveWithParameters(document, target, GetOwnFormat(*document));
        if (result == XpOK) {
            if (saving)
                saving(document);
            result = document->GetWriter()->Wait();
        }
        document->SetWriter({});
        controller.CloseDocument(document);
    }
    document->SetReader({});
    return result == BfSaveCancelled ? XpErrCancelled : result;
}

bool BfDocumentManager::MayReplaceOriginal(const XpString& path)
{
    return AskToGoOn(BfFormatString("Warnings/DocumentWrite/ReplaceOriginal", XpGetFileName(path)));
}

bool BfDocumentManager::MayReplace(const BfDocSummary& file)
{
    return MayLoseChanges(file) && MayLoseExtras(file);
}

XpString BfDocumentManager::AskForConvertedPath(const XpString& path) const
{
    XpString target;
    BfRunSlowWork(BfGetString("Messages/DocumentWrite/Name"), [&] { target = ChooseConvertedPath(path); });
    return target;
}

XpString BfDocumentManager::ChooseConvertedPath(const XpString& path) const
{
    XpString target = MakeOutputPath(path, BF_FILE_KIND_RAW);
    if (XpIsSamePath(target, path))
        return MayReplaceOriginal(path) ? path : XpString();
    const XpSharedPtr<BfDocSummary> open = FindSummary(target);
    if (open && open != FindSummary(path)) {
        (void)BfAskUser(BfMakePrompt<BfNotificationError>(
            nullptr, BF_COMMAND_SAVE, BfFormatString("Errors/File/TheFileOpenInEdit", open->m_name)));
        return {};
    }
    const char* const question =
        XpIsFile(target) ? "Warnings/DocumentWrite/ReplaceBeside" : "Warnings/DocumentWrite/NewFileBeside";
    const bool isWanted = AskToGoOn(BfFormatString(question, XpGetFileName(target), XpGetFileName(path)));
    return isWanted ? target : XpString();
}

void BfDocumentManager::RedevelopCurrentDocument()
{
    const XpSharedPtr<BfDocument> document = GetCurrentDocument();
    if (document && document->GetFileKind() == BF_FILE_KIND_RAW)
        BfGetDocumentController()->Redevelop(document);
}
