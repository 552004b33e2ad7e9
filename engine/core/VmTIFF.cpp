#include "VmTIFF.h"

#include "JpegColorSpace.h"
#include "TIFFTagParser.h"
#include "XpOrientation.h"

#include <algorithm>
#include <new>

namespace quor_velmic {
namespace {

enum Tag : uint16_t
{
    Width = 256,
    Height = 257,
    BitsPerSample = 258,
    Compression = 259,
    PhotometricInterpretation = 262,
    StripOffsets = 273,
    Orientation = 274,
    SamplesPerPixel = 277,
    RowsPerStrip = 278,
    PlanarConfiguration = 284,
    SampleFormat = 339,
    ExifDirectory = 34665,
    ColourProfile = 34675,
    ColourSpace = 40961,
};

constexpr int rgb = 2;
constexpr int standard = 1;
constexpr int uncalibrated = 0xFFFF;

// Whether a tag has this value, or is missing and stands for it.
bool Is(const TIFFTagParser::TIFFIFD& directory, Tag tag, int value)
{
    return !directory.HasTag(tag) || directory.GetUnsigned(tag) == value;
}

} // namespace

error VmTIFF::Open(FILE* file)
{
    TIFFTagParser::TIFFSourceAccessorFILE source(file);
    TIFFTagParser::TIFF tiff(source);
    const auto header = tiff.OpenFirstIFD();
    if (!header.IsOpen())
        return VmErrorUnsupported;
    m_isBigEndian = tiff.IsBigEndian();
    m_width = header.GetUnsigned(Width);
    m_height = header.GetUnsigned(Height);
    m_bitsPerSample = header.GetUnsigned(BitsPerSample);
    if (m_width <= 0 || m_height <= 0 || (m_bitsPerSample != 8 && m_bitsPerSample != 16) ||
        header.GetUnsigned(SamplesPerPixel) != 3 || header.GetCount(StripOffsets) == 0 ||
        !Is(header, PhotometricInterpretation, rgb) || !Is(header, Compression, 1) ||
        !Is(header, PlanarConfiguration, 1) || !Is(header, SampleFormat, 1))
        return VmErrorUnsupported;

    const auto height = static_cast<uint32_t>(m_height);
    m_rowsPerStrip = static_cast<uint32_t>(header.GetUnsigned(RowsPerStrip));
    if (m_rowsPerStrip == 0 || m_rowsPerStrip > height)
        m_rowsPerStrip = height;
    const uint32_t strips = std::min((height - 1) / m_rowsPerStrip + 1, header.GetCount(StripOffsets));
    // Each place takes two bytes at least.
    if (strips > 2 && !source.Holds(header.GetOffset(StripOffsets), uint64_t{strips} * 2))
        return VmErrorUnsupported;
    for (uint32_t i = 0; i < strips; ++i)
        m_stripOffsets.push_back(static_cast<uint32_t>(header.GetUnsigned(StripOffsets, i)));

    const int colourSpace = tiff.OpenIFD(header.GetLong(ExifDirectory)).GetShort(ColourSpace);
    if (colourSpace != standard && colourSpace != uncalibrated)
        return VmErrorUnsupported;
    m_colorSpace = XpColorSpaceSrgb;
    if (colourSpace == uncalibrated) {
        const auto profile = header.GetBytes(ColourProfile);
        m_colorSpace = profile && IsWideGamutProfile(*profile) ? XpColorSpaceWideGamut : XpColorSpaceAdobeRgb;
    }
    const int orientation = header.GetUnsigned(Orientation);
    m_rotation = XpGetQuarterTurns(orientation);
    m_isMirrored = XpIsMirrored(orientation);
    return VmErrorNone;
}

error VmTIFF::Load(FILE* file)
{
    if (!file)
        return VmErrorFailed;
    if (const error code = Create(m_width, m_height))
        return code;
    const size_t samples = size_t(3) * m_width;
    std::vector<uint8_t> row;
    try {
        row.resize(samples * (m_bitsPerSample / 8));
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }

    const int high = m_isBigEndian ? 0 : 1;
    for (size_t strip = 0; strip < m_stripOffsets.size(); ++strip) {
        if (fseeko(file, m_stripOffsets[strip], SEEK_SET) != 0)
            continue;
        const int64_t top = static_cast<int64_t>(strip) * m_rowsPerStrip;
        const int64_t bottom = std::min<int64_t>(top + m_rowsPerStrip, m_height);
        for (int64_t y = top; y < bottom && fread(row.data(), 1, row.size(), file) == row.size(); ++y) {
            uint16_t* const target = m_source.GetRow(static_cast<int>(y));
            if (m_bitsPerSample == 8) {
                for (size_t i = 0; i < samples; ++i)
                    target[i] = static_cast<uint16_t>(row[i] * 257);
            } else {
                for (size_t i = 0; i < samples; ++i)
                    target[i] = static_cast<uint16_t>(row[2 * i + high] << 8 | row[2 * i + 1 - high]);
            }
        }
    }
    if (m_isMirrored)
        Mirror();
    return VmErrorNone;
}

} // namespace quor_velmic
