#include "XpImageIo.h"

#include "XpClaim.h"
#include "XpDateTime.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRevision.h"
#include "XpFileType.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoKTF_RAW.h"
#include "XpImageIoTiff.h"
#include "XpMemoryFile.h"
#include "XpOrientation.h"
#include "XpResize.h"
#include "XpSrgbConversion.h"
#include "XpTiffTagTexts.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"
#include "XpXmp.h"

#include <type_traits>

namespace {

constexpr uint16_t tagColourProfile = 34675;

// Sets the date of change to now, unless the picture has no date taken: then that is its only date.
void StampDateTime(XpAbstractFile* file, int64_t headerPosition)
{
    XpTiffWalker walker(file, headerPosition);
    XpTiffWalker::Entry taken;
    const int64_t exif = walker.ReadHeader() == XpOK ? walker.FindExifIFD() : 0;
    if (!exif || !walker.Find(exif, tagDateTimeOriginal, &taken) || !XpIsExifDate(walker.ReadText(taken)))
        return;
    // A failure doesn't matter: the file may have no such date, and what the user wanted is changed already.
    (void)XpTiffTagManager::SetDateTimeInPlace(file, headerPosition, XpDateTime::GetCurrentTime(), true);
}

} // namespace

XpSharedPtr<XpImageIo> XpImageIo::CreateByPathname(const XpString& path)
{
    return CreateByFileType(XpGetFileTypeCode(path));
}

XpSharedPtr<XpImageIo> XpImageIo::CreateByFileType(uint32_t fileType)
{
    // All kinds of JPEG pictures, also those inside other files.
    if ((fileType >> 8 & 0xFF) == 1)
        return std::make_shared<XpImageIoJpeg>();
    switch (fileType) {
    case XpFileTypeTiff:
        return std::make_shared<XpImageIoTiff>();
    case XpFileTypeKTF:
    case XpFileTypeKT2:
    case XpFileTypePNX:
        return std::make_shared<XpImageIoKTF_RAW>(XpFileType(fileType));
    default:
        return {};
    }
}

// Opens the file and calls `operation` with it, which returns either an XpResult, or an object and sets
// m_lastError. When a part of the file can't be read, this fails: the rest would pass for the whole.
template <class Operation>
auto XpImageIo::ReadFile(const XpString& path, const Operation& operation)
{
    using Answer = std::invoke_result_t<Operation, XpAbstractFile*>;
    SetPath(path);
    XpFile file(path);
    file.SetStop(m_stop);
    const XpResult opened = file.Open(XpOpenRead, XpNoLock);
    if constexpr (std::is_same_v<Answer, XpResult>) {
        const XpResult result = opened == XpOK ? operation(&file) : opened;
        m_hasReadError = opened != XpOK || file.HasReadError();
        return file.HasReadError() ? XpErrFileRead : result;
    } else {
        m_lastError = opened;
        Answer answer = opened == XpOK ? operation(&file) : Answer();
        m_hasReadError = opened != XpOK || file.HasReadError();
        if (!file.HasReadError())
            return answer;
        m_lastError = XpErrFileRead;
        return Answer();
    }
}

XpImageIo::Picture XpImageIo::LoadFrom(const XpString& path,
                                       const std::function<Picture(XpAbstractFile*)>& load)
{
    return ReadFile(path, load);
}

XpResult XpImageIo::ChangeFile(const XpString& path, const std::function<XpResult(XpAbstractFile*)>& change)
{
    if (!XpIsFile(path))
        return XpErrFileNotFound;
    SetPath(path);
    // Two changes at the same time could undo each other. The claim is on the file's number, because a file
    // may have several names.
    const XpClaim claim(XpGetFileNumber(path));
    XpOwnChange ownChange(path);
    XpFile file(path);
    if (const XpResult result = file.Open(XpOpenChange, XpNoLock))
        return result;
    const XpResult result = change(&file);
    (void)file.Flush(); // Close returns the error
    ownChange.Note();
    const XpResult closed = file.Close();
    return result == XpOK ? closed : result;
}

XpImageIo::Picture XpImageIo::Load(const XpString& path, xpint32 divisor, XpImageIoProgressCallback* progress,
                                   bool convert, bool orient)
{
    return ReadFile(path,
                    [&](XpAbstractFile* file) { return Load(file, 0, divisor, progress, convert, orient); });
}

XpImageIo::Picture XpImageIo::Load(XpAbstractFile*, int64_t, xpint32, XpImageIoProgressCallback*, bool, bool)
{
    m_lastError = XpErrImageNotImplemented;
    return nullptr;
}

XpImageIo::Picture XpImageIo::LoadScaled(const XpString& path, XpSize maxSize,
                                         XpImageIoProgressCallback* progress, bool convert, bool orient)
{
    return ReadFile(
        path, [&](XpAbstractFile* file) { return LoadScaled(file, 0, maxSize, progress, convert, orient); });
}

XpImageIo::Picture XpImageIo::LoadScaled(XpAbstractFile* file, int64_t offset, XpSize maxSize,
                                         XpImageIoProgressCallback* progress, bool convert, bool orient)
{
    XpSize size;
    m_lastError =
        maxSize.w > 0 && maxSize.h > 0 ? GetAvailableDimension(file, offset, &size) : XpErrImageBadParameter;
    if (m_lastError != XpOK)
        return nullptr;
    const xpint32 ratio = std::max(size.h / maxSize.h, size.w / maxSize.w);
    const xpint32 divisor = ratio >= 8 ? 8 : ratio >= 4 ? 4 : ratio >= 2 ? 2 : 1;
    Picture picture = Load(file, offset, divisor, progress, convert, orient);
    return picture ? FitPicture(std::move(picture), maxSize) : nullptr;
}

XpSize XpImageIo::FitSize(XpSize size, XpSize maxSize)
{
    XpSize fitted;
    XpFitSize(size.w, size.h, maxSize.w, maxSize.h, fitted.w, fitted.h);
    return fitted;
}

XpImageIo::Picture XpImageIo::FitPicture(Picture picture, XpSize maxSize)
{
    const XpSize fitted = FitSize({picture->width, picture->height}, maxSize);
    m_lastError = ResizePixmap(picture.get(), fitted.w, fitted.h);
    return m_lastError == XpOK ? std::move(picture) : nullptr;
}

XpImageIo::Picture XpImageIo::LoadThumbnail(const XpString& path)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return LoadThumbnail(file, 0); });
}

XpResult XpImageIo::GetAvailableDimension(const XpString& path, XpSize* size)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return ReadDimension(file, 0, size, false); });
}

XpResult XpImageIo::GetAvailableDimension(XpAbstractFile* file, int64_t offset, XpSize* size)
{
    return ReadDimension(file, offset, size, false);
}

XpResult XpImageIo::GetDimension(const XpString& path, XpSize* size)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return ReadDimension(file, 0, size, true); });
}

XpResult XpImageIo::GetDimension(XpAbstractFile* file, int64_t offset, XpSize* size)
{
    return ReadDimension(file, offset, size, true);
}

XpSharedPtr<XpTiffTagManager> XpImageIo::GetTiffTagManager(const XpString& path)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return GetTiffTagManager(file, 0); });
}

XpSharedPtr<XpTiffTagManager> XpImageIo::GetTiffTagManager(XpAbstractFile* file, int64_t offset)
{
    m_lastError = CheckFormat(file, offset);
    if (m_lastError != XpOK)
        return {};
    auto tags = std::make_shared<XpTiffTagManager>();
    if (tags->Load(file, GetTiffTagKind()))
        return tags;
    m_lastError = XpErrImageUnsupported;
    return {};
}

std::unique_ptr<XpMemoryFile> XpImageIo::GetICCProfileAsBytes(const XpString& path)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return GetICCProfileAsBytes(file, 0); });
}

std::unique_ptr<XpMemoryFile> XpImageIo::GetICCProfileAsBytes(XpAbstractFile* file, int64_t offset)
{
    const auto tags = GetTiffTagManager(file, offset);
    m_lastError = tags ? XpErrImageTagMissing : XpErrImageUnsupported;
    const XpTiffTagIFD* ifd = tags ? tags->GetIFD(0) : nullptr;
    const XpTiffTagData* profile = ifd ? ifd->FindTag(tagColourProfile) : nullptr;
    if (!profile)
        return nullptr;
    auto bytes = std::make_unique<XpMemoryFile>();
    m_lastError = bytes->Write(profile->GetRawData(), profile->GetRawDataSize());
    return m_lastError == XpOK ? std::move(bytes) : nullptr;
}

XpColorProfile XpImageIo::GetColorProfile(XpAbstractFile* file, int64_t offset)
{
    const auto bytes = GetICCProfileAsBytes(file, offset);
    return bytes ? XpColorProfile(std::span(bytes->GetBuffer(), size_t(bytes->GetSize()))) : XpColorProfile();
}

void XpImageIo::ConvertToSrgb(XpPixmapNSImageRGBA8* picture, XpAbstractFile* file, int64_t offset,
                              bool isAdobeRgb)
{
    if (const XpColorProfile profile = GetColorProfile(file, offset))
        ConvertProfileToSrgb(picture, profile);
    else if (isAdobeRgb)
        ConvertAdobeRGBToSrgb(picture);
    m_lastError = XpOK; // a missing profile is no error
}

std::unique_ptr<icc_profile> XpImageIo::GetICCProfile(const XpString& path)
{
    return ReadFile(path, [&](XpAbstractFile* file) { return GetICCProfile(file, 0); });
}

std::unique_ptr<icc_profile> XpImageIo::GetICCProfile(XpAbstractFile* file, int64_t offset)
{
    const auto bytes = GetICCProfileAsBytes(file, offset);
    if (!bytes)
        return nullptr;
    auto profile = std::make_unique<icc_profile>();
    m_lastError = bytes->Seek(0);
    if (m_lastError == XpOK)
        m_lastError = profile->Read(bytes.get());
    return m_lastError == XpOK ? std::move(profile) : nullptr;
}

XpResult XpImageIo::SetOrientation(const XpString& path, int quarterTurns)
{
    return ChangeFile(path, [&](XpAbstractFile* file) { return SetOrientation(file, 0, quarterTurns); });
}

XpResult XpImageIo::SetOrientation(XpAbstractFile* file, int64_t offset, int quarterTurns)
{
    if (const XpResult result = CheckFormat(file, offset))
        return result;
    const int64_t header = file->Tell();
    XpResult result = XpTiffTagManager::SetOrientationInPlace(file, header, quarterTurns, false);
    if (result == XpOK)
        result = XpUpdateXmpOrientation(file, offset, header);
    if (result == XpOK)
        StampDateTime(file, header);
    return result;
}

XpResult XpImageIo::SetDateTime(const XpString& path, const XpDateTime& date, bool setFileTime)
{
    return ChangeFile(path, [&](XpAbstractFile* file) { return SetDateTime(file, 0, date, setFileTime); });
}

XpResult XpImageIo::SetDateTime(XpAbstractFile* file, int64_t offset, const XpDateTime& date,
                                bool setFileTime)
{
    if (const XpResult result = CheckFormat(file, offset))
        return result;
    return XpTiffTagManager::SetDateTimeInPlace(file, file->Tell(), date, setFileTime);
}

XpResult XpImageIo::SetDateTimeOriginal(const XpString& path, const XpDateTime& date)
{
    return ChangeFile(path, [&](XpAbstractFile* file) { return SetDateTimeOriginal(file, 0, date); });
}

XpResult XpImageIo::SetDateTimeOriginal(XpAbstractFile* file, int64_t offset, const XpDateTime& date)
{
    if (const XpResult result = CheckFormat(file, offset))
        return result;
    const int64_t header = file->Tell();
    const XpResult result = XpTiffTagManager::SetDateTimeOriginalInPlace(file, header, date);
    if (result == XpOK)
        StampDateTime(file, header);
    return result;
}

XpResult XpImageIo::GetRating(const XpString& path, uint32_t* rating)
{
    return AccessRating(path, false, rating);
}

XpResult XpImageIo::SetRating(const XpString& path, uint32_t rating)
{
    return AccessRating(path, true, &rating);
}

XpResult XpImageIo::AccessRating(const XpString& path, bool write, uint32_t* rating)
{
    if (XpGetFileTypeCode(path) == XpFileTypeKTF)
        return XpErrImageTagMissing;
    // The maker notes of raw files have no header.
    const XpPictureKind kind = XpGetPictureKind(path);
    const bool headerRequired = kind == XpPictureKind::Jpeg || kind == XpPictureKind::Tiff;
    const auto access = [&](XpAbstractFile* file) {
        const XpResult result = CheckFormat(file, 0);
        return result == XpOK
                   ? XpTiffTagManager::AccessRatingInPlace(file, file->Tell(), write, rating, headerRequired)
                   : result;
    };
    return write ? ChangeFile(path, access) : ReadFile(path, access);
}

XpResult XpImageIo::CheckFormat(XpAbstractFile*, int64_t)
{
    return XpErrImageUnsupported;
}

XpResult XpImageIo::ReadDimension(XpAbstractFile*, int64_t, XpSize*, bool)
{
    return XpErrImageNotImplemented;
}

XpResult XpImageIo::CheckTiffHeader(XpAbstractFile* file, int64_t offset)
{
    if (const XpResult result = file->Seek(offset))
        return result;
    char mark[2] = {};
    if (const XpResult result = file->ReadExact(mark, sizeof mark))
        return result;
    const bool isTiff = mark[0] == mark[1] && (mark[0] == 'M' || mark[0] == 'I');
    return isTiff ? file->Seek(offset) : XpErrImageUnsupported;
}

XpImageIo::Picture XpImageIo::ApplyOrientation(Picture picture, uint16_t orientation)
{
    if (!picture) {
        m_lastError = XpErrNoMemory;
        return nullptr;
    }
    const ptrdiff_t width = picture->width;
    const ptrdiff_t height = picture->height;
    // Where the first pixel goes in the turned picture, and the steps to its right and its lower neighbour.
    struct Way
    {
        ptrdiff_t first, right, below;
    };
    const Way ways[] = {
        {width - 1, -1, width},             // 2
        {width * height - 1, -1, -width},   // 3
        {width * (height - 1), 1, -width},  // 4
        {0, height, 1},                     // 5
        {height - 1, height, -1},           // 6
        {width * height - 1, -height, -1},  // 7
        {(width - 1) * height, -height, 1}, // 8
    };
    if (orientation < 2 || orientation > 8)
        return picture;
    const auto [first, right, below] = ways[orientation - 2];
    auto turned = std::make_unique<XpPixmapNSImageRGBA8>();
    const bool isSideways = XpIsSideways(orientation);
    if (turned->Create(xpint32(isSideways ? height : width), xpint32(isSideways ? width : height)) != XpOK)
        return picture;
    const auto* source = reinterpret_cast<const uint32_t*>(picture->buffer);
    auto* const target = reinterpret_cast<uint32_t*>(turned->buffer);
    // In bands of rows, so that cache lines of both pictures are used up before others replace them.
    constexpr ptrdiff_t band = 16;
    for (ptrdiff_t top = 0; top < height; top += band)
        for (ptrdiff_t x = 0; x < width; ++x)
            for (ptrdiff_t y = top; y < std::min(top + band, height); ++y)
                target[first + x * right + y * below] = source[y * width + x];
    return turned;
}

XpResult ReadIntegerTag(const XpTiffTagIFD& ifd, uint16_t tag, uint32_t* value, bool recursive)
{
    const XpTiffTagData* data = ifd.FindTag(tag, recursive);
    if (!data || data->GetCount() == 0 || !XpIsTiffInteger(data->GetType()))
        return XpErrImageTagMissing;
    *value = uint32_t(data->GetInteger());
    return XpOK;
}

XpResult ReadIntegerArrayTag(const XpTiffTagIFD& ifd, uint16_t tag, std::vector<uint32_t>* values,
                             bool recursive)
{
    const XpTiffTagData* data = ifd.FindTag(tag, recursive);
    if (!data || data->GetCount() == 0 || !XpIsTiffInteger(data->GetType()))
        return XpErrImageTagMissing;
    values->reserve(values->size() + data->GetCount());
    for (uint32_t i = 0; i < data->GetCount(); ++i)
        values->push_back(uint32_t(data->GetInteger(i)));
    return XpOK;
}

uint16_t ReadOrientation(const XpTiffTagIFD& ifd)
{
    uint32_t orientation = 0;
    return ReadIntegerTag(ifd, tagOrientation, &orientation, true) == XpOK && orientation <= 8
               ? uint16_t(orientation)
               : uint16_t{0};
}
