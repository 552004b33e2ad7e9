#include "XpImageIoJpeg.h"

#include "XpCropRotate.h"
#include "XpJpegReader.h"
#include "XpMemoryFile.h"
#include "XpSrgbConversion.h"

#include <cstring>
#include <string_view>

namespace {

using namespace std::string_view_literals;

constexpr int exifMarker = 1;
constexpr int profileMarker = 2;
constexpr size_t exifHeaderLength = 6;
// Text, the number of this part, and the number of all.
constexpr size_t profileHeaderLength = 14;

constexpr uint16_t tagOrientation = 274;
constexpr uint16_t tagJpegOffset = 513;
constexpr uint16_t tagColourSpace = 40961;

constexpr XpSize thumbnailSize{160, 120};

bool StartsWith(std::span<const unsigned char> bytes, std::string_view text)
{
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

// Walks the segments in front of all others. XpErrImageUnsupported when this is no JPEG picture. *exif
// becomes the position of the first tags, if there are any.
XpResult FindExif(XpAbstractFile* file, int64_t offset, int64_t* exif)
{
    if (const XpResult result = file->Seek(offset))
        return result;
    unsigned char bytes[4] = {};
    if (const XpResult result = file->ReadExact(bytes, 2))
        return result;
    if (bytes[0] != 0xFF || bytes[1] != 0xD8)
        return XpErrImageUnsupported;
    for (int64_t position = offset + 2;;) {
        if (const XpResult result = file->ReadExact(bytes, 2))
            return result;
        if (bytes[0] != 0xFF)
            return XpErrImageUnsupported;
        if (bytes[1] < 0xE0 || bytes[1] > 0xEF)
            return XpOK;
        if (const XpResult result = file->ReadExact(bytes + 2, 2))
            return result;
        char name[exifHeaderLength] = {};
        if (*exif < 0 && bytes[1] == 0xE0 + exifMarker && file->ReadExact(name, sizeof name) == XpOK &&
            std::memcmp(name, "Exif", 4) == 0)
            *exif = file->Tell();
        position += 2 + (bytes[2] << 8 | bytes[3]);
        if (const XpResult result = file->Seek(position))
            return result;
    }
}

// Opens the picture with the given segments kept.
XpResult Open(XpAbstractFile* file, int64_t offset, XpJpegReader& reader, int marker)
{
    int64_t exif = -1;
    XpResult result = FindExif(file, offset, &exif);
    if (result == XpOK)
        result = file->Seek(offset);
    reader.KeepMarkers(marker);
    return result == XpOK ? reader.ReadHeader() : result;
}

// The bytes of the first tags, from their header on; empty when there are none.
std::span<unsigned char> GetExif(const XpJpegReader& reader)
{
    for (const auto marker : reader.GetMarkers(exifMarker))
        if (StartsWith(marker, "Exif\0"sv) && marker.size() > exifHeaderLength)
            return marker.subspan(exifHeaderLength);
    return {};
}

bool LoadTags(std::span<unsigned char> exif, XpTiffTagManager& tags)
{
    XpMemoryFile file(reinterpret_cast<char*>(exif.data()), int64_t(exif.size()), false);
    return !exif.empty() && tags.Load(&file, XpTiffTagKindExif) && tags.GetIFD(0);
}

// Cameras centre pictures of other proportions between black bars.
XpResult CropToFit(XpPixmapNSImageRGBA8* picture, XpSize proportions)
{
    XpRect visible(0, 0, proportions.w, proportions.h);
    visible.FitInto({0, 0, picture->width, picture->height});
    return visible.Size() == XpSize{picture->width, picture->height} ? XpOK : CropPixmap(picture, visible);
}

} // namespace

// What the tags say about a decoded picture. One without tags leaves it as it was, so that a thumbnail has
// the description of its picture.
struct XpImageIoJpeg::Description
{
    void Read(const XpJpegReader& reader, const XpTiffTagManager& tags)
    {
        const XpTiffTagIFD& ifd = *tags.GetIFD(0);
        orientation = ifd.GetShort(tagOrientation, true);
        isUncalibrated = isUncalibrated || ifd.GetShort(tagColourSpace, true) == 65535;
        size = {reader.GetWidth(), reader.GetHeight()};
    }

    uint16_t orientation = 0;
    bool isUncalibrated = false;
    XpSize size;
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
    if (description.isUncalibrated) {
        if (const auto profile = GetICCProfile(file, offset))
            ConvertProfileToSrgb(picture.get(), *profile);
        else
            ConvertAdobeRGBToSrgb(picture.get());
        m_lastError = XpOK;
    }
    return ApplyOrientation(std::move(picture), description.orientation);
}

XpImageIo::Picture XpImageIoJpeg::Decode(XpAbstractFile* file, int64_t offset, xpint32 divisor,
                                         XpImageIoProgressCallback* progress, Description* description)
{
    XpJpegReader reader(file);
    m_lastError = Open(file, offset, reader, exifMarker);
    if (m_lastError != XpOK)
        return nullptr;
    XpTiffTagManager tags;
    if (LoadTags(GetExif(reader), tags))
        description->Read(reader, tags);

    m_lastError = reader.Start(XpJpegPixels::RGBA, divisor);
    if (m_lastError != XpOK)
        return nullptr;
    const XpSize output{reader.GetOutputWidth(), reader.GetOutputHeight()};
    XpSize size = output;
    if (m_frame.w != 0 && m_frame.h != 0)
        XpFillSize(m_frame.w, m_frame.h, output.w, output.h, size.w, size.h);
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
    // The previews of old cameras have bars above and below, which a frame of 3:2 shows twice.
    if (output == XpSize{640, 480} && size == XpSize{717, 480})
        m_lastError = CropPixmap(picture.get(), {38, 27, 678, 453});
    return m_lastError == XpOK ? std::move(picture) : nullptr;
}

XpImageIo::Picture XpImageIoJpeg::LoadThumbnail(XpAbstractFile* file, int64_t offset)
{
    XpJpegReader reader(file);
    m_lastError = Open(file, offset, reader, exifMarker);
    if (m_lastError != XpOK)
        return nullptr;
    const std::span<unsigned char> exif = GetExif(reader);
    XpTiffTagManager tags;
    if (!LoadTags(exif, tags) || !tags.GetIFD(1))
        return nullptr;
    Description description;
    description.Read(reader, tags);
    uint32_t place = 0;
    m_lastError = ReadLongTag(*tags.GetIFD(1), tagJpegOffset, &place);
    if (m_lastError == XpOK && place >= exif.size())
        m_lastError = XpErrImageUnsupported;
    if (m_lastError != XpOK)
        return nullptr;

    XpMemoryFile stored(reinterpret_cast<char*>(exif.data()), int64_t(exif.size()), false);
    Picture picture = Decode(&stored, place, 1, nullptr, &description);
    if (!picture)
        return nullptr;
    if (description.size.w != 0 && description.size.h != 0 &&
        XpSize{picture->width, picture->height} == thumbnailSize)
        m_lastError = CropToFit(picture.get(), description.size);
    if (m_lastError != XpOK)
        return nullptr;
    picture = ApplyOrientation(std::move(picture), description.orientation);
    if (description.isUncalibrated)
        ConvertAdobeRGBToSrgb(picture.get());
    return picture;
}

XpResult XpImageIoJpeg::ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw)
{
    XpJpegReader reader(file);
    if (const XpResult result = Open(file, offset, reader, exifMarker))
        return result;
    *size = {reader.GetWidth(), reader.GetHeight()};
    XpTiffTagManager tags;
    if (!raw && LoadTags(GetExif(reader), tags) &&
        XpIsSideways(tags.GetIFD(0)->GetShort(tagOrientation, true)))
        std::swap(size->w, size->h);
    return XpOK;
}

std::unique_ptr<XpMemoryFile> XpImageIoJpeg::GetICCProfileAsBytes(XpAbstractFile* file, int64_t offset)
{
    XpJpegReader reader(file);
    m_lastError = Open(file, offset, reader, profileMarker);
    if (m_lastError != XpOK)
        return nullptr;
    m_lastError = XpErrImageTagMissing;
    auto profile = std::make_unique<XpMemoryFile>();
    // In the order of the file, whatever their numbers say.
    for (const auto marker : reader.GetMarkers(profileMarker)) {
        if (!StartsWith(marker, "ICC_PROFILE\0"sv) || marker.size() < profileHeaderLength)
            continue;
        const auto part = marker.subspan(profileHeaderLength);
        m_lastError = profile->Write(part.data(), int64_t(part.size()));
        if (m_lastError != XpOK)
            break;
    }
    return m_lastError == XpOK ? std::move(profile) : nullptr;
}

XpResult XpImageIoJpeg::CheckFormat(XpAbstractFile* file, int64_t offset)
{
    int64_t exif = -1;
    if (const XpResult result = FindExif(file, offset, &exif))
        return result;
    return exif < 0 ? XpErrImageTagMissing : file->Seek(exif);
}
