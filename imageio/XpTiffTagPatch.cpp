// The operations of XpTiffTagManager that change single values inside a file.

#include "XpAbstractFile.h"
#include "XpDateTime.h"
#include "XpOrientation.h"
#include "XpTiffTagManager.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <strings.h>

namespace {

constexpr uint32_t largestCount = 1u << 30;
constexpr uint32_t dateSize = 20;
constexpr int64_t makerDateAt = 6; // in the value of tagMakerDate

using DateBytes = std::array<char, dateSize>;

XpResult WriteNumbers(XpTiffWalker& walker, int64_t position, std::initializer_list<uint32_t> numbers)
{
    std::array<unsigned char, 8> bytes;
    size_t size = 0;
    for (const uint32_t number : numbers) {
        for (int i = 0; i < 4; ++i) {
            const int shift = 8 * (walker.GetOrder() == XpByteOrderBigEndian ? 3 - i : i);
            bytes[size++] = static_cast<unsigned char>(number >> shift);
        }
    }
    return walker.WriteAt(position, bytes.data(), int64_t(size));
}

XpResult TurnOrientation(XpTiffWalker& walker, int64_t ifd, int32_t quarterTurns, bool absolute)
{
    const std::vector<XpTiffWalker::Entry> entries = walker.FindAll(ifd, {tagOrientation, XpTiffTagShort});
    if (entries.empty())
        return XpErrImageTagMissing;
    // When there are several entries, pictures are shown by the last one.
    const int old = absolute ? 1 : int(walker.ReadInteger(entries.back()));
    const uint16_t turned = XpMakeOrientation(XpGetQuarterTurns(old) + quarterTurns, XpIsMirrored(old));
    for (const XpTiffWalker::Entry& entry : entries)
        if (const XpResult result = walker.WriteInteger(entry, turned))
            return result;
    return XpOK;
}

// The position of the date's copy in the maker note; 0 when it differs from the date of IFD0.
int64_t FindMatchingMakerDate(XpTiffWalker& walker)
{
    XpTiffWalker::MakerNote note;
    XpTiffWalker::Entry copy, date;
    DateBytes copyText{}, dateText{};
    if (!walker.FindMakerNote(&note) || !note.IsPatchable() ||
        !walker.Find(note.GetIFD(), {tagMakerDate, XpTiffTagUndefined, 72, largestCount}, &copy) ||
        !copy.value ||
        !walker.Find(walker.GetIFD0(), {tagDateTime, XpTiffTagAscii, dateSize, dateSize}, &date) ||
        !date.value)
        return 0;
    const int64_t copyAt = walker.At(copy.value) + makerDateAt;
    if (!walker.ReadAt(copyAt, copyText.data(), dateSize) ||
        !walker.ReadAt(walker.At(date.value), dateText.data(), dateSize))
        return 0;
    return strncasecmp(copyText.data(), dateText.data(), dateSize) == 0 ? copyAt : 0;
}

DateBytes ToBytes(const XpDateTime& date)
{
    DateBytes bytes{};
    const XpString text = date.Format();
    std::copy_n(text.c_str(), std::min<size_t>(size_t(text.GetLength()), dateSize - 1), bytes.begin());
    return bytes;
}

} // namespace

XpResult XpTiffTagManager::SetOrientationInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                 int32_t quarterTurns, bool absolute)
{
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    if (const XpResult result = TurnOrientation(walker, walker.GetIFD0(), quarterTurns, absolute))
        return result;
    int64_t ifd1 = 0;
    if (const XpResult result = walker.FindIFD1(&ifd1); result != XpOK || ifd1 == 0)
        return result;
    // A second picture of a TIFF file isn't turned. In the tags of a JPEG file, IFD1 is always a small copy.
    if (walker.IsPage(walker.GetIFD0()) && walker.IsPage(ifd1))
        return XpOK;
    const XpResult result = TurnOrientation(walker, ifd1, quarterTurns, absolute);
    return result == XpErrImageTagMissing ? XpOK : result;
}

XpResult XpTiffTagManager::SetDateTimeOriginalInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                      const XpDateTime& date)
{
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    const int64_t exif = walker.FindExifIFD();
    XpTiffWalker::Entry entry;
    if (!exif || !walker.Find(exif, {tagDateTimeOriginal, XpTiffTagAscii, dateSize, dateSize}, &entry) ||
        !entry.value)
        return XpOK;
    return walker.WriteAt(walker.At(entry.value), ToBytes(date).data(), dateSize);
}

XpResult XpTiffTagManager::SetDateTimeInPlace(XpAbstractFile* file, int64_t headerPosition,
                                              const XpDateTime& date, bool setFileTime)
{
    const DateBytes text = ToBytes(date);
    constexpr XpTiffWalker::Wanted wanted{tagDateTime, XpTiffTagAscii, dateSize, dateSize};
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    const int64_t copyAt = FindMatchingMakerDate(walker);

    XpTiffWalker::Entry entry;
    if (!walker.Find(walker.GetIFD0(), wanted, &entry) || !entry.value)
        return XpErrImageTagMissing;
    if (const XpResult result = walker.WriteAt(walker.At(entry.value), text.data(), dateSize))
        return result;
    int64_t ifd1 = 0;
    if (const XpResult result = walker.FindIFD1(&ifd1))
        return result;
    if (ifd1 && walker.Find(ifd1, wanted, &entry) && entry.value) {
        if (const XpResult result = walker.WriteAt(walker.At(entry.value), text.data(), dateSize))
            return result;
    }
    // The dates in the tags are right by now. If the copy in the maker note or the file's time can't be set,
    // that is no failure.
    if (copyAt)
        static_cast<void>(walker.WriteAt(copyAt, text.data(), dateSize));
    if (setFileTime)
        static_cast<void>(file->SetFileTime(nullptr, &date, nullptr));
    return XpOK;
}

XpResult XpTiffTagManager::SetMakerPreviewInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                  uint32_t offset, uint32_t length)
{
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    XpTiffWalker::MakerNote note;
    XpTiffWalker::Entry entry;
    if (!walker.FindMakerNote(&note) || !note.IsPatchable() ||
        !walker.Find(note.GetIFD(), {tagMakerPreview, XpTiffTagUndefined, 0, largestCount}, &entry))
        return XpOK;
    // The count stands right before the value.
    return WriteNumbers(walker, entry.fieldAt - 4, {length, offset});
}

XpResult XpTiffTagManager::SetThumbnailLocationInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                       uint32_t offset, uint32_t length)
{
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    for (const auto& [tag, value] : {std::pair{tagJpegOffset, offset}, {tagJpegLength, length}}) {
        XpTiffWalker::Entry entry;
        if (!walker.Find(walker.GetIFD0(), {tag, XpTiffTagLong}, &entry))
            continue;
        if (const XpResult result = walker.WriteInteger(entry, value))
            return result;
    }
    return XpOK;
}

XpResult XpTiffTagManager::AccessRatingInPlace(XpAbstractFile* file, int64_t headerPosition, bool write,
                                               uint32_t* rating, bool headerRequired)
{
    XpTiffWalker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    XpTiffWalker::MakerNote note;
    if (!walker.FindMakerNote(&note) || (headerRequired && !note.hasHeader))
        return XpErrImageTagMissing;
    if (note.hasHeader && note.headerByte > 0)
        return XpOK;
    XpTiffWalker::Entry entry;
    if (!walker.Find(note.GetIFD(), {tagMakerRating, XpTiffTagLong}, &entry))
        return XpErrImageTagMissing;
    if (write)
        return walker.WriteInteger(entry, *rating);
    const uint32_t stored = walker.ReadInteger(entry);
    *rating = stored > 15 ? 0 : stored;
    return XpOK;
}
