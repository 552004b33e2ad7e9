#include "XpImageIoTiff.h"

#include "XpColorProfile.h"
#include "XpColorTransform.h"
#include "XpExport.h"
#include "XpFile.h"
#include "XpGreyColors.h"
#include "XpInkColors.h"
#include "XpOrientation.h"
#include "XpResize.h"
#include "XpTiffWalker.h"

#include <array>
#include <cstring>
#include <limits>
#include <new>

namespace {

enum Tag : uint16_t
{
    TAG_WIDTH = 256,
    TAG_HEIGHT = 257,
    TAG_BITS = 258,
    TAG_COMPRESSION = 259,
    TAG_PHOTOMETRIC = 262,
    TAG_STRIP_OFFSETS = 273,
    TAG_ORIENTATION = 274,
    TAG_SAMPLES = 277,
    TAG_ROWS_PER_STRIP = 278,
    TAG_STRIP_LENGTHS = 279,
    TAG_PLANES = 284,
    TAG_TILE_WIDTH = 322,
    TAG_SUB_IFDS = 330,
    TAG_EXTRA_SAMPLES = 338,
    TAG_SAMPLE_FORMAT = 339,
    TAG_PROFILE = 34675,
    TAG_COLOUR_SPACE = 40961,
};

enum Photometric : uint16_t
{
    WhiteIsZero = 0,
    BlackIsZero = 1,
    RGB = 2,
    CMYK = 5,
};

constexpr uint16_t uncalibrated = 65535;

// A file that lacks up to this many bytes at its end can be repaired: repairByte takes the place of each.
constexpr int64_t largestRepair = 19;
constexpr char repairByte = 0x1A;

// A missing tag makes the whole file unreadable. But when its directory was cut off, the file was copied only
// in part: many programs write the tags behind the pixels.
XpResult AsFormatError(XpResult result, const XpTiffTagIFD* ifd)
{
    if (result != XpOK && ifd && ifd->isCutOff)
        return XpErrFileEndOfFile;
    return result == XpErrImageTagMissing ? XpErrImageUnsupported : result;
}

// The samples of a pixel that make its colour; others may follow.
int GetColourCount(int photometric)
{
    return photometric == CMYK ? 4 : photometric == RGB ? 3 : 1;
}

// Turns rows of 16-bit samples, whatever colours the file has, into red, green and blue.
class RgbMaker
{
public:
    RgbMaker(int photometric, int samplesPerPixel, int bits, xpint32 width, std::span<const char> profile,
             const XpColorTransform& toSrgb)
        : m_photometric(photometric), m_samplesPerPixel(samplesPerPixel), m_width(width), m_toSrgb(toSrgb),
          m_inks(profile), m_greys(profile, bits), m_rgb(size_t(width) * 3)
    {
    }

    const uint16_t* Make(uint16_t* samples)
    {
        const int colours = GetColourCount(m_photometric);
        if (m_samplesPerPixel != colours)
            for (size_t x = 0; x < size_t(m_width); ++x)
                std::copy_n(samples + x * m_samplesPerPixel, colours, samples + x * colours);
        if (m_photometric == RGB) {
            m_toSrgb.Convert(samples, samples, m_width);
            return samples;
        }
        if (m_photometric == CMYK)
            m_inks.Convert(samples, m_rgb.data(), m_width);
        else
            for (size_t x = 0; x < size_t(m_width); ++x)
                std::fill_n(&m_rgb[x * 3], 3,
                            m_greys.Convert(m_photometric == BlackIsZero ? samples[x] : 65535 - samples[x]));
        return m_rgb.data();
    }

private:
    const int m_photometric;
    const int m_samplesPerPixel;
    const xpint32 m_width;
    const XpColorTransform m_toSrgb;
    const XpInkColors m_inks;
    const XpGreyColors m_greys;
    std::vector<uint16_t> m_rgb;
};

template <class Pixmap>
void StoreRow(const uint16_t* rgb, xpint32 width, typename Pixmap::Component* row)
{
    constexpr int unused = 16 - int(sizeof *row) * 8;
    for (xpint32 x = 0; x < width; ++x, rgb += 3, row += Pixmap::components)
        for (int i = 0; i < 3; ++i)
            row[i] = static_cast<typename Pixmap::Component>(rgb[i] >> unused);
}

void Widen(const unsigned char* bytes, int64_t count, int bits, bool isBigEndian, uint16_t* samples)
{
    if (bits == 8) {
        for (int64_t i = 0; i < count; ++i)
            samples[i] = static_cast<uint16_t>(bytes[i] * 257);
        return;
    }
    const int high = isBigEndian ? 0 : 1;
    for (int64_t i = 0; i < count; ++i)
        samples[i] = static_cast<uint16_t>(bytes[2 * i + high] << 8 | bytes[2 * i + 1 - high]);
}

bool AppendMissingBytes(const XpString& path, int64_t count)
{
    XpFile file(path);
    if (file.Open(XpOpenChange, XpNoLock) != XpOK || file.Seek(0, XpSeekFromEnd) != XpOK)
        return false;
    const std::vector<char> bytes(size_t(count), repairByte);
    return file.WriteFlush(bytes.data(), count) == XpOK && file.Close() == XpOK;
}

// The directory that was read from this place: the first, one below it or one chained to it.
const XpTiffTagIFD* FindIFD(const XpTiffTagManager& tags, int64_t place)
{
    const auto findIn = [&](const XpTiffTagDataIFD& directories) -> const XpTiffTagIFD* {
        for (int32_t i = 0; i < directories.GetIFDCount(); ++i)
            if (directories.GetIFD(i)->offset == place)
                return directories.GetIFD(i);
        return nullptr;
    };
    const XpTiffTagData* const below = tags.GetIFD(0)->FindTag(TAG_SUB_IFDS);
    const XpTiffTagIFD* const ifd = findIn(*tags.GetRoot());
    return !ifd && below && below->GetType() == XpTiffTagIFDs
               ? findIn(static_cast<const XpTiffTagDataIFD&>(*below))
               : ifd;
}

} // namespace

struct XpImageIoTiff::Layout
{
    int64_t headerPosition = 0;
    bool isBigEndian = false;
    uint32_t width = 0;
    uint32_t height = 0;
    uint16_t bits = 0;
    uint16_t samples = 0;
    uint16_t photometric = 0;
    std::vector<char> profile{}; // of a picture in inks or grey
    XpColorTransform toSrgb{};   // for 16 bits in an unusual profile: 8 bits may lose shadows; else empty
    std::vector<uint32_t> stripOffsets{};
    std::vector<int64_t> stripLengths{};
};

// The order of the checks decides what the user reads about a file with several faults.
XpResult XpImageIoTiff::ReadLayout(const XpTiffTagIFD& ifd, int64_t fileSize, Layout* layout)
{
    m_orientation = ReadOrientation(ifd);
    m_uncalibrated = ifd.GetShort(TAG_COLOUR_SPACE, true) == uncalibrated;
    m_missingBytes = 0;

    if (ReadIntegerTag(ifd, TAG_WIDTH, &layout->width) != XpOK ||
        ReadIntegerTag(ifd, TAG_HEIGHT, &layout->height) != XpOK)
        return XpErrImageTagMissing;
    // A missing tag counts as 1.
    const auto readShort = [&](Tag tag) {
        uint32_t value = 1;
        (void)ReadIntegerTag(ifd, tag, &value);
        return uint16_t(std::min<uint32_t>(value, UINT16_MAX));
    };
    layout->bits = readShort(TAG_BITS);
    layout->samples = readShort(TAG_SAMPLES);
    if (layout->bits != 8 && layout->bits != 16)
        return XpErrImageLayout;
    if (readShort(TAG_PLANES) != 1 || readShort(TAG_COMPRESSION) != 1 || readShort(TAG_SAMPLE_FORMAT) != 1 ||
        ifd.HasTag(TAG_TILE_WIDTH))
        return XpErrImageLayout;
    if (!ifd.HasTag(TAG_PHOTOMETRIC))
        return XpErrImageTagMissing;
    const uint16_t photometric = readShort(TAG_PHOTOMETRIC);
    layout->photometric = photometric;
    const XpTiffTagData* const extra = ifd.FindTag(TAG_EXTRA_SAMPLES);
    if ((photometric > RGB && photometric != CMYK) ||
        layout->samples != GetColourCount(photometric) + (extra ? extra->GetCount() : 0))
        return XpErrImageLayout;
    const XpTiffTagData* const profile = ifd.FindTag(TAG_PROFILE);
    if (photometric != RGB && profile)
        layout->profile.assign(profile->GetRawData(), profile->GetRawData() + profile->GetRawDataSize());

    uint32_t rowsPerStrip = layout->height;
    if (ReadIntegerTag(ifd, TAG_ROWS_PER_STRIP, &rowsPerStrip) == XpOK && rowsPerStrip == 0)
        return XpErrImageUnsupported;
    constexpr uint32_t longest = std::numeric_limits<xpint32>::max();
    if (layout->width == 0 || layout->width > longest || layout->height == 0 || layout->height > longest)
        return XpErrImageUnsupported;
    // Their places take many times the memory that they have in the file, and the disk may even hold none.
    constexpr uint64_t mostStrips = 4'000'000;
    const uint64_t strips = (uint64_t{layout->height} + rowsPerStrip - 1) / rowsPerStrip;
    if (strips > mostStrips)
        return XpErrImageUnsupported;
    std::vector<uint32_t> lengths;
    if (ReadIntegerArrayTag(ifd, TAG_STRIP_OFFSETS, &layout->stripOffsets) != XpOK)
        return XpErrImageTagMissing;
    if (layout->stripOffsets.size() != strips)
        return XpErrImageUnsupported;
    if (ReadIntegerArrayTag(ifd, TAG_STRIP_LENGTHS, &lengths) != XpOK)
        lengths.assign(strips, 0);
    if (lengths.size() != strips)
        return XpErrImageUnsupported;
    layout->stripLengths.assign(lengths.begin(), lengths.end());
    if (const XpResult result = CompleteStripLengths(rowsPerStrip, fileSize, layout))
        return result;
    int64_t stripBytes = 0;
    for (size_t i = 0; i < strips; ++i) {
        const int64_t end = layout->headerPosition + layout->stripOffsets[i] + layout->stripLengths[i];
        if (end > fileSize) {
            m_missingBytes = end - fileSize;
            return XpErrFileEndOfFile;
        }
        stripBytes += layout->stripLengths[i];
    }
    // Some files lack rows, but a few bytes must not claim a picture that fills the memory.
    constexpr int64_t large = 30'000'000; // pixels
    const int64_t rowBytes = int64_t{layout->samples} * layout->width * (layout->bits / 8);
    if (int64_t{layout->width} * layout->height > large && stripBytes / rowBytes * 16 < layout->height)
        return XpErrFileEndOfFile;
    // A single row or column of more pixels takes gigabytes until it's made smaller.
    constexpr uint32_t longestSide = 10'000'000;
    if (std::max(layout->width, layout->height) > longestSide)
        return XpErrImageUnsupported;
    // With strips that share their bytes, a small file could hold a picture that takes hours to read. It may
    // have a hole of terabytes, but strips begin in the first 4 GB, and are no longer than that.
    return stripBytes > 2 * std::min<int64_t>(fileSize, UINT32_MAX) ? XpErrImageUnsupported : XpOK;
}

// Some programs write no lengths of strips, or too short ones: a strip then goes on to the next one, or to
// the end of the file.
XpResult XpImageIoTiff::CompleteStripLengths(uint32_t rowsPerStrip, int64_t fileSize, Layout* layout)
{
    const int64_t rowBytes = int64_t{layout->samples} * layout->width * (layout->bits / 8);
    std::vector<uint32_t> starts = layout->stripOffsets;
    std::ranges::sort(starts);
    for (size_t i = 0; i < starts.size(); ++i) {
        const int64_t start = layout->stripOffsets[i];
        const int64_t rows = std::min<int64_t>(rowsPerStrip, layout->height - int64_t(i) * rowsPerStrip);
        const int64_t needed = rows > INT64_MAX / rowBytes ? INT64_MAX : rows * rowBytes;
        int64_t& length = layout->stripLengths[i];
        if (length >= needed)
            continue;
        const auto next = std::ranges::upper_bound(starts, start);
        const bool isLast = next == starts.end();
        const int64_t room = (isLast ? fileSize - layout->headerPosition : *next) - start;
        if (length == 0 && (start == 0 || (room < needed && !isLast)))
            return XpErrImageUnsupported;
        if (length == 0 && room < needed) {
            m_missingBytes = needed - std::max<int64_t>(room, 0);
            return XpErrFileEndOfFile;
        }
        length = std::max(length, std::min(needed, room));
    }
    return XpOK;
}

template <class Store>
XpResult XpImageIoTiff::ReadRows(const Layout& layout, XpAbstractFile* file, const Store& store)
{
    const int64_t rowSamples = int64_t{layout.samples} * layout.width;
    const int64_t rowBytes = rowSamples * (layout.bits / 8);
    const std::unique_ptr<unsigned char[]> bytes(new (std::nothrow) unsigned char[size_t(rowBytes)]);
    const std::unique_ptr<uint16_t[]> samples(new (std::nothrow) uint16_t[size_t(rowSamples)]);
    if (!bytes || !samples)
        return XpErrNoMemory;
    RgbMaker maker(layout.photometric, layout.samples, layout.bits, xpint32(layout.width), layout.profile,
                   layout.toSrgb);

    xpint32 row = 0;
    for (size_t strip = 0; strip < layout.stripOffsets.size(); ++strip) {
        XpResult result = file->Seek(layout.headerPosition + layout.stripOffsets[strip]);
        const int64_t rows = layout.stripLengths[strip] / rowBytes;
        for (int64_t i = 0; i < rows && row < xpint32(layout.height); ++i, ++row) {
            if (result == XpOK)
                result = file->ReadExact(bytes.get(), rowBytes);
            if (result != XpOK)
                return result;
            Widen(bytes.get(), rowSamples, layout.bits, layout.isBigEndian, samples.get());
            store(row, maker.Make(samples.get()));
        }
    }
    m_isIncomplete = row < xpint32(layout.height);
    return row > 0 ? XpOK : XpErrImageUnsupported;
}

template <class Pixmap>
std::unique_ptr<Pixmap> XpImageIoTiff::Decode(const Layout& layout, XpAbstractFile* file,
                                              XpImageIoProgressCallback* progress)
{
    // The pixmap is made before the buffers of ReadRows: when it fits into the memory, a row does, too.
    auto pixmap = std::make_unique<Pixmap>();
    m_lastError = pixmap->Create(xpint32(layout.width), xpint32(layout.height));
    if (m_lastError != XpOK)
        return nullptr;
    int reported = 0;
    m_lastError = ReadRows(layout, file, [&](xpint32 row, const uint16_t* rgb) {
        StoreRow<Pixmap>(rgb, pixmap->width, pixmap->Row(row));
        const int percent = int(int64_t{row} * 100 / pixmap->height);
        if (progress && percent > reported + 4) {
            (void)progress->OnProgress(percent);
            reported = percent;
        }
    });
    return m_lastError == XpOK ? std::move(pixmap) : nullptr;
}

// Decodes a picture and makes its rows narrower at once, which is the first half of resizing it. It never
// holds more than a few rows in full width: a folder of large files would otherwise take gigabytes for its
// thumbnails.
XpImageIo::Picture XpImageIoTiff::DecodeNarrowed(const Layout& layout, XpAbstractFile* file, xpint32 width)
{
    // A file of some hundred bytes may claim rows of millions of pixels.
    constexpr uint32_t largestBand = 1 << 24; // pixels
    const auto bandHeight = xpint32(std::clamp<uint32_t>(largestBand / layout.width, 1, 64));
    XpPixmapNSImageRGBA8 band;
    XpPixmapNSImageRGBA8 narrowed;
    auto picture = std::make_unique<XpPixmapNSImageRGBA8>();
    for (const XpResult result :
         {band.Create(xpint32(layout.width), bandHeight), narrowed.Create(width, bandHeight),
          picture->Create(width, xpint32(layout.height))})
        if (result != XpOK) {
            m_lastError = result;
            return nullptr;
        }

    XpResult resized = XpOK;
    xpint32 end = 0;
    const auto narrow = [&] {
        const xpint32 rows = (end - 1) % bandHeight + 1;
        if (resized == XpOK)
            resized = ResizePixmap(&narrowed, &band);
        std::memcpy(picture->Row(end - rows), narrowed.buffer, size_t(rows) * size_t(width) * 4);
    };
    m_lastError = ReadRows(layout, file, [&](xpint32 row, const uint16_t* rgb) {
        StoreRow<XpPixmapNSImageRGBA8>(rgb, band.width, band.Row(row % bandHeight));
        end = row + 1;
        if (end % bandHeight == 0)
            narrow();
    });
    if (end % bandHeight != 0)
        narrow();
    if (m_lastError == XpOK)
        m_lastError = resized;
    return m_lastError == XpOK ? std::move(picture) : nullptr;
}

template <class Resize>
XpImageIo::Picture XpImageIoTiff::LoadResized(XpAbstractFile* file, int64_t offset, bool convert, bool orient,
                                              const Resize& resize)
{
    const auto tags = GetTiffTagManager(file, offset);
    if (!tags)
        return nullptr;
    const XpTiffTagIFD* ifd = tags->GetIFD(0);
    Layout layout{.headerPosition = offset, .isBigEndian = tags->IsBigEndian()};
    m_lastError = AsFormatError(ifd ? ReadLayout(*ifd, file->GetSize(), &layout) : XpErrImageTagMissing, ifd);
    if (m_lastError != XpOK)
        return nullptr;
    const bool isConverted = orient && convert;
    if (isConverted && layout.bits == 16 && layout.photometric == RGB)
        if (const XpColorProfile profile = GetColorProfile(file, offset);
            profile && profile.FindColorSpace() == XpColorSpaceUnknown)
            layout.toSrgb = XpColorTransform(profile, XpColorSpaceSrgb);

    const XpSize stored{xpint32(layout.width), xpint32(layout.height)};
    const uint16_t orientation = orient ? ReadOrientation(*ifd) : 0;
    const bool isSideways = XpIsSideways(orientation);
    const XpSize upright = isSideways ? XpSize{stored.h, stored.w} : stored;
    const XpSize wanted = stored.w > 0 && stored.h > 0 ? resize(upright) : upright;
    const xpint32 width = isSideways ? wanted.h : wanted.w; // of the stored rows
    // ResizePixmap makes exact halves and thirds in one step, for which it needs the whole picture.
    Picture picture = width > 0 && width < stored.w / 3 ? DecodeNarrowed(layout, file, width)
                                                        : Decode<XpPixmapNSImageRGBA8>(layout, file, nullptr);
    if (picture) {
        picture = ApplyOrientation(std::move(picture), orientation);
        m_lastError = ResizePixmap(picture.get(), wanted.w, wanted.h);
    }
    if (m_lastError != XpOK)
        return nullptr;
    if (isConverted && !layout.toSrgb)
        ConvertToSrgb(picture.get(), file, offset, tags->IsColorSpaceUncalibrated());
    return picture;
}

XpImageIo::Picture XpImageIoTiff::Load(XpAbstractFile* file, int64_t offset, xpint32 divisor,
                                       XpImageIoProgressCallback*, bool convert, bool orient)
{
    if (divisor < 1) {
        m_lastError = XpErrImageBadParameter;
        return nullptr;
    }
    return LoadResized(file, offset, convert, orient, [&](XpSize size) {
        return XpSize{size.w / divisor, size.h / divisor};
    });
}

XpImageIo::Picture XpImageIoTiff::LoadScaled(XpAbstractFile* file, int64_t offset, XpSize maxSize,
                                             XpImageIoProgressCallback*, bool convert, bool orient)
{
    if (maxSize.w < 1 || maxSize.h < 1) {
        m_lastError = XpErrImageBadParameter;
        return nullptr;
    }
    return LoadResized(file, offset, convert, orient, [&](XpSize size) { return FitSize(size, maxSize); });
}

XpResult XpImageIoTiff::ReadOrRepairLayout(XpAbstractFile* file, int64_t offset,
                                           bool (*askRepair)(const XpString& path),
                                           void (*notifyRepaired)(const XpString& path), Layout* layout)
{
    const auto tags = GetTiffTagManager(file, offset);
    if (!tags)
        return m_lastError;
    const XpTiffTagIFD* ifd = tags->GetIFD(0);
    const auto readLayout = [&] {
        *layout = {.headerPosition = offset, .isBigEndian = tags->IsBigEndian()};
        return AsFormatError(ifd ? ReadLayout(*ifd, file->GetSize(), layout) : XpErrImageTagMissing, ifd);
    };
    m_lastError = readLayout();
    const XpString path = file->GetFullPath();
    if (m_lastError != XpOK && askRepair && notifyRepaired && m_missingBytes >= 1 &&
        m_missingBytes <= largestRepair && askRepair(path) && AppendMissingBytes(path, m_missingBytes)) {
        m_lastError = readLayout();
        if (m_lastError == XpOK)
            notifyRepaired(path);
    }
    return m_lastError;
}

XpResult XpImageIoTiff::CheckLayout(XpAbstractFile* file, int64_t offset,
                                    bool (*askRepair)(const XpString& path),
                                    void (*notifyRepaired)(const XpString& path))
{
    Layout layout;
    return ReadOrRepairLayout(file, offset, askRepair, notifyRepaired, &layout);
}

XpResult XpImageIoTiff::ReadRGB16(XpAbstractFile* file, int64_t offset, XpSize size,
                                  const std::function<uint16_t*(xpint32 row)>& findPlace)
{
    Layout layout;
    if (const XpResult result = ReadOrRepairLayout(file, offset, nullptr, nullptr, &layout))
        return result;
    if (size != XpSize{xpint32(layout.width), xpint32(layout.height)})
        return XpErrImageUnsupported;
    return ReadRows(layout, file, [&](xpint32 row, const uint16_t* rgb) {
        std::copy_n(rgb, size_t{layout.width} * 3, findPlace(row));
    });
}

std::unique_ptr<XpPixmapRGB16> XpImageIoTiff::LoadRGB16(XpAbstractFile* file, int64_t offset,
                                                        XpImageIoProgressCallback* progress,
                                                        bool (*askRepair)(const XpString& path),
                                                        void (*notifyRepaired)(const XpString& path))
{
    Layout layout;
    const XpResult result = ReadOrRepairLayout(file, offset, askRepair, notifyRepaired, &layout);
    return result == XpOK ? Decode<XpPixmapRGB16>(layout, file, progress) : nullptr;
}

XpSharedPtr<XpTiffTagManager> XpImageIoTiff::GetTiffTagManager(XpAbstractFile* file, int64_t offset)
{
    const auto tags = XpImageIo::GetTiffTagManager(file, offset);
    XpTiffTagIFD* const first = tags ? tags->GetIFD(0) : nullptr;
    XpTiffWalker walker(file, offset);
    if (!first || walker.ReadHeader() != XpOK)
        return tags;
    const XpTiffTagIFD* const found = FindIFD(*tags, walker.FindPicture());
    if (found && found != first) {
        // Tags that only the small copy has, such as the date taken, count for the picture, too. The
        // orientation is that of the first directory, since that one changes when the picture is turned.
        const std::unique_ptr<XpTiffTagIFD> picture = found->Clone();
        RemovePixelTags(*first);
        for (int32_t i = 0; i < picture->GetTagCount(); ++i)
            if (picture->GetTagAt(i)->GetTag() != TAG_ORIENTATION || !first->HasTag(TAG_ORIENTATION))
                first->AddTag(picture->GetTagAt(i)->Clone());
        first->isCutOff |= picture->isCutOff;
    }
    while (tags->GetIFDCount() > 1)
        tags->GetRoot()->RemoveIFD(1);
    return tags;
}

XpResult XpImageIoTiff::CheckFormat(XpAbstractFile* file, int64_t offset)
{
    if (const XpResult result = CheckTiffHeader(file, offset))
        return result;
    std::array<unsigned char, 8> start{};
    if (file->ReadExact(start.data(), start.size()) == XpOK) {
        const bool isBigEndian = start[0] == 'M';
        const auto version = XpReadTiffNumber<uint16_t>(&start[2], isBigEndian);
        if (version == 43) // BigTIFF, which has other directories
            return XpErrImageLayout;
        if (version == 42 && offset + XpReadTiffNumber<uint32_t>(&start[4], isBigEndian) >= file->GetSize())
            return XpErrFileEndOfFile;
    }
    return file->Seek(offset);
}

XpResult XpImageIoTiff::ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw)
{
    const auto tags = GetTiffTagManager(file, offset);
    if (!tags)
        return XpErrImageUnsupported;
    const XpTiffTagIFD* ifd = tags->GetIFD(0);
    uint32_t width = 0;
    uint32_t height = 0;
    if (!ifd || ReadIntegerTag(*ifd, TAG_WIDTH, &width) != XpOK ||
        ReadIntegerTag(*ifd, TAG_HEIGHT, &height) != XpOK)
        return XpErrImageTagMissing;
    *size = {xpint32(width), xpint32(height)};
    if (!raw && XpIsSideways(ReadOrientation(*ifd)))
        std::swap(size->w, size->h);
    return XpOK;
}
