#include "XpImageProperty.h"

#include "XpFile.h"
#include "XpFileType.h"
#include "XpImageIo.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpTiffWalker.h"

#include <array>
#include <vector>

namespace {

constexpr xpint32 noOrientation = std::numeric_limits<xpint32>::max();
constexpr uint16_t tagWidth = 256;
constexpr uint16_t tagHeight = 257;
constexpr uint16_t tagModel = 272;
constexpr uint16_t tagOrientation = 274;
constexpr uint16_t tagDateTime = 306;
constexpr uint16_t tagDateTimeOriginal = 36867;
constexpr uint16_t tagMakerNote = 37500;
constexpr uint16_t tagMakerSize = 0xB02B;
constexpr const char* dateFormat = "%04d:%02d:%02d %02d:%02d:%02d";

constexpr int jpegStart = 0xD8;
constexpr int jpegFrame = 0xC0;
constexpr int jpegScan = 0xDA;
constexpr int jpegApp1 = 0xE1;
constexpr int64_t exifHeader = 6; // "Exif" and two zeros before the TIFF header

struct JpegMarker
{
    int code;
    int64_t bodyAt;
    int64_t length;
};

// The next segment of the file, up to the picture's data. False at these, at the end or at anything else.
bool NextMarker(XpAbstractFile& file, JpegMarker* marker)
{
    std::array<uint8_t, 2> bytes;
    uint16_t length = 0;
    if (file.ReadExact(bytes.data(), 2) != XpOK || bytes[0] != 0xFF || bytes[1] == jpegScan)
        return false;
    if (bytes[1] == jpegStart) {
        *marker = {bytes[1], file.Tell(), 0};
        return true;
    }
    if (file.ReadUInt16(&length, XpByteOrderBigEndian) != XpOK || length < 2)
        return false;
    *marker = {bytes[1], file.Tell(), length - 2};
    return true;
}

} // namespace

bool XpImageProperty::Open(const XpString& path)
{
    m_orientation = 0;
    m_size = {};
    m_dateTaken = m_dateModified = XpDateTime();
    const XpPictureKind kind = XpGetPictureKind(path);
    if (kind == XpPictureKind::None || !XpImageIo::CreateByPathname(path))
        return false;
    m_orientation = noOrientation;
    XpFile file(path);
    if (file.Open(XpOpenRead, XpNoLock) != XpOK)
        return false;
    if (kind == XpPictureKind::Raw)
        return ReadRaw(file);
    return kind == XpPictureKind::Tiff ? ReadTiff(file, path) : ReadJpeg(file, path);
}

XpSize XpImageProperty::GetImageSize(bool turned) const
{
    const bool isSideways = m_orientation == 6 || m_orientation == 8;
    return turned && isSideways ? XpSize{m_size.h, m_size.w} : m_size;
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
        m_orientation = xpint32(walker.ReadInteger(entry));
    if (walker.Find(walker.GetIFD0(), tagDateTime, &entry))
        static_cast<void>(m_dateModified.Parse(walker.ReadText(entry), dateFormat));
    const int64_t exif = walker.FindExifIFD();
    if (exif && walker.Find(exif, tagDateTimeOriginal, &entry))
        static_cast<void>(m_dateTaken.Parse(walker.ReadText(entry), dateFormat));
}

// For files that don't tell their size where it is quick to find.
bool XpImageProperty::AskCodec(XpAbstractFile& file, const XpString& path)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    if (!codec)
        return false;
    // Without an orientation of our own, the size as it is shown is the one to have.
    const XpResult result = m_orientation == noOrientation ? codec->GetAvailableDimension(&file, 0, &m_size)
                                                           : codec->GetDimension(&file, 0, &m_size);
    return result == XpOK && m_size.w > 0 && m_size.h > 0;
}

bool XpImageProperty::ReadJpeg(XpAbstractFile& file, const XpString& path)
{
    JpegMarker marker;
    bool hasTags = false;
    while (NextMarker(file, &marker)) {
        if (marker.code == jpegApp1 && !hasTags) {
            // Tags can't point beyond their segment.
            std::vector<char> body(size_t(marker.length) + 1);
            if (file.ReadExact(body.data(), marker.length) != XpOK)
                break;
            XpMemoryFile segment(body.data(), marker.length, false);
            XpTiffWalker walker(&segment, exifHeader);
            if (walker.ReadHeader() != XpOK)
                break;
            ReadTags(walker);
            hasTags = true;
        } else if (marker.code == jpegFrame && hasTags) {
            uint8_t precision = 0;
            uint16_t height = 0, width = 0;
            if (file.ReadUInt8(&precision) != XpOK ||
                file.ReadUInt16(&height, XpByteOrderBigEndian) != XpOK ||
                file.ReadUInt16(&width, XpByteOrderBigEndian) != XpOK)
                return false;
            m_size = {width, height};
            return width > 0 && height > 0;
        }
        if (file.Seek(marker.bodyAt + marker.length) != XpOK)
            break;
    }
    return AskCodec(file, path);
}

bool XpImageProperty::ReadTiff(XpAbstractFile& file, const XpString& path)
{
    XpTiffWalker walker(&file, 0);
    if (walker.ReadHeader() != XpOK)
        return false;
    ReadTags(walker);
    XpTiffWalker::Entry width, height;
    if (walker.Find(walker.GetIFD0(), tagWidth, &width) && walker.Find(walker.GetIFD0(), tagHeight, &height))
        m_size = {xpint32(walker.ReadInteger(width)), xpint32(walker.ReadInteger(height))};
    return (m_size.w > 0 && m_size.h > 0) || AskCodec(file, path);
}

bool XpImageProperty::ReadRaw(XpAbstractFile& file)
{
    XpTiffWalker walker(&file, 0);
    if (walker.ReadHeader() != XpOK)
        return false;
    ReadTags(walker);
    XpTiffWalker::Entry entry;
    const int64_t exif = walker.FindExifIFD();
    if (exif && walker.Find(exif, tagMakerNote, &entry)) {
        std::array<char, 4> header{};
        const int64_t note = walker.At(entry.value);
        const bool hasHeader =
            walker.ReadAt(note, header.data(), 4) && std::string_view(header.data(), 4) == "QUOR";
        uint32_t height = 0, width = 0;
        if (walker.Find(note + (hasHeader ? 12 : 0), {tagMakerSize, XpTiffTagLong, 2, 2}, &entry) &&
            walker.ReadNumber(walker.At(entry.value), &height) &&
            walker.ReadNumber(walker.At(entry.value) + 4, &width))
            m_size = {xpint32(width), xpint32(height)};
    }
    // This sensor records more than its camera says.
    if (m_size == XpSize{4912, 2760})
        m_size.h = 3264;
    if (m_size.w <= 0 || m_size.h <= 0) {
        const bool hasModel = walker.Find(walker.GetIFD0(), tagModel, &entry);
        m_size = GetPictureSizeOfModel(hasModel ? walker.ReadText(entry) : XpString());
        if (m_size == XpSize())
            m_size = {1500, 1000};
    }
    return true;
}
