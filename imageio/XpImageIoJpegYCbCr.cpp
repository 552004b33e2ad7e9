#include "XpImageIoJpegYCbCr.h"

#include "XpExport.h"
#include "XpJpegSegments.h"
#include "XpJpegWriter.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpOrientation.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr XpSize thumbnailSize{160, 120};
constexpr int thumbnailQuality = 80;
constexpr XpSize screen{1920, 1080};
constexpr int previewQuality = 93;
constexpr size_t profilePiece = 65519;

using Bytes = std::vector<unsigned char>;

// Numbers are little-endian in all segments that are made by hand.
class SegmentBuilder
{
public:
    SegmentBuilder& Text(std::string_view text)
    {
        m_bytes.insert(m_bytes.end(), text.begin(), text.end());
        return *this;
    }
    SegmentBuilder& Short(uint32_t value) { return Number(value, 2); }
    SegmentBuilder& Long(uint32_t value) { return Number(value, 4); }
    SegmentBuilder& Tag(uint32_t tag, uint32_t type, uint32_t count, uint32_t value)
    {
        return Short(tag).Short(type).Long(count).Long(value);
    }
    Bytes Take() { return std::move(m_bytes); }

private:
    SegmentBuilder& Number(uint32_t value, int size)
    {
        for (int i = 0; i < size; ++i)
            m_bytes.push_back(static_cast<unsigned char>(value >> 8 * i));
        return *this;
    }

    Bytes m_bytes;
};

// The index of both pictures in the file (CIPA DC-007). Sizes and the second picture's offset are filled in
// when they are known, at these places from the start of the segment's marker.
constexpr int64_t indexFirstSize = 62;
constexpr int64_t indexSecondSize = 78;
constexpr int64_t indexHeader = 8; // offsets count from here

Bytes MakePictureIndex()
{
    SegmentBuilder index;
    index.Text({"MPF\0II*\0", 8}).Long(8).Short(3);
    index.Short(0xB000).Short(7).Long(4).Text("0100");
    index.Tag(0xB001, 4, 1, 2).Tag(0xB002, 7, 32, 50).Long(0);
    index.Long(0xA0030000).Long(0).Long(0).Short(2).Short(0);
    index.Long(0x40010002).Long(0).Long(0).Short(0).Short(0);
    return index.Take();
}

// The only segment of the preview. It ends with a record to which the maker note points: sizes, and the start
// of a JPEG picture that goes on with the rest of the preview. The two lengths are filled in when they are
// known, at these places from the start of the preview.
constexpr int64_t previewRecordCount = 98;
constexpr int64_t previewPictureLength = 110;
constexpr int64_t previewRecord = 110;  // where the record begins
constexpr int64_t previewPicture = 142; // where the picture in it begins

Bytes MakePreviewTags(XpSize size)
{
    const auto width = uint32_t(size.w);
    const auto height = uint32_t(size.h);
    SegmentBuilder tags;
    tags.Text({"Exif\0\0II*\0", 10}).Long(8).Short(1).Tag(tagExif, 4, 1, 26).Long(0);
    tags.Short(3).Tag(tagMakerNote, 7, 30, 68).Tag(0xA002, 4, 1, width).Tag(0xA003, 4, 1, height).Long(0);
    tags.Text({"QUOR DSC \0\0\0", 12}).Short(1).Tag(tagMakerPreview, 7, 0, 98).Long(0);
    tags.Long(0).Long(width).Long(height).Long(0).Long(0).Long(width).Long(height).Long(0).Text("\xFF\xD8");
    return tags.Take();
}

XpSize GetPreviewSize(XpSize picture)
{
    XpSize size = XpImageIo::FitSize(picture, screen);
    if (size.h >= 1071 && size.h <= 1089) {
        // The sizes that screens and other readers of previews expect.
        size.h = 1080;
        if (size.w >= 1600 && size.w <= 1632)
            size.w = 1616;
        else if (size.w >= 1900 && size.w <= 1940)
            size.w = 1920;
        else
            size.w = (size.w + 15) / 16 * 16;
    }
    return size;
}

XpResult ResizeTo(const XpPixmapYCbCr8& picture, XpSize size, XpPixmapYCbCr8* resized)
{
    const XpResult result = resized->Create(size.w, size.h);
    return result == XpOK ? ResizePixmap(resized, &picture) : result;
}

XpResult WriteNumbers(XpAbstractFile* file, int64_t position, std::initializer_list<int64_t> numbers)
{
    XpResult result = file->Seek(position);
    for (const int64_t number : numbers) {
        if (result == XpOK)
            result = file->WriteUInt32(uint32_t(number), XpByteOrderLittleEndian);
    }
    return result;
}

// Encodes the picture in the middle of a black frame of the fixed size.
XpResult EncodeThumbnail(const XpPixmapYCbCr8& picture, XpMemoryFile* file)
{
    const XpSize size = XpImageIo::FitSize({picture.width, picture.height}, thumbnailSize);
    XpPixmapYCbCr8 small;
    if (const XpResult result = ResizeTo(picture, size, &small))
        return result;
    XpJpegWriter writer(file);
    if (const XpResult result =
            writer.Start(XpJpegInput::YCbCr, thumbnailSize.w, thumbnailSize.h, thumbnailQuality))
        return result;
    const xpint32 left = (thumbnailSize.w - size.w) / 2;
    const xpint32 top = (thumbnailSize.h - size.h) / 2;
    for (xpint32 y = 0; y < thumbnailSize.h; ++y) {
        std::array<unsigned char, thumbnailSize.w * 3> row;
        for (size_t i = 0; i < row.size(); ++i)
            row[i] = i % 3 ? 128 : 0;
        if (y >= top && y < top + size.h)
            std::copy_n(small.Row(y - top), size.w * 3, &row[size_t(left) * 3]);
        if (const XpResult result = writer.WriteRow(row.data()))
            return result;
    }
    return writer.Finish();
}

void UpdateTags(XpTiffTagManager& tags, const XpExportedPicture& picture, bool trimmed)
{
    if (tags.HasMakerTag1003() && (trimmed || !MakerTag1003MatchesSize(picture.size, tags)))
        tags.GetMakerNoteIFD()->RemoveTag(0x1003);
    UpdateExportTags(tags, picture);
    XpTiffTagIFD& ifd0 = *tags.GetIFD(0);
    if (picture.isSrgb)
        ifd0.RemoveTag(529);
    else
        SetRationals(ifd0, 529, {{299, 1000}, {587, 1000}, {114, 1000}});
    ifd0.SetShort(531, 2);

    XpTiffTagIFD& exif = RequireIFD(ifd0, tagExif);
    if (exif.GetUndefined(36864) == 0)
        exif.SetUndefined(36864, "0221", 4);
    exif.SetUndefined(37121, "\1\2\3", 4);
    exif.SetLong(40962, uint32_t(picture.size.w));
    exif.SetLong(40963, uint32_t(picture.size.h));
    XpTiffTagIFD& interoperability = RequireIFD(exif, tagInteroperability);
    interoperability.SetAscii(1, picture.isSrgb ? "R98" : "R03");
    interoperability.SetUndefined(2, "0100", 4);

    if (XpTiffTagIFD* note = tags.GetMakerNoteIFD()) {
        RemoveTags(*note, {0xB02B});
        if (trimmed)
            note->RemoveTag(0xB02C);
        // AppendPreview fills in the place of the preview, which is known last.
        note->SetUndefined(tagMakerPreview, nullptr, 0);
    }
}

struct LargestTag
{
    int64_t size; // only tags of more bytes are found; `ifd` stays null when there are none
    XpTiffTagIFD* ifd = nullptr;
    uint16_t tag = 0;
};

void FindLargestTag(XpTiffTagIFD& ifd, const XpTiffTagData* except, LargestTag* largest)
{
    for (int32_t i = 0; i < ifd.GetTagCount(); ++i) {
        XpTiffTagData& data = *ifd.GetTagAt(i);
        if (&data != except && data.GetRawDataSize() > largest->size)
            *largest = {data.GetRawDataSize(), &ifd, data.GetTag()};
        if (data.GetType() != XpTiffTagIFDs)
            continue;
        auto& pointer = static_cast<XpTiffTagDataIFD&>(data);
        for (int32_t k = 0; k < pointer.GetIFDCount(); ++k)
            FindLargestTag(*pointer.GetIFD(k), except, largest);
    }
}

// For tags that don't fit into a segment, as those of TIFF files that hold the data of an editor: removes the
// one that takes the most room. The maker note goes after the other long ones and the thumbnail, unless it is
// too long by itself.
void LeaveOutLargest(XpTiffTagManager& tags)
{
    constexpr int64_t largestOfCameras = 1024; // bytes of a value outside the maker note
    constexpr int64_t largestRecord = 64000;   // a longer maker note leaves no room for the other tags
    XpTiffTagIFD* const exif = tags.GetExifIFD();
    XpTiffTagData* const record = exif ? exif->FindTag(tagMakerNote) : nullptr;
    if (record && record->GetRawDataSize() > largestRecord) {
        exif->RemoveTag(tagMakerNote);
        return;
    }
    LargestTag largest{record ? largestOfCameras : -1};
    for (int32_t i = 0; i < tags.GetIFDCount(); ++i)
        FindLargestTag(*tags.GetIFD(i), record, &largest);
    if (largest.ifd)
        largest.ifd->RemoveTag(largest.tag);
    else if (tags.GetIFD(1))
        tags.GetRoot()->RemoveIFD(1);
    else if (record->GetPlace())
        record->SetPlace(0);
    else
        exif->RemoveTag(tagMakerNote);
}

// The bytes that the tags take when no maker note has to keep its place.
int64_t GetLeastSize(const XpTiffTagManager& tags)
{
    int64_t size = 8;
    for (int32_t i = 0; i < tags.GetIFDCount(); ++i)
        size += tags.GetIFD(i)->GetSerializedSize(true);
    return size;
}

// The Exif segment: the tags and, behind them, the thumbnail that IFD1 describes.
XpResult BuildExifSegment(const XpPixmapYCbCr8& picture, XpTiffTagManager& tags, int quarterTurns,
                          Bytes* segment)
{
    while (tags.GetIFDCount() > 2)
        tags.GetRoot()->RemoveIFD(tags.GetIFDCount() - 1);
    if (tags.GetIFDCount() < 2)
        tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    XpMemoryFile thumbnail;
    if (const XpResult result = EncodeThumbnail(picture, &thumbnail))
        return result;
    XpTiffTagIFD& ifd1 = *tags.GetIFD(1);
    RemoveTags(ifd1, {254, 271, 272, 306});
    ifd1.SetShort(259, 6);
    ifd1.SetShort(274, XpMakeOrientation(quarterTurns));
    ifd1.SetRational(282, 72, 1);
    ifd1.SetRational(283, 72, 1);
    ifd1.SetShort(296, 2);
    ifd1.SetLong(tagJpegLength, uint32_t(thumbnail.GetSize()));
    ifd1.SetLong(tagJpegOffset, 0);

    constexpr int64_t header = XpJpeg::tagsHeader;
    const auto isTooLong = [&](int64_t size) {
        return header + size + (tags.GetIFD(1) ? thumbnail.GetSize() : 0) >
               XpJpeg::largestSegment - 1; // room for the byte that may fill it up
    };
    XpMemoryFile draft;
    while (isTooLong(tags.Write(&draft))) {
        do // without writing each time, or thousands of long tags would take minutes
            LeaveOutLargest(tags);
        while (isTooLong(GetLeastSize(tags)));
        (void)draft.SetLength(0);
    }
    if (tags.GetIFD(1))
        tags.GetIFD(1)->SetLong(tagJpegOffset, uint32_t(draft.GetSize()));
    XpMemoryFile block;
    if (tags.Write(&block) == 0)
        return XpErrNoMemory;
    SegmentBuilder exif;
    exif.Text({"Exif\0\0", header}).Text({block.GetBuffer(), size_t(block.GetSize())});
    if (tags.GetIFD(1))
        exif.Text({thumbnail.GetBuffer(), size_t(thumbnail.GetSize())});
    *segment = exif.Take();
    if (segment->size() % 2)
        segment->push_back(0xFF);
    return XpOK;
}

XpResult WriteForeignSegments(XpJpegWriter& writer, const XpForeignSegments& segments)
{
    for (const XpForeignSegment& segment : segments)
        if (const XpResult result = writer.WriteMarker(segment.marker, segment.bytes))
            return result;
    return XpOK;
}

XpResult WriteProfile(XpJpegWriter& writer, const Bytes& profile)
{
    const size_t pieces = (profile.size() + profilePiece - 1) / profilePiece;
    for (size_t i = 0; i < pieces; ++i) {
        const size_t start = i * profilePiece;
        const size_t length = std::min(profilePiece, profile.size() - start);
        const std::array<char, 2> number = {char(i + 1), char(pieces)};
        const Bytes segment = SegmentBuilder()
                                  .Text({"ICC_PROFILE\0", 12})
                                  .Text({number.data(), number.size()})
                                  .Text({reinterpret_cast<const char*>(&profile[start]), length})
                                  .Take();
        if (const XpResult result = writer.WriteMarker(XpJpeg::app0 + 2, segment))
            return result;
    }
    return XpOK;
}

XpResult WriteRows(XpJpegWriter& writer, const XpPixmapYCbCr8& picture, XpImageIoProgressCallback* callback)
{
    XpExportProgress progress(callback, picture.height);
    for (xpint32 y = 0; y < picture.height; ++y) {
        if (const XpResult result = writer.WriteRow(picture.Row(y)))
            return result;
        if (const XpResult result = progress.Report(y))
            return result;
    }
    return writer.Finish();
}

XpResult EncodePreview(const XpPixmapYCbCr8& picture, XpMemoryFile* file)
{
    const XpSize size = GetPreviewSize({picture.width, picture.height});
    XpPixmapYCbCr8 preview;
    if (const XpResult result = ResizeTo(picture, size, &preview))
        return result;
    XpJpegWriter writer(file);
    if (const XpResult result = writer.Start(XpJpegInput::YCbCr, size.w, size.h, previewQuality))
        return result;
    if (const XpResult result = writer.WriteMarker(XpJpeg::app0 + 1, MakePreviewTags(size)))
        return result;
    if (const XpResult result = WriteRows(writer, preview, nullptr))
        return result;
    const int64_t length = file->GetSize();
    if (const XpResult result = WriteNumbers(file, previewRecordCount, {length - previewRecord}))
        return result;
    return WriteNumbers(file, previewPictureLength, {length - previewPicture});
}

// Writes the preview behind the picture and tells its place to the index, whose segment begins at indexAt.
XpResult AppendPreview(const XpPixmapYCbCr8& picture, XpAbstractFile* output, int64_t indexAt,
                       bool hasMakerNote)
{
    XpMemoryFile preview;
    if (const XpResult result = EncodePreview(picture, &preview))
        return result;
    int64_t position = output->GetSize();
    XpResult result = output->Seek(position);
    if (result == XpOK && position % 2) {
        result = output->WriteUInt8(0xFF);
        ++position;
    }
    if (result == XpOK)
        result = output->Write(preview.GetBuffer(), preview.GetSize());
    if (result == XpOK)
        result = WriteNumbers(output, indexAt + indexSecondSize,
                              {preview.GetSize(), position - indexAt - indexHeader});
    if (result != XpOK || !hasMakerNote)
        return result == XpOK ? output->Flush() : result;
    // The TIFF header of the first segment, from which the maker note counts, stands at 12.
    return XpTiffTagManager::SetMakerPreviewInPlace(output, 12, uint32_t(position + previewRecord - 12),
                                                    uint32_t(preview.GetSize() - previewRecord));
}

} // namespace

XpResult XpImageIoJpegYCbCr::Save(const XpPixmapBase* pixmap, const XpSharedPtr<XpTiffTagManager>& sourceTags,
                                  XpAbstractFile* output, XpImageIoProgressCallback* progress, XpRect* crop,
                                  int quarterTurns, XpAbstractFile* profile, bool trimmed,
                                  const XpRect* resizeTo, const XpForeignSegments& sourceSegments,
                                  bool isIntoSource)
try {
    if (m_softwareName.IsEmpty())
        return XpErrImageNoSoftwareName;
    const auto* picture = dynamic_cast<const XpPixmapYCbCr8*>(pixmap);
    std::unique_ptr<XpPixmapYCbCr8> made;
    if (!picture)
        return XpErrImageBadParameter;
    if (const XpResult result = PrepareExport(&picture, crop, resizeTo, &made))
        return result;
    Bytes profileBytes, exifSegment;
    if (const XpResult result = ReadProfile(profile, &profileBytes))
        return result;
    XpTiffTagManager tags = sourceTags ? XpTiffTagManager(*sourceTags) : XpTiffTagManager();
    UpdateTags(tags, {crop->Size(), quarterTurns, !m_adobeRgb && !profile, m_softwareName, isIntoSource},
               trimmed);
    XpForeignSegments foreign = sourceSegments;
    MoveToSegments(*tags.GetIFD(0), &foreign);
    UpdateForeignData(*tags.GetIFD(0), foreign);
    if (const XpResult result = BuildExifSegment(*picture, tags, quarterTurns, &exifSegment))
        return result;

    XpJpegWriter writer(output);
    if (const XpResult result = writer.Start(XpJpegInput::YCbCr, crop->Width(), crop->Height(), m_quality))
        return result;
    if (const XpResult result = writer.WriteMarker(XpJpeg::app0 + 1, exifSegment))
        return result;
    const int64_t indexAt = 2 + 4 + int64_t(exifSegment.size());
    if (const XpResult result = writer.WriteMarker(XpJpeg::app0 + 2, MakePictureIndex()))
        return result;
    if (const XpResult result = WriteProfile(writer, profileBytes))
        return result;
    if (const XpResult result = WriteForeignSegments(writer, foreign))
        return result;
    if (const XpResult result = WriteRows(writer, *picture, progress))
        return result;
    if (const XpResult result = WriteNumbers(output, indexAt + indexFirstSize, {output->GetSize()}))
        return result;
    return AppendPreview(*picture, output, indexAt, tags.GetMakerNoteIFD());
} catch (const std::bad_alloc&) {
    return XpErrNoMemory;
}
