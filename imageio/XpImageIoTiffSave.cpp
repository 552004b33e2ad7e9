// The writing half of XpImageIoTiff.

#include "XpExport.h"
#include "XpImageIoTiff.h"
#include "XpMemoryFile.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <bit>

namespace {

// Strips of about 64 KiB let readers fetch a picture in moderate pieces.
struct Strips
{
    int64_t rowBytes;
    int64_t rows; // of a strip
    int64_t count;
    int64_t lastRows;

    Strips(XpSize size, int bitsPerSample)
        : rowBytes(int64_t{size.w} * bitsPerSample * 3 / 8), rows(std::max<int64_t>(65536 / rowBytes, 1)),
          count((size.h + rows - 1) / rows), lastRows(size.h - (count - 1) * rows)
    {
    }
};

void SetLongs(XpTiffTagIFD& ifd, uint16_t tag, const std::vector<uint32_t>& values)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagLong, uint32_t(values.size()));
    std::ranges::copy(values, reinterpret_cast<uint32_t*>(data->GetRawData()));
    ifd.AddTag(std::move(data));
}

void SetPixelTags(XpTiffTagIFD& ifd0, XpSize size, int bitsPerSample, const Strips& strips)
{
    const auto bits = uint16_t(bitsPerSample);
    ifd0.SetLong(254, 0);
    ifd0.SetLong(256, uint32_t(size.w));
    ifd0.SetLong(257, uint32_t(size.h));
    auto sampleBits = std::make_unique<XpTiffTagData>(uint16_t{258}, XpTiffTagShort, 3);
    std::fill_n(reinterpret_cast<uint16_t*>(sampleBits->GetRawData()), 3, bits);
    ifd0.AddTag(std::move(sampleBits));
    ifd0.SetShort(259, 1);
    ifd0.SetShort(262, 2);
    ifd0.SetShort(277, 3);
    ifd0.SetLong(278, uint32_t(strips.rows));
    ifd0.SetShort(284, 1);
    std::vector<uint32_t> counts(size_t(strips.count), uint32_t(strips.rows * strips.rowBytes));
    counts.back() = uint32_t(strips.lastRows * strips.rowBytes);
    SetLongs(ifd0, tagStripLengths, counts);
}

// Writes the tags, which tell where the strips lie behind them. A draft gives the size of the tags for that.
XpResult WriteTags(XpTiffTagManager& tags, const Strips& strips, XpAbstractFile* output)
{
    std::vector<uint32_t> offsets(size_t(strips.count), 0);
    SetLongs(*tags.GetIFD(0), tagStripOffsets, offsets);
    XpMemoryFile draft;
    const int64_t start = tags.Write(&draft);
    for (size_t i = 0; i < offsets.size(); ++i)
        offsets[i] = uint32_t(start + int64_t(i) * strips.rows * strips.rowBytes);
    SetLongs(*tags.GetIFD(0), tagStripOffsets, offsets);
    XpMemoryFile block;
    if (start == 0 || tags.Write(&block) != start)
        return XpErrNoMemory;
    return output->Write(block.GetBuffer(), block.GetSize());
}

// Samples lie in memory with their low byte first.
static_assert(std::endian::native == std::endian::little);

template <class Pixmap>
XpResult WriteRows(const Pixmap& picture, bool isBigEndian, XpAbstractFile* output,
                   XpImageIoProgressCallback* callback)
{
    constexpr int64_t portion = 1 << 20; // the system takes large ones in less time
    XpExportProgress progress(callback, picture.height);
    const int64_t rowBytes = picture.GetPlane(0)->widthBytes;
    const auto rowsAtOnce = xpint32(std::max<int64_t>(portion / rowBytes, 1));
    std::vector<unsigned char> swapped;
    for (xpint32 y = 0; y < picture.height;) {
        const xpint32 end = y + std::min(rowsAtOnce, picture.height - y);
        const int64_t bytes = (end - y) * rowBytes;
        const auto* rows = reinterpret_cast<const unsigned char*>(picture.Row(y));
        if (isBigEndian && sizeof(typename Pixmap::Component) == 2) {
            swapped.assign(rows, rows + bytes);
            for (size_t i = 0; i + 1 < swapped.size(); i += 2)
                std::swap(swapped[i], swapped[i + 1]);
            rows = swapped.data();
        }
        if (const XpResult result = output->Write(rows, bytes))
            return result;
        for (; y < end; ++y)
            if (const XpResult result = progress.Report(y))
                return result;
    }
    return output->Flush();
}

template <class Pixmap>
XpResult SavePicture(const XpPixmapBase* source, const XpTiffTagManager* sourceTags,
                     XpExportedPicture exported, XpAbstractFile* output, XpImageIoProgressCallback* progress,
                     XpRect* crop, XpAbstractFile* profile, const XpRect* resizeTo,
                     const XpForeignSegments& sourceSegments)
{
    const auto* picture = dynamic_cast<const Pixmap*>(source);
    std::unique_ptr<Pixmap> made;
    if (!picture)
        return XpErrImageBadParameter;
    if (const XpResult result = PrepareExport(&picture, crop, resizeTo, &made))
        return result;
    exported.size = crop->Size();
    std::vector<unsigned char> profileBytes;
    if (const XpResult result = ReadProfile(profile, &profileBytes))
        return result;

    XpTiffTagManager tags = sourceTags ? XpTiffTagManager(*sourceTags) : XpTiffTagManager();
    // The byte order stays that of the source: comments in Unicode and the records of cameras have it too.
    UpdateExportTags(tags, exported);
    while (tags.GetIFDCount() > 1)
        tags.GetRoot()->RemoveIFD(tags.GetIFDCount() - 1);
    XpTiffTagIFD& ifd0 = *tags.GetIFD(0);
    const int bitsPerSample = 8 * int{sizeof(typename Pixmap::Component)};
    const Strips strips(exported.size, bitsPerSample);
    RemoveTags(ifd0, {529, 531});
    MoveToTags(sourceSegments, ifd0);
    UpdateForeignData(ifd0);
    SetPixelTags(ifd0, exported.size, bitsPerSample, strips);
    if (!profileBytes.empty())
        ifd0.SetUndefined(34675, profileBytes.data(), int32_t(profileBytes.size()));
    XpTiffTagIFD& exif = RequireIFD(ifd0, tagExif);
    RemoveTags(exif, {37121, 37122, 40962, 40963, tagInteroperability});
    exif.SetUndefined(36864, "0221", 4);
    if (!exported.isSrgb) {
        XpTiffTagIFD& interoperability = RequireIFD(exif, tagInteroperability);
        interoperability.SetAscii(1, "R03");
        interoperability.SetUndefined(2, "0100", 4);
    }
    if (const XpResult result = WriteTags(tags, strips, output))
        return result;
    return WriteRows(*picture, tags.IsBigEndian(), output, progress);
}

} // namespace

XpResult XpImageIoTiff::Save(const XpPixmapBase* pixmap, const XpSharedPtr<XpTiffTagManager>& sourceTags,
                             XpAbstractFile* output, XpImageIoProgressCallback* progress, XpRect* crop,
                             int rotation, XpAbstractFile* profile, const XpRect* resizeTo,
                             const XpForeignSegments& sourceSegments, bool isIntoSource)
{
    if (m_softwareName.IsEmpty())
        return XpErrImageNoSoftwareName;
    const XpExportedPicture exported{{}, rotation, !m_adobeRgb && !profile, m_softwareName, isIntoSource};
    const auto save = m_bitsPerSample == 16 ? &SavePicture<XpPixmapRGB16> : &SavePicture<XpPixmapRGB8>;
    try {
        return save(pixmap, sourceTags.get(), exported, output, progress, crop, profile, resizeTo,
                    sourceSegments);
    } catch (const std::bad_alloc&) {
        return XpErrNoMemory;
    }
}
