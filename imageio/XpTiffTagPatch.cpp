// The operations of XpTiffTagManager that change single values inside a file.

#include "XpAbstractFile.h"
#include "XpDateTime.h"
#include "XpTiffTagManager.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <strings.h>

namespace {

constexpr uint16_t TAG_ORIENTATION = 274;
constexpr uint16_t TAG_DATE_TIME = 306;
constexpr uint16_t TAG_EXIF = 34665;
constexpr uint16_t TAG_DATE_TIME_ORIGINAL = 36867;
constexpr uint16_t TAG_MAKER_NOTE = 37500;
constexpr uint16_t TAG_MAKER_PREVIEW = 0x2001;
constexpr uint16_t TAG_MAKER_RATING = 0x2002;
constexpr uint16_t TAG_MAKER_DATE = 0x3000;
constexpr uint32_t LARGEST_COUNT = 1u << 30;
constexpr uint32_t DATE_SIZE = 20;
constexpr int64_t MAKER_DATE_AT = 6; // in the value of TAG_MAKER_DATE

using DateBytes = std::array<char, DATE_SIZE>;

struct Wanted
{
    uint16_t tag;
    uint16_t type;
    uint32_t minCount = 1;
    uint32_t maxCount = 1;
};

struct Entry
{
    int64_t fieldAt; // the position of its value field
    uint32_t value;  // that field as a number
};

struct MakerNote
{
    int64_t position;
    bool hasHeader;
    int8_t headerByte;

    int64_t GetIFD() const { return position + (hasHeader ? 12 : 0); }
    bool IsPatchable() const { return hasHeader && headerByte <= 0; }
};

// Walks the directories of a file without building a tree.
class Walker
{
public:
    Walker(XpAbstractFile* file, int64_t header) : m_file(file), m_header(header), m_size(file->GetSize()) {}

    // Finds IFD0; XpErrImageUnsupported when this is no TIFF structure.
    XpResult ReadHeader()
    {
        std::array<char, 2> order{};
        uint16_t version = 0;
        uint32_t offset = 0;
        if (m_header + 8 > m_size || m_file->Seek(m_header) != XpOK ||
            m_file->ReadExact(order.data(), 2) != XpOK)
            return XpErrImageUnsupported;
        if (order[0] != order[1] || (order[0] != 'I' && order[0] != 'M'))
            return XpErrImageUnsupported;
        m_order = order[0] == 'M' ? XpByteOrderBigEndian : XpByteOrderLittleEndian;
        if (m_file->ReadUInt16(&version, m_order) != XpOK || version != 42 ||
            m_file->ReadUInt32(&offset, m_order) != XpOK)
            return XpErrImageUnsupported;
        m_ifd0 = m_header + offset;
        return m_ifd0 + 2 < m_size ? XpOK : XpErrImageUnsupported;
    }

    int32_t GetOrder() const { return m_order; }
    int64_t GetIFD0() const { return m_ifd0; }
    int64_t At(uint32_t offset) const { return m_header + offset; }

    // 0 in *ifd1 when there is none; XpErrImageUnsupported when it lies outside the file.
    XpResult FindIFD1(int64_t* ifd1)
    {
        uint16_t count = 0;
        uint32_t offset = 0;
        *ifd1 = 0;
        if (!ReadNumber(m_ifd0, &count) || !ReadNumber(m_ifd0 + 2 + 12 * int64_t{count}, &offset) ||
            offset == 0)
            return XpOK;
        if (m_header + offset + 2 >= m_size)
            return XpErrImageUnsupported;
        *ifd1 = m_header + offset;
        return XpOK;
    }

    // The first entry that is as wanted; one that points somewhere must point into the file.
    bool Find(int64_t ifd, const Wanted& wanted, Entry* found)
    {
        uint16_t count = 0;
        if (!ReadNumber(ifd, &count))
            return false;
        for (int64_t i = 0; i < count; ++i) {
            const int64_t at = ifd + 2 + 12 * i;
            uint16_t tag = 0, type = 0;
            uint32_t values = 0, value = 0;
            if (!ReadNumber(at, &tag) || m_file->ReadUInt16(&type, m_order) != XpOK ||
                m_file->ReadUInt32(&values, m_order) != XpOK || m_file->ReadUInt32(&value, m_order) != XpOK)
                return false;
            const bool isType = type == wanted.type || (type == XpTiffTagPointer && wanted.tag == TAG_EXIF);
            const bool isInside =
                int64_t{values} * XpTiffTagData::SizeOf(type) <= 4 || m_header + value < m_size;
            if (tag == wanted.tag && isType && isInside && values >= wanted.minCount &&
                values <= wanted.maxCount) {
                *found = {at + 8, value};
                return true;
            }
        }
        return false;
    }

    int64_t FindExifIFD()
    {
        Entry entry;
        const bool isFound = Find(m_ifd0, {TAG_EXIF, XpTiffTagLong}, &entry) && entry.value;
        return isFound && m_header + entry.value < m_size ? At(entry.value) : 0;
    }

    bool FindMakerNote(MakerNote* note)
    {
        const int64_t exif = FindExifIFD();
        Entry entry;
        if (!exif || !Find(exif, {TAG_MAKER_NOTE, XpTiffTagUndefined, 5, 65536}, &entry))
            return false;
        std::array<char, 12> header{};
        const bool isRead = ReadAt(At(entry.value), header.data(), header.size());
        *note = {At(entry.value), isRead && std::memcmp(header.data(), "QU", 2) == 0, int8_t(header[10])};
        return true;
    }

    bool ReadAt(int64_t position, void* bytes, int64_t length)
    {
        return m_file->Seek(position) == XpOK && m_file->ReadExact(bytes, length) == XpOK;
    }

    XpResult WriteAt(int64_t position, const void* bytes, int64_t length)
    {
        const XpResult result = m_file->Seek(position);
        return result == XpOK ? m_file->WriteFlush(bytes, length) : result;
    }

    bool ReadNumber(int64_t position, uint16_t* number)
    {
        return m_file->Seek(position) == XpOK && m_file->ReadUInt16(number, m_order) == XpOK;
    }

    bool ReadNumber(int64_t position, uint32_t* number)
    {
        return m_file->Seek(position) == XpOK && m_file->ReadUInt32(number, m_order) == XpOK;
    }

private:
    XpAbstractFile* m_file;
    int64_t m_header;
    int64_t m_size;
    int64_t m_ifd0 = 0;
    int32_t m_order = XpByteOrderBigEndian;
};

XpResult WriteNumbers(Walker& walker, int64_t position, std::initializer_list<uint32_t> numbers)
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

XpResult TurnOrientation(XpAbstractFile* file, Walker& walker, int64_t ifd, int32_t quarterTurns,
                         bool absolute)
{
    // The orientations that an upright picture takes on by 0, 1, 2 and 3 quarter turns.
    static constexpr std::array<uint16_t, 4> turned = {1, 8, 3, 6};
    Entry entry;
    uint16_t old = 0;
    if (!walker.Find(ifd, {TAG_ORIENTATION, XpTiffTagShort}, &entry) ||
        !walker.ReadNumber(entry.fieldAt, &old))
        return XpErrImageTagMissing;
    const auto known = std::ranges::find(turned, absolute ? uint16_t{1} : old);
    const auto turnsSoFar = known == turned.end() ? 0 : known - turned.begin();
    if (const XpResult result = file->Seek(entry.fieldAt))
        return result;
    if (const XpResult result =
            file->WriteUInt16(turned[size_t(turnsSoFar + quarterTurns) & 3], walker.GetOrder()))
        return result;
    return file->Flush();
}

// The position of the date's copy in the maker note; 0 when it differs from the date of IFD0.
int64_t FindMatchingMakerDate(Walker& walker)
{
    MakerNote note;
    Entry copy, date;
    DateBytes copyText{}, dateText{};
    if (!walker.FindMakerNote(&note) || !note.IsPatchable() ||
        !walker.Find(note.GetIFD(), {TAG_MAKER_DATE, XpTiffTagUndefined, 72, LARGEST_COUNT}, &copy) ||
        !copy.value ||
        !walker.Find(walker.GetIFD0(), {TAG_DATE_TIME, XpTiffTagAscii, DATE_SIZE, DATE_SIZE}, &date) ||
        !date.value)
        return 0;
    const int64_t copyAt = walker.At(copy.value) + MAKER_DATE_AT;
    if (!walker.ReadAt(copyAt, copyText.data(), DATE_SIZE) ||
        !walker.ReadAt(walker.At(date.value), dateText.data(), DATE_SIZE))
        return 0;
    return strncasecmp(copyText.data(), dateText.data(), DATE_SIZE) == 0 ? copyAt : 0;
}

DateBytes ToBytes(const XpDateTime& date)
{
    DateBytes bytes{};
    const XpString text = date.Format();
    std::copy_n(text.c_str(), std::min<size_t>(size_t(text.GetLength()), DATE_SIZE - 1), bytes.begin());
    return bytes;
}

} // namespace

XpResult XpTiffTagManager::SetOrientationInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                 int32_t quarterTurns, bool absolute)
{
    Walker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    if (const XpResult result = TurnOrientation(file, walker, walker.GetIFD0(), quarterTurns, absolute))
        return result;
    int64_t ifd1 = 0;
    if (const XpResult result = walker.FindIFD1(&ifd1); result != XpOK || ifd1 == 0)
        return result;
    const XpResult result = TurnOrientation(file, walker, ifd1, quarterTurns, absolute);
    return result == XpErrImageTagMissing ? XpOK : result;
}

XpResult XpTiffTagManager::SetDateTimeOriginalInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                      const XpDateTime& date)
{
    Walker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    const int64_t exif = walker.FindExifIFD();
    Entry entry;
    if (!exif || !walker.Find(exif, {TAG_DATE_TIME_ORIGINAL, XpTiffTagAscii, DATE_SIZE, DATE_SIZE}, &entry) ||
        !entry.value)
        return XpOK;
    return walker.WriteAt(walker.At(entry.value), ToBytes(date).data(), DATE_SIZE);
}

XpResult XpTiffTagManager::SetDateTimeInPlace(XpAbstractFile* file, int64_t headerPosition,
                                              const XpDateTime& date, bool setFileTime)
{
    const DateBytes text = ToBytes(date);
    constexpr Wanted wanted{TAG_DATE_TIME, XpTiffTagAscii, DATE_SIZE, DATE_SIZE};
    Walker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    const int64_t copyAt = FindMatchingMakerDate(walker);

    Entry entry;
    if (!walker.Find(walker.GetIFD0(), wanted, &entry) || !entry.value)
        return XpErrImageTagMissing;
    if (const XpResult result = walker.WriteAt(walker.At(entry.value), text.data(), DATE_SIZE))
        return result;
    int64_t ifd1 = 0;
    if (const XpResult result = walker.FindIFD1(&ifd1))
        return result;
    if (ifd1 && walker.Find(ifd1, wanted, &entry) && entry.value) {
        if (const XpResult result = walker.WriteAt(walker.At(entry.value), text.data(), DATE_SIZE))
            return result;
    }
    // The dates of the file itself are right by now: the copy and the file's time are extras.
    if (copyAt)
        static_cast<void>(walker.WriteAt(copyAt, text.data(), DATE_SIZE));
    if (setFileTime)
        static_cast<void>(file->SetFileTime(nullptr, &date, nullptr));
    return XpOK;
}

XpResult XpTiffTagManager::SetMakerPreviewInPlace(XpAbstractFile* file, int64_t headerPosition,
                                                  uint32_t offset, uint32_t length)
{
    Walker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    MakerNote note;
    Entry entry;
    if (!walker.FindMakerNote(&note) || !note.IsPatchable() ||
        !walker.Find(note.GetIFD(), {TAG_MAKER_PREVIEW, XpTiffTagUndefined, 0, LARGEST_COUNT}, &entry))
        return XpOK;
    // The count stands right before the value.
    return WriteNumbers(walker, entry.fieldAt - 4, {length, offset});
}

XpResult XpTiffTagManager::AccessRatingInPlace(XpAbstractFile* file, int64_t headerPosition, bool write,
                                               uint32_t* rating, bool headerRequired)
{
    Walker walker(file, headerPosition);
    if (const XpResult result = walker.ReadHeader())
        return result;
    MakerNote note;
    if (!walker.FindMakerNote(&note) || (headerRequired && !note.hasHeader))
        return XpErrImageTagMissing;
    if (note.hasHeader && note.headerByte > 0)
        return XpOK;
    Entry entry;
    if (!walker.Find(note.GetIFD(), {TAG_MAKER_RATING, XpTiffTagLong}, &entry))
        return XpErrImageTagMissing;
    if (write)
        return WriteNumbers(walker, entry.fieldAt, {*rating});
    *rating = entry.value > 15 ? 0 : entry.value;
    return XpOK;
}
