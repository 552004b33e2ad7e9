#include "XpImageIoJpeg.h"

#include "XpCropRotate.h"
#include "XpJpegReader.h"
#include "XpJpegSegments.h"
#include "XpMemoryFile.h"
#include "XpOrientation.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <vector>

namespace {

constexpr uint16_t tagXResolution = 282;
constexpr uint16_t tagYResolution = 283;
constexpr uint16_t tagResolutionUnit = 296;

constexpr int64_t largestThumbnail = 4'000'000; // pixels; tags have 64 KB for it

// Reads the header of the picture and the bytes of its tags, which stay empty when it has none.
XpResult Open(XpAbstractFile* file, int64_t offset, XpJpegReader& reader, std::vector<char>* exif)
{
    std::vector<XpJpegSegment> segments;
    if (const XpResult result = ReadJpegSegments(file, offset, &segments))
        return result;
    int64_t position = 0, length = 0;
    if (FindJpegTags(segments, &position, &length)) {
        exif->resize(size_t(length));
        if (file->Seek(position) != XpOK || file->ReadExact(exif->data(), length) != XpOK)
            exif->clear();
    }
    const XpResult result = file->Seek(offset);
    return result == XpOK ? reader.ReadHeader() : result;
}

bool LoadTags(std::vector<char>& exif, XpTiffTagManager& tags)
{
    XpMemoryFile file(exif.data(), int64_t(exif.size()), false);
    return !exif.empty() && tags.Load(&file, XpTiffTagKindExif) && tags.GetIFD(0);
}

// Crops a thumbnail to the proportions of its picture. Cameras put black bars beside some pictures, and some
// programs keep the old thumbnail when they crop a picture.
XpResult CropToFit(XpPixmapNSImageRGBA8* picture, XpSize proportions)
{
    XpRect visible(0, 0, proportions.w, proportions.h);
    visible.FitInto({0, 0, picture->width, picture->height});
    return visible.Size() == XpSize{picture->width, picture->height} ? XpOK : CropPixmap(picture, visible);
}

} // namespace

// What the tags say about a decoded picture; for a thumbnail without tags, what those of its picture say.
struct XpImageIoJpeg::Description
{
    void Read(const XpJpegReader& reader, const XpTiffTagManager& tags)
    {
        const XpTiffTagIFD& ifd = *tags.GetIFD(0);
        orientation = ReadOrientation(ifd);
        isUncalibrated = isUncalibrated || ifd.GetShort(tagColorSpace, true) == 65535;
        size = {reader.GetWidth(), reader.GetHeight()};
    }

    XpJpegReader* around = nullptr; // for a thumbnail: the reader of its picture
    uint16_t orientation = 0;
    bool isUncalibrated = false;
    XpSize size{};
};

XpImageIo::Picture XpImageIoJpeg::Load(XpAbstractFile* file, int64_t offset, xpint32 divisor,
                                       XpImageIoProgressCallback* progress, bool, bool)
{
    if (divisor != 1 && divisor != 2 && divisor != 4 && divisor != 8) {
        m_lastError = XpErrImageBadParameter;
        return nullptr;
    }
    Description description;
    Picture picture = Decode(file, offset, divisor, progress, &description);
    if (!picture)
        return nullptr;
    ConvertToSrgb(picture.get(), file, offset, description.isUncalibrated);
    return ApplyOrientation(std::move(picture), description.orientation);
}

XpImageIo::Picture XpImageIoJpeg::Decode(XpAbstractFile* file, int64_t offset, xpint32 divisor,
                                         XpImageIoProgressCallback* progress, Description* description)
{
    XpJpegReader reader(file, description->around);
    std::vector<char> exif;
    m_lastError = Open(file, offset, reader, &exif);
    // Thumbnails are kept as they are, and one of some hundred bytes could take gigabytes.
    if (m_lastError == XpOK && description->around &&
        int64_t{reader.GetWidth()} * reader.GetHeight() > largestThumbnail)
        m_lastError = XpErrImageUnsupported;
    if (m_lastError != XpOK)
        return nullptr;
    XpTiffTagManager tags;
    if (LoadTags(exif, tags))
        description->Read(reader, tags);

    m_lastError = reader.Start(XpJpegPixels::RGBA, divisor);
    if (m_lastError != XpOK)
        return nullptr;
    const XpSize output{reader.GetOutputWidth(), reader.GetOutputHeight()};
    XpSize size = output;
    if (m_frame.w != 0 && m_frame.h != 0)
        XpFillSize(m_frame.w, m_frame.h, output.w, output.h, size.w, size.h);
    // A frame from a damaged file may take gigabytes.
    if (int64_t{size.w} * size.h > 4 * int64_t{output.w} * output.h)
        size = output;
    auto picture = std::make_unique<XpPixmapNSImageRGBA8>();
    m_lastError = picture->Create(size.w, size.h);
    if (m_lastError != XpOK)
        return nullptr;
    if (size != output) {
        constexpr unsigned char grey[] = {32, 32, 32, 255};
        for (xpint32 i = 0; i < picture->bytes; i += 4)
            std::memcpy(picture->buffer + i, grey, 4);
    }

    const xpint32 left = (size.w - output.w) / 2;
    const xpint32 top = (size.h - output.h) / 2;
    int reported = 0;
    for (xpint32 y = 0; y < output.h; ++y) {
        m_lastError = reader.ReadRow(picture->Row(top + y) + int64_t{left} * 4);
        if (m_lastError != XpOK)
            return nullptr;
        const int percent = int(int64_t{y} * 100 / output.h);
        if (progress && percent >= reported + 5) {
            (void)progress->OnProgress(percent);
            reported = percent;
        }
    }
    m_isIncomplete = reader.IsIncomplete();
    // The previews of old cameras have black bars above and below. In a frame of 3:2 there would be bars on
    // all sides, so only the picture itself is kept.
    if (output == XpSize{640, 480} && size == XpSize{717, 480})
        m_lastError = CropPixmap(picture.get(), {38, 27, 678, 453});
    return m_lastError == XpOK ? std::move(picture) : nullptr;
}

XpImageIo::Picture XpImageIoJpeg::LoadThumbnail(XpAbstractFile* file, int64_t offset)
{
    XpJpegReader reader(file);
    std::vector<char> exif;
    m_lastError = Open(file, offset, reader, &exif);
    if (m_lastError != XpOK)
        return nullptr;
    XpTiffTagManager tags;
    if (!LoadTags(exif, tags) || !tags.GetIFD(1))
        return nullptr;
    Description description{.around = &reader};
    description.Read(reader, tags);
    uint32_t place = 0;
    m_lastError = ReadIntegerTag(*tags.GetIFD(1), tagJpegOffset, &place);
    if (m_lastError == XpOK && place >= exif.size())
        m_lastError = XpErrImageUnsupported;
    if (m_lastError != XpOK)
        return nullptr;

    XpMemoryFile stored(exif.data(), int64_t(exif.size()), false);
    Picture picture = Decode(&stored, place, 1, nullptr, &description);
    if (!picture)
        return nullptr;
    if (description.size.w != 0 && description.size.h != 0)
        m_lastError = CropToFit(picture.get(), description.size);
    if (m_lastError != XpOK)
        return nullptr;
    ConvertToSrgb(picture.get(), file, offset, description.isUncalibrated);
    return ApplyOrientation(std::move(picture), description.orientation);
}

XpResult XpImageIoJpeg::ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw)
{
    XpJpegReader reader(file);
    std::vector<char> exif;
    if (const XpResult result = Open(file, offset, reader, &exif))
        return result;
    *size = {reader.GetWidth(), reader.GetHeight()};
    XpTiffTagManager tags;
    if (!raw && LoadTags(exif, tags) && XpIsSideways(ReadOrientation(*tags.GetIFD(0))))
        std::swap(size->w, size->h);
    return XpOK;
}

std::unique_ptr<XpMemoryFile> XpImageIoJpeg::GetICCProfileAsBytes(XpAbstractFile* file, int64_t offset)
{
    std::vector<XpJpegSegment> segments;
    m_lastError = ReadJpegSegments(file, offset, &segments);
    if (m_lastError != XpOK)
        return nullptr;
    // The parts of the profile by their numbers, since programs may write them in any order.
    std::multimap<uint8_t, std::vector<char>> parts;
    for (const XpJpegSegment& segment : segments) {
        if (segment.name != XpJpeg::profileName || segment.length < XpJpeg::profileHeader)
            continue;
        std::vector<char> bytes(size_t(segment.length));
        m_lastError = file->Seek(segment.position);
        if (m_lastError == XpOK)
            m_lastError = file->ReadExact(bytes.data(), segment.length);
        if (m_lastError != XpOK)
            return nullptr;
        parts.emplace(bytes[XpJpeg::profileHeader - 2], std::move(bytes));
    }
    m_lastError = XpErrImageTagMissing;
    auto profile = std::make_unique<XpMemoryFile>();
    for (const auto& [number, bytes] : parts) {
        constexpr int64_t header = XpJpeg::profileHeader;
        m_lastError = profile->Write(bytes.data() + header, int64_t(bytes.size()) - header);
        if (m_lastError != XpOK)
            break;
    }
    return m_lastError == XpOK ? std::move(profile) : nullptr;
}

XpResult XpImageIoJpeg::CheckFormat(XpAbstractFile* file, int64_t offset)
{
    std::vector<XpJpegSegment> segments;
    int64_t position = 0, length = 0;
    if (const XpResult result = ReadJpegSegments(file, offset, &segments))
        return result;
    return FindJpegTags(segments, &position, &length) ? file->Seek(position) : XpErrImageTagMissing;
}

void XpImageIoJpeg::AddOuterResolution(XpAbstractFile* file, XpSharedPtr<XpTiffTagManager>* tags)
{
    const XpTiffTagIFD* const known = *tags ? (*tags)->GetIFD(0) : nullptr;
    std::vector<XpJpegSegment> segments;
    if ((known && known->HasTag(tagXResolution)) || ReadJpegSegments(file, 0, &segments) != XpOK)
        return;
    // The segment's name, version and unit, and the number of pixels in one unit across and down.
    std::array<unsigned char, 12> bytes{};
    const auto segment = std::ranges::find(segments, "JFIF", &XpJpegSegment::name);
    if (segment == segments.end() || segment->length < int64_t(bytes.size()) ||
        file->Seek(segment->position) != XpOK || file->ReadExact(bytes.data(), bytes.size()) != XpOK)
        return;
    const unsigned unit = bytes[7]; // none, the inch or the centimetre
    const auto x = XpReadTiffNumber<uint16_t>(&bytes[8], true);
    const auto y = XpReadTiffNumber<uint16_t>(&bytes[10], true);
    const bool areSquares = unit == 0 && x == y; // this only says that pixels are square, as they are anyway
    if (unit > 2 || x == 0 || y == 0 || areSquares)
        return;
    if (!known) {
        *tags = std::make_shared<XpTiffTagManager>();
        (*tags)->Clear();
        (*tags)->GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    }
    XpTiffTagIFD& ifd0 = *(*tags)->GetIFD(0);
    ifd0.SetRational(tagXResolution, x, 1);
    ifd0.SetRational(tagYResolution, y, 1);
    ifd0.SetShort(tagResolutionUnit, uint16_t(unit + 1));
}
