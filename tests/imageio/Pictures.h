#pragma once

#include "XpJpegWriter.h"
#include "XpMemoryFile.h"
#include "XpPixmap.h"
#include "XpTiffTagManager.h"

#include <lcms2.h>
#include <string>
#include <vector>

// Pictures with a red, a green, a blue and a white quarter, so that one look tells how they have been turned.

using Colour = std::array<unsigned char, 3>;

inline std::string MakeQuarters(XpSize size)
{
    std::string rgb;
    for (xpint32 y = 0; y < size.h; ++y)
        for (xpint32 x = 0; x < size.w; ++x)
            rgb += y * 2 < size.h
                       ? (x * 2 < size.w ? std::string("\xFF\0\0", 3) : std::string("\0\xFF\0", 3))
                       : (x * 2 < size.w ? std::string("\0\0\xFF", 3) : std::string("\xFF\xFF\xFF"));
    return rgb;
}

// Returns the colours of the quarters from the top left to the bottom right: "RGBW" for an upright picture.
template <class Pixmap>
std::string LookAt(const Pixmap& picture)
{
    std::string corners;
    for (const xpint32 y : {picture.height / 4, picture.height * 3 / 4})
        for (const xpint32 x : {picture.width / 4, picture.width * 3 / 4}) {
            const auto* pixel = picture.Row(y) + x * Pixmap::components;
            const int half = sizeof(*pixel) == 1 ? 128 : 32768;
            const int bits = (pixel[0] > half) + 2 * (pixel[1] > half) + 4 * (pixel[2] > half);
            corners += ".RG.B..W"[bits];
        }
    return corners;
}

// Returns the bytes of a profile, and closes it.
inline std::string SaveProfile(cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

// Returns a profile such as editors give to grey pictures.
inline std::string MakeGreyProfile(double gamma)
{
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, gamma);
    const std::string bytes = SaveProfile(cmsCreateGrayProfile(cmsD50_xyY(), curve));
    cmsFreeToneCurve(curve);
    return bytes;
}

inline XpSize SizeOf(const XpPixmapBase& picture)
{
    return {picture.width, picture.height};
}

inline XpTiffTagIFD& AddDirectory(XpTiffTagIFD& parent, uint16_t tag)
{
    auto pointer = std::make_unique<XpTiffTagDataIFD>(tag);
    XpTiffTagIFD& ifd = *pointer->AddIFD(std::make_unique<XpTiffTagIFD>());
    parent.AddTag(std::move(pointer));
    return ifd;
}

// Orientation and colour space, as cameras write them. 65535 is what they call Adobe RGB.
inline void DescribePicture(XpTiffTagManager& tags, uint16_t orientation, uint16_t colourSpace = 1)
{
    tags.Clear();
    XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd.SetShort(274, orientation);
    AddDirectory(ifd, 34665).SetShort(40961, colourSpace);
}

struct JpegSegment
{
    int n; // of APPn
    std::string bytes;
};

inline std::string WriteTags(XpTiffTagManager& tags)
{
    XpMemoryFile file;
    const int64_t size = tags.Write(&file);
    return {file.GetBuffer(), size_t(size)};
}

inline JpegSegment ExifSegment(XpTiffTagManager& tags, const std::string& thumbnail = {})
{
    return {1, std::string("Exif\0\0", 6) + WriteTags(tags) + thumbnail};
}

inline std::string EncodeQuarters(XpSize size, const std::vector<JpegSegment>& segments = {})
{
    const auto bytes = [](const std::string& text) {
        return std::span(reinterpret_cast<const unsigned char*>(text.data()), text.size());
    };
    const std::string rgb = MakeQuarters(size);
    XpMemoryFile file;
    XpJpegWriter writer(&file);
    bool isWritten = writer.Start(XpJpegInput::RGBX, size.w, size.h, 90) == XpOK;
    for (const JpegSegment& segment : segments)
        isWritten = isWritten && writer.WriteMarker(0xE0 + segment.n, bytes(segment.bytes)) == XpOK;
    std::string row(size_t(size.w) * 4, 0);
    for (xpint32 y = 0; y < size.h; ++y) {
        for (xpint32 x = 0; x < size.w; ++x)
            row.replace(size_t(x) * 4, 3, rgb, (size_t(y) * size.w + x) * 3, 3);
        isWritten = isWritten && writer.WriteRow(bytes(row).data()) == XpOK;
    }
    if (!isWritten || writer.Finish() != XpOK)
        return {};
    return {file.GetBuffer(), size_t(file.GetSize())};
}

// A file in memory that keeps its bytes itself.
class FileOf : public XpMemoryFile
{
public:
    explicit FileOf(std::string bytes) : m_bytes(std::move(bytes))
    {
        (void)Attach(m_bytes.data(), int64_t(m_bytes.size()), false);
    }

private:
    std::string m_bytes;
};
