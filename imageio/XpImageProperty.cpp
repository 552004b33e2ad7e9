#include "XpImageProperty.h"

#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpImageIoJpeg.h"
#include "XpJpegSegments.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpOrientation.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

constexpr uint16_t tagWidth = 256;
constexpr uint16_t tagHeight = 257;
constexpr uint16_t tagModel = 272;
constexpr uint16_t tagSubSecondOriginal = 37521;
constexpr uint16_t tagMakerSize = 0xB02B;
constexpr uint32_t mostVersions = 64; // users can't make more than 10
constexpr const char* dateFormat = "%04d:%02d:%02d %02d:%02d:%02d";

// The size of the picture, from the segment that tells how it is coded.
bool ReadFrameSize(XpAbstractFile& file, const std::vector<XpJpegSegment>& segments, XpSize* size)
{
    const auto isFrame = [](const XpJpegSegment& segment) {
        const int kind = segment.marker - 0xC0;
        return kind >= 0 && kind < 16 && kind != 4 && kind != 8 && kind != 12;
    };
    const auto frame = std::ranges::find_if(segments, isFrame);
    uint16_t height = 0, width = 0;
    if (frame == segments.end() || file.Seek(frame->position + 1) != XpOK ||
        file.ReadUInt16(&height, XpByteOrderBigEndian) != XpOK ||
        file.ReadUInt16(&width, XpByteOrderBigEndian) != XpOK)
        return false;
    *size = {width, height};
    return width > 0 && height > 0;
}

} // namespace

bool XpImageProperty::Open(const XpString& path)
{
    m_found = {};
    m_hasReadError = false;
    m_thumbnails.clear();
    const XpPictureKind kind = XpGetPictureKind(path);
    if (kind == XpPictureKind::None || !XpImageIo::CreateByPathname(path))
        return false;
    m_found.orientation = nothing;
    m_found.fileType = kind == XpPictureKind::Jpeg ? XpFileTypeJpegFamily : XpGetFileTypeCode(path);
    XpFile file(path);
    m_hasReadError = file.Open(XpOpenRead, XpNoLock) != XpOK;
    if (m_hasReadError)
        return false;
    const bool isRead = kind == XpPictureKind::Raw    ? ReadRaw(file)
                        : kind == XpPictureKind::Tiff ? ReadTiff(file, path)
                                                      : ReadJpeg(file, path);
    m_hasReadError = file.HasReadError();
    return isRead && !m_hasReadError;
}

XpSize XpImageProperty::GetImageSize(bool turned) const
{
    return turned && XpIsSideways(m_found.orientation) ? XpSize{m_found.size.h, m_found.size.w}
                                                       : m_found.size;
}

XpSharedPtr<XpTiffTagManager> XpImageProperty::GetTiffTagManager(const XpString& path)
{
    if (!m_tags) {
        if (const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path))
            m_tags = codec->GetTiffTagManager(path);
    }
    return m_tags;
}

void XpImageProperty::ReadTags(XpTiffWalker& walker)
{
    XpTiffWalker::Entry entry;
    if (walker.Find(walker.GetIFD0(), tagOrientation, &entry))
        m_found.orientation = xpint32(walker.ReadInteger(entry));
    if (walker.Find(walker.GetIFD0(), tagModel, &entry))
        m_found.model = walker.ReadText(entry);
    if (walker.Find(walker.GetIFD0(), tagDateTime, &entry))
        static_cast<void>(m_found.dateModified.Parse(walker.ReadText(entry), dateFormat));
    const int64_t exif = walker.FindExifIFD();
    if (!exif)
        return;
    if (walker.Find(exif, tagDateTimeOriginal, &entry))
        static_cast<void>(m_found.dateTaken.Parse(walker.ReadText(entry), dateFormat));
    if (walker.Find(exif, tagSubSecondOriginal, &entry))
        m_found.subSecondTaken = walker.ReadText(entry);
    if (!walker.Find(exif, tagMakerNote, &entry))
        return;
    const int64_t note = walker.At(entry.value);
    if (walker.HasMakerNoteHeader(note))
        ReadMakerNote(walker, note + 12);
    else if (m_found.fileType != XpFileTypeJpegFamily)
        ReadMakerNote(walker, note);
}

void XpImageProperty::ReadMakerNote(XpTiffWalker& walker, int64_t ifd)
{
    XpTiffWalker::Entry entry;
    if (walker.Find(ifd, tagMakerRating, &entry))
        m_found.rating = xpint32(walker.ReadInteger(entry));
    if (walker.Find(ifd, tagMakerLensNumber, &entry))
        m_found.lensID = xpint32(walker.ReadInteger(entry));
    std::array<uint8_t, 8> lens;
    if (walker.Find(ifd, tagMakerLens, &entry) && entry.count == lens.size() &&
        walker.ReadAt(walker.At(entry.value), lens.data(), lens.size()))
        static_cast<void>(XpTiffTagManager::FormatLensName(&m_found.lensName, lens.data(), lens.size()));
    const bool isRaw = m_found.fileType != XpFileTypeJpegFamily && m_found.fileType != XpFileTypeTiff;
    if (isRaw && walker.Find(ifd, {tagMakerSize, XpTiffTagLong, 2, 2}, &entry))
        m_found.size = {xpint32(walker.ReadInteger(entry, 1)), xpint32(walker.ReadInteger(entry, 0))};
}

// For files that don't tell their size where it is quick to find.
bool XpImageProperty::AskCodec(XpAbstractFile& file, const XpString& path)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    if (!codec)
        return false;
    // Without an orientation, GetImageSize can't turn the size: it has to be that of the upright picture.
    const XpResult result = m_found.orientation == nothing
                                ? codec->GetAvailableDimension(&file, 0, &m_found.size)
                                : codec->GetDimension(&file, 0, &m_found.size);
    return result == XpOK && m_found.size.w > 0 && m_found.size.h > 0;
}

bool XpImageProperty::ReadJpeg(XpAbstractFile& file, const XpString& path)
{
    std::vector<XpJpegSegment> segments;
    int64_t position = 0, length = 0;
    if (ReadJpegSegments(&file, 0, &segments) != XpOK)
        return false;
    if (FindJpegTags(segments, &position, &length)) {
        // Tags can't point beyond their segment.
        std::vector<char> bytes(static_cast<size_t>(length));
        if (file.Seek(position) == XpOK && file.ReadExact(bytes.data(), length) == XpOK) {
            XpMemoryFile tags(bytes.data(), length, false);
            XpTiffWalker walker(&tags, 0);
            if (walker.ReadHeader() == XpOK)
                ReadTags(walker);
        }
    }
    return ReadFrameSize(file, segments, &m_found.size) || AskCodec(file, path);
}

bool XpImageProperty::ReadTiff(XpAbstractFile& file, const XpString& path)
{
    XpTiffWalker walker(&file, 0);
    if (walker.ReadHeader() != XpOK)
        return false;
    ReadTags(walker);
    XpTiffWalker::Entry width, height;
    const int64_t picture = walker.FindPicture();
    // When the file begins with a small copy, only the codec knows which picture has the orientation.
    if (picture == walker.GetIFD0() && walker.Find(picture, tagWidth, &width) &&
        walker.Find(picture, tagHeight, &height))
        m_found.size = {xpint32(walker.ReadInteger(width)), xpint32(walker.ReadInteger(height))};
    return (m_found.size.w > 0 && m_found.size.h > 0) || AskCodec(file, path);
}

bool XpImageProperty::ReadRaw(XpAbstractFile& file)
{
    XpTiffWalker walker(&file, 0);
    if (walker.ReadHeader() != XpOK)
        return false;
    ReadTags(walker);
    ReadVersions(walker);
    // This sensor records more than its camera says.
    if (m_found.size == XpSize{4912, 2760})
        m_found.size.h = 3264;
    if (m_found.size.w <= 0 || m_found.size.h <= 0)
        m_found.size = GetPictureSizeOfModel(m_found.model);
    if (m_found.size == XpSize())
        m_found.size = {1500, 1000};
    return true;
}

void XpImageProperty::ReadVersions(XpTiffWalker& walker)
{
    XpTiffWalker::Entry entry, software;
    m_found.versionCount = 1;
    if (m_found.fileType != XpFileTypePNX || !walker.Find(walker.GetIFD0(), tagDngPrivateData, &entry))
        return;
    if (walker.Find(walker.GetIFD0(), tagSoftware, &software) &&
        IsFirstGeneration(walker.ReadText(software).GetView()))
        return;
    m_found.fileType = XpFileTypePnxX;
    if (walker.Find(walker.At(entry.value), tagStoredSettings, &entry) && entry.value != 0 &&
        walker.Find(walker.At(entry.value), tagVersions, &entry) && entry.count > 0 &&
        entry.count <= mostVersions)
        m_found.versionCount = xpint32(entry.count);
}

bool XpImageProperty::LoadThumbnails(const XpString& path)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    if (!m_thumbnails.empty() && m_thumbnails[0])
        return true;
    if (!codec || !XpIsReadablePath(path))
        return false;
    if (m_found.versionCount > 1)
        return LoadVersionThumbnails(path);
    m_thumbnails.resize(1);
    if (m_found.versionCount == 1) {
        m_thumbnails[0] = codec->Load(path, 8, nullptr, true, true);
        return m_thumbnails[0] != nullptr;
    }
    m_thumbnails[0] = codec->LoadThumbnail(path);
    if (!m_thumbnails[0])
        m_thumbnails[0] = codec->LoadScaled(path, {160, 120}, nullptr, true, true);
    return true;
}

// Each version of a raw file holds a picture of itself, which is not turned.
bool XpImageProperty::LoadVersionThumbnails(const XpString& path)
{
    XpFile file(path);
    XpTiffTagManager tags;
    if (file.Open(XpOpenRead, XpNoLock) != XpOK || !tags.Load(&file, XpTiffTagKindRaw) ||
        !tags.GetStoredSettingsIFD())
        return false;
    m_thumbnails.resize(size_t(m_found.versionCount));
    for (xpint32 i = 0; i < m_found.versionCount; ++i) {
        const XpTiffTagIFD* version = tags.GetVersionIFD(i);
        if (!version)
            continue;
        XpImageIoJpeg codec;
        const int64_t place = version->offset + version->GetLong(tagJpegOffset);
        if (auto picture = codec.Load(&file, place, 8, nullptr, true, true))
            m_thumbnails[size_t(i)] =
                codec.ApplyOrientation(std::move(picture), XpGetRawOrientation(m_found.orientation));
    }
    return true;
}
