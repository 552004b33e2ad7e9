#include "BfDocumentReader.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "BfPixmapCache.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "VmPlanar.h"
#include "VmRows.h"
#include "XpColorTransform.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpSingleLock.h"
#include "XpStandardFolders.h"
#include "XpStreamFile.h"

#include <new>

namespace {

// Opens a picture and loads its samples. `image` is empty afterwards unless it can be used, at least in part.
quor_velmic::error LoadImage(FILE* file, int fileKind, const std::stop_token& stop,
                             std::unique_ptr<quor_velmic::IVmImage>* image)
{
    quor_velmic::error code = quor_velmic::OpenImage(*image, file, EngineImageTypeFromFileKind(fileKind));
    if (code == quor_velmic::VmErrorNone)
        code = (*image)->Load(file, stop);
    if (code != quor_velmic::VmErrorNone && code != quor_velmic::VmErrorIncomplete)
        image->reset();
    return code;
}

// Uses all threads and can be stopped, since the profiles of scanners take long.
void ConvertColors(const XpColorProfile& profile, XpColorSpace colorSpace, const std::stop_token& stop,
                   quor_velmic::VmPlanar* picture)
{
    const XpColorTransform transform(profile, colorSpace);
    quor_velmic::VmForRows(0, picture->height - 1, 32, [&](int top, int bottom) {
        for (int y = top; y <= bottom && !stop.stop_requested(); ++y)
            transform.Convert(picture->GetRow(y), picture->GetRow(y), picture->width / 3);
    });
}

} // namespace

std::map<XpString, xpint32> gRequestedVersionByPath;

XpResult BfDocumentReader::Read(const XpSharedPtr<BfDocument>& document)
{
    m_document = document;
    // Closed, so that nobody paints the document while the user answers a question.
    document->SetOpen(false);
    OnProgress(0);
    XpResult result = XpErrNoMemory;
    try {
        result = ReadDocument();
    } catch (const std::bad_alloc&) {
    }
    OnProgress(100);
    m_document.reset();

    if (result == XpErrCancelled)
        return result;
    if (result != XpOK) {
        (void)BfAskUser(BfMakePrompt<BfNotificationError>(
            document, BF_COMMAND_OPEN, BfGetErrorString(result, XpGetFileName(document->GetFilePath()))));
        return result;
    }
    BfPostEvent(document, BF_NOTIFY_DOCUMENT_LOADED);
    if (document->GetSummary()->m_bModified)
        BfPostEvent(document, BF_NOTIFY_DOCUMENT_MODIFIED);
    return XpOK;
}

bool BfDocumentReader::IsReplaced(const BfDocSummary& file)
{
    const quor_velmic::FileHandle source(XpOpenStream(file.m_filePath));
    std::unique_ptr<quor_velmic::IVmImage> image;
    if (source)
        (void)LoadImage(source.get(), file.m_fileKind, {}, &image);
    return image ? image->GetSourcePlanar()->GetFingerprint() != file.m_fingerprint
                 : !file.m_origin.IsThere();
}

int BfDocumentReader::OnProgress(int percent)
{
    BfPostProgress(m_document, BF_COMMAND_OPEN, percent);
    return 0;
}

XpResult BfDocumentReader::ReadFile(File& file)
{
    XpResult result = XpErrNoMemory;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", m_document->GetName()), [&] {
        try {
            const XpString& path = m_document->GetFilePath();
            file.origin = {path, XpGetFolderMark(XpGetDirectory(path))};
            result = XpIsPipeOrDevice(path) ? XpResult(XpErrFileOpenFailed) : DoRead(this, file);
        } catch (const std::bad_alloc&) {
        }
    });
    return m_stop.stop_requested() ? XpErrCancelled : result;
}

XpResult BfDocumentReader::ReadDocument()
{
    File file;
    if (const XpResult result = ReadFile(file))
        return result;
    BfDocSummary& summary = *m_document->GetSummary();
    if (summary.m_bClosedBefore && summary.m_bModified && summary.m_fingerprint != file.fingerprint)
        return XpErrImageReplaced;
    summary.m_fingerprint = file.fingerprint;
    summary.m_origin = file.origin;
    summary.m_bIncomplete = file.isIncomplete;
    if (summary.m_bClosedBefore)
        file.orientation = summary.m_orientation;
    file.pixmap = MakeDisplay(file);
    if (!file.pixmap)
        return XpErrNoMemory;

    const XpSingleLock lock(m_document->GetStateLock());
    FillDocument(file);
    RestoreState();
    if (!m_document->GetSummary()->m_bClosedBefore)
        ShowRequestedVersion();
    if (m_document == BfDocument::GetCurrent()) // no other document shows thumbnails
        m_document->StartVersionThumbnails();
    m_document->SetOpen(true);
    return XpOK;
}

XpResult BfDocumentReader::OpenEngineImage(XpImageIoProgressCallback* progress, File& file) const
{
    XpResult opened = XpOK;
    const quor_velmic::FileHandle source(XpOpenStream(m_document->GetFilePath(), &opened));
    if (!source)
        return opened;
    std::unique_ptr<quor_velmic::IVmImage> image;
    const quor_velmic::error code =
        LoadImage(source.get(), m_document->GetFileKind(), m_stop.get_token(), &image);
    file.isIncomplete = code == quor_velmic::VmErrorIncomplete;
    if (file.isIncomplete && !m_document->GetSummary()->m_bClosedBefore)
        (void)BfAskUser(BfMakePrompt<BfNotificationWarning>(
            m_document, BF_COMMAND_OPEN,
            BfFormatString("Warnings/DocumentRead/Incomplete", XpGetHFSFileName(m_document->GetFilePath())),
            BF_PROMPT_OK));
    else if (code == quor_velmic::VmErrorUnreadable)
        return XpErrFileRead;
    else if (code != quor_velmic::VmErrorNone && !file.isIncomplete)
        return code == quor_velmic::VmErrorNoMemory ? XpErrNoMemory : XpErrImageUnsupported;
    file.fingerprint = image->GetSourcePlanar()->GetFingerprint();
    file.image = std::move(image);
    if (progress)
        (void)progress->OnProgress(80);
    return XpOK;
}

// Makes the pixels of the display, turned as the picture will be shown. They are all 0 until the engine
// writes them.
XpSharedPtr<BfPixmap> BfDocumentReader::MakeDisplay(const File& file)
{
    const auto crop = file.image->GetCropRect();
    const bool isSideways = file.orientation & 1;
    const auto pixels = std::make_shared<XpPixmapNSImageRGBA8>();
    if (pixels->CreateZeroed(isSideways ? crop.GetHeight() : crop.GetWidth(),
                             isSideways ? crop.GetWidth() : crop.GetHeight()) != XpOK)
        return {};
    const auto display = std::make_shared<BfPixmapCache>(pixels);
    display->SetRotateDirection(file.orientation);
    return display;
}

void BfDocumentReader::FillDocument(const File& file)
{
    const auto crop = file.image->GetCropRect();
    BfImage& image = *m_document->GetImage(0);
    BfImageInformation& information = *m_document->GetImageInformation();
    // Forgets the colour modes from an earlier reading: they are added again.
    image.SetDevelopmentParameters({});
    m_document->SetEngineImage(file.image);
    if (file.pixmap)
        image.SetPixmap(file.pixmap, BF_RESOLUTION_FULL);
    image.SetFullSize({crop.GetWidth(), crop.GetHeight()}); // as it lies in the file
    information.SetTagManager(file.tags);
    information.SetForeignSegments(file.foreign);
    information.SetColorSpace(file.colorSpace);
    information.SetOrientation(file.orientation);
    Fill(file);
}

// Gives the document what the tab has kept since the last one was closed.
void BfDocumentReader::RestoreState()
{
    BfDocSummary& summary = *m_document->GetSummary();
    BfImage& image = *m_document->GetImage(0);
    BfImageInformation& information = *m_document->GetImageInformation();
    if (summary.m_bClosedBefore) {
        // The rectangles may be those of a picture that was in the file before.
        const bool isSavedOver =
            summary.m_fileKind != BF_FILE_KIND_RAW && std::exchange(summary.m_bSaved, false);
        XpRect inPicture;
        inPicture.IntersectRect(summary.m_fullImageRect, image.GetImageRect(BF_RESOLUTION_FULL));
        if (!isSavedOver && inPicture == summary.m_fullImageRect) {
            image.SetImageRect(BF_RESOLUTION_FULL, summary.m_fullImageRect);
            if (image.HasResolution(BF_RESOLUTION_SMALL))
                image.SetImageRect(BF_RESOLUTION_SMALL, summary.m_smallImageRect);
            if (image.HasResolution(BF_RESOLUTION_PREVIEW))
                image.SetImageRect(BF_RESOLUTION_PREVIEW, summary.m_previewImageRect);
        }
        image.SetDevelopmentParameters(summary.m_parameters);
        summary.m_viewSettings.SetTwoPane(false);
        information.SetDisplayColorSpace(summary.m_displayColorSpace);
        return;
    }

    const BfConfiguration* const configuration = BfGetConfiguration();
    const XpColorSpace working = configuration ? configuration->GetWorkingColorSpace() : XpColorSpaceUnknown;
    information.SetDisplayColorSpace(working ? working : information.GetColorSpace());
}

void BfDocumentReader::ShowRequestedVersion()
{
    BfVersionStack& versions = *m_document->GetVersionStack();
    const auto request = gRequestedVersionByPath.extract(m_document->GetFilePath());
    const XpSharedPtr<BfVersionData> version = request ? versions.Find(request.mapped()) : nullptr;
    if (!version)
        return;
    versions.SetEditedId(version->GetId());
    m_document->GetImage(0)->SetDevelopmentParameters(*version->GetParameters());
}

void BfDocumentReader::ReadTagsAndProfile(XpImageIo& codec, XpAbstractFile& source, File& file) const
{
    file.tags = codec.GetTiffTagManager(&source, 0);
    file.orientation = file.image->GetRotation();
    if (const XpColorProfile profile = codec.GetColorProfile(&source, 0)) {
        file.colorSpace = profile.FindColorSpace();
        if (file.colorSpace == XpColorSpaceUnknown) {
            const auto description = codec.GetICCProfile(&source, 0);
            const XpString name = description ? description->GetDescription() : XpString();
            file.colorSpace = AskForColorSpace(
                name.IsEmpty() ? BfGetString("Warnings/DocumentRead/UnnamedColorProfile") : name);
            ConvertColors(profile, file.colorSpace, m_stop.get_token(), file.image->GetSourcePlanar());
        }
    } else {
        file.colorSpace =
            file.tags && file.tags->IsColorSpaceUncalibrated() ? XpColorSpaceAdobeRgb : XpColorSpaceSrgb;
    }
    file.image->SetColorSpace(file.colorSpace);
}

XpColorSpace BfDocumentReader::AskForColorSpace(const XpString& profileName) const
{
    BfDocSummary& summary = *m_document->GetSummary();
    if (!summary.m_bClosedBefore) {
        const auto question = BfMakePrompt<BfNotificationWarning>(
            m_document, BF_NOTIFY_EMBEDDED_PROFILE,
            BfFormatString("Warnings/DocumentRead/FoundEmbeddedColorProfile",
                           XpGetHFSFileName(m_document->GetFilePath()), profileName),
            BF_PROMPT_YES | BF_PROMPT_NO);
        summary.m_embeddedProfileColorSpace =
            BfAskUser(question) == BF_PROMPT_YES ? XpColorSpaceAdobeRgb : XpColorSpaceSrgb;
    }
    return summary.m_embeddedProfileColorSpace;
}
