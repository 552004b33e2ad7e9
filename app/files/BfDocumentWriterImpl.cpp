#include "BfDocumentWriterImpl.h"

#include "BfDocument.h"
#include "BfDocumentReader.h"
#include "BfDocumentWriter.h"
#include "BfStringsManager.h"
#include "XpExport.h"
#include "XpFileQueries.h"
#include "XpJpegTrailer.h"
#include "XpPathText.h"
#include "XpReadLock.h"
#include "XpThread.h"

namespace {

std::optional<uint32_t> ReadStoredStars(const XpString& path)
{
    uint32_t stars = 0;
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    return codec && codec->GetRating(path, &stars) == XpOK ? std::optional(stars) : std::nullopt;
}

BfDocumentWriter::StarReader readStars = ReadStoredStars;

} // namespace

void BfDocumentWriter::SetStarReader(const StarReader& reader)
{
    readStars = reader;
}

BfDocumentWriterImpl::BfDocumentWriterImpl(BfDocumentWriter* owner, bool updateDocument,
                                           const Picture& picture)
    : m_updateDocument(updateDocument), m_picture(picture), m_owner(owner)
{
}

XpResult BfDocumentWriterImpl::Start(const XpSharedPtr<BfDocument>& document, const XpString& path)
{
    m_document = document;
    m_path = path;
    if (BfNotificationManager* const manager = BfGetNotificationManager())
        manager->AddObserver(this);
    m_work = BfBeginFileWork();
    m_thread = XpThread::Create(Run, this);
    if (m_thread)
        return XpOK;
    m_work.reset();
    return XpErrSync;
}

void BfDocumentWriterImpl::Finish()
{
    if (m_thread)
        XpThread::Join(std::exchange(m_thread, nullptr));
    XpSharedPtr<BfDocument> document; // freed without the lock, on this thread
    const std::lock_guard lock(m_mutex);
    m_owner = nullptr;
    document.swap(m_document);
}

void BfDocumentWriterImpl::Update(const XpSharedPtr<BfNotification>& notification)
{
    const bfNotificationCode* const operation = notification->GetValueOf<bfNotificationCode>();
    if (notification->GetNotificationType() != BF_TYPE_INTERNAL ||
        notification->GetCode() != BF_NOTIFY_PROGRESS_ABORT || !operation || *operation != BF_COMMAND_SAVE)
        return;
    const XpSharedPtr<BfDocument> document = notification->GetDocument();
    {
        const std::lock_guard lock(m_mutex);
        if (!m_owner || !document || document != m_document)
            return;
        m_owner->Cancel();
    }
    document->StopOutput();
}

bool BfDocumentWriterImpl::IsCancelled() const
{
    return m_owner->IsCancelled();
}

void BfDocumentWriterImpl::PostProgress(int percent) const
{
    BfPostProgress(m_document, BF_COMMAND_SAVE, percent);
}

bool BfDocumentWriterImpl::HasFolderLostOriginal() const
{
    const XpString& source = m_document->GetSourcePath();
    return !XpIsFile(source) && XpIsSamePath(XpGetDirectory(source), XpGetDirectory(m_path));
}

int BfDocumentWriterImpl::OnProgress(int percent)
{
    if (IsCancelled() || HasFolderLostOriginal())
        return XpErrCancelled;
    // What takes long with a raw file is its development, which has told of its own progress.
    if (m_document->GetFileKind() != BF_FILE_KIND_RAW)
        PostProgress(percent);
    // The new file is complete, and about to take the old one's place.
    if (percent == 100 && m_stars && XpIsSamePath(m_path, m_document->GetSourcePath()))
        m_stars = readStars(m_path);
    return 0;
}

xpint32 BfDocumentWriterImpl::Run(void* self)
{
    auto& impl = *static_cast<BfDocumentWriterImpl*>(self);
    XpResult result = XpErrNoMemory;
    try {
        result = impl.Save();
    } catch (const std::bad_alloc&) {
    }
    try {
        result = impl.ReportEnd(result);
        impl.m_document->ResumeRendering(); // the display has waited for the save
    } catch (const std::bad_alloc&) {
        // The file is what it is, even if nobody could be told.
    }
    impl.m_owner->SetFinished(result);
    impl.m_work.reset();
    return result;
}

XpResult BfDocumentWriterImpl::Save()
{
    if (HasFolderLostOriginal())
        return XpErrFileNotFound;
    const BfDocSummary& source = *m_document->GetSummary();
    m_isOtherCard = !source.m_origin.IsThere() && BfDocumentReader::IsReplaced(source);
    if (m_isOtherCard && XpIsSamePath(m_path, source.m_sourcePath))
        return XpErrImageReplaced;
    XpResult result = BfCheckTarget(m_path);
    if (result == XpOK)
        result = Write();
    return result == XpErrCancelled && !IsCancelled() ? XpErrFileNotFound : result; // the original has gone
}

XpResult BfDocumentWriterImpl::WritePicture(bfPixmapType type,
                                            const std::function<XpResult(const BfPictureFile&)>& store)
{
    BfPostEvent(m_document, BF_NOTIFY_IMAGE_UPDATED);
    const XpSharedPtr<XpPixmapBase> pixmap =
        BfDocument::DevelopDocumentForOutput(m_document, type, m_picture.colorSpace, m_picture.angle, 0);
    if (!pixmap)
        return XpErrNoMemory;
    BfPostEvent(m_document, BF_COMMAND_SAVE);
    (void)OnProgress(0);

    BfPictureFile picture;
    picture.pixmap = pixmap.get();
    picture.colorSpace = m_picture.colorSpace;
    picture.trim = m_picture.trim;
    picture.isIntoSource = XpIsSamePath(m_path, m_document->GetSourcePath());
    {
        const XpReadLock lock(m_document->GetStateLock());
        picture.sourceTags = m_document->GetImageInformation()->GetTagManager();
        picture.foreign = m_document->GetImageInformation()->GetForeignSegments();
        picture.orientation = m_document->GetImageInformation()->GetOrientation();
    }
    const bool isSideways = picture.orientation % 2;
    picture.rectangle = m_picture.rectangle;
    picture.rectangle.RotateQuadrantInverse(picture.orientation, isSideways ? pixmap->height : pixmap->width,
                                            isSideways ? pixmap->width : pixmap->height);
    // A smaller copy is to be small: it goes without the film of a motion photo. A trimmed picture goes
    // without all that may show what was cut away.
    const bool isSmaller = !picture.rectangle.IsRectEmpty() && (picture.rectangle.Width() < pixmap->width ||
                                                                picture.rectangle.Height() < pixmap->height);
    const bool isTrimmed = isSmaller && picture.trim;
    if (isTrimmed || (isSmaller && !m_updateDocument))
        ForgetFilm(&picture.foreign);
    else if (m_document->GetFileKind() == BF_FILE_KIND_JPEG && !m_isOtherCard)
        picture.trailerSource = m_document->GetFilePath();
    if (isTrimmed)
        ForgetPictures(&picture.sourceTags, &picture.foreign);
    // The tags are as old as the document. The browser may have given its file other stars since.
    if (!m_isOtherCard)
        m_stars = picture.stars = readStars(m_document->GetSourcePath());
    const XpResult result = store(picture);
    if (result == XpOK && m_stars && m_stars != picture.stars) // others were given during the save
        (void)XpImageIo::CreateByPathname(m_path)->SetRating(m_path, *m_stars);
    PostProgress(100);
    return result;
}

XpResult BfDocumentWriterImpl::ReportEnd(XpResult result)
{
    if (result == XpOK) {
        if (m_updateDocument)
            UpdateDocument();
        BfPostEvent(m_document, BF_NOTIFY_FILE_SAVED);
        return XpOK;
    }
    const bool isCancelled = IsCancelled();
    if (!isCancelled)
        BfPostNotification(BfMakePrompt<BfNotificationError>(m_document, BF_COMMAND_SAVE, Explain(result)));
    BfPostEvent(m_document, BF_NOTIFY_SAVE_FINISHED);
    return isCancelled ? BfSaveCancelled : result;
}

XpString BfDocumentWriterImpl::Explain(XpResult result) const
{
    const XpString& source = m_document->GetSourcePath();
    const XpString target = XpGetFileName(m_path);
    // The text says to save elsewhere. That fails for raw files, whose samples come from the original.
    if (HasFolderLostOriginal() && m_document->GetFileKind() != BF_FILE_KIND_RAW)
        return BfFormatString("Errors/File/OriginalGone", m_document->GetName());
    if (!XpIsDirectory(XpGetDirectory(m_path)))
        return BfGetErrorString(XpErrFilePathNotFound, target);
    switch (result) {
    case XpErrImageCodec: // the encoder refuses nothing but the size
        return BfFormatString("Errors/File/TooLargeForJpeg", target);
    case XpErrFileExists: // the target is a link to another kind of file
        return BfFormatString("Errors/File/LeadsToOther/Target", target);
    case XpErrFileAccessDenied: // the texts of these are for files that are read or moved
    case XpErrFileOpenFailed:
    case XpErrFileCopyMove:
    case XpErrFileWrite: {
        const bool isForOthers = BfGetFileKind(m_path) != BF_FILE_KIND_RAW && !XpIsSamePath(m_path, source);
        return isForOthers ? BfGetErrorString(XpErrFileWrite, target)
                           : BfFormatString("Errors/File/SaveElsewhere", target);
    }
    case XpErrImageReplaced:
        if (m_document->GetFileKind() != BF_FILE_KIND_RAW) // it is in memory, and can still be saved
            return BfFormatString("Errors/File/OtherPicture", m_document->GetName());
        break;
    default:
        break;
    }
    return BfGetErrorString(result, BfIsFaultOfSource(result) ? m_document->GetName() : target);
}

void BfDocumentWriterImpl::UpdateDocument()
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(m_path);
    if (const XpSharedPtr<XpTiffTagManager> tags = codec ? codec->GetTiffTagManager(m_path) : nullptr)
        m_document->GetImageInformation()->SetTagManager(tags);
}
