#include "XpTiffWalker.h"

#include <array>
#include <cstring>

namespace {

constexpr uint16_t tagExif = 34665;
constexpr uint16_t tagMakerNote = 37500;
constexpr uint32_t longestText = 30;

} // namespace

XpResult XpTiffWalker::ReadHeader()
{
    std::array<char, 2> order{};
    uint16_t version = 0;
    uint32_t offset = 0;
    if (m_header + 8 > m_size || !ReadAt(m_header, order.data(), 2))
        return XpErrImageUnsupported;
    if (order[0] != order[1] || (order[0] != 'I' && order[0] != 'M'))
        return XpErrImageUnsupported;
    m_order = order[0] == 'M' ? XpByteOrderBigEndian : XpByteOrderLittleEndian;
    if (!ReadNumber(m_header + 2, &version) || version != 42 || !ReadNumber(m_header + 4, &offset))
        return XpErrImageUnsupported;
    m_ifd0 = m_header + offset;
    return m_ifd0 + 2 < m_size ? XpOK : XpErrImageUnsupported;
}

XpResult XpTiffWalker::FindIFD1(int64_t* ifd1)
{
    uint16_t count = 0;
    uint32_t offset = 0;
    *ifd1 = 0;
    if (!ReadNumber(m_ifd0, &count) || !ReadNumber(m_ifd0 + 2 + 12 * int64_t{count}, &offset) || offset == 0)
        return XpOK;
    if (m_header + offset + 2 >= m_size)
        return XpErrImageUnsupported;
    *ifd1 = m_header + offset;
    return XpOK;
}

template <class Test>
bool XpTiffWalker::FindEntry(int64_t ifd, const Test& test, Entry* found)
{
    uint16_t count = 0;
    if (!ReadNumber(ifd, &count))
        return false;
    for (int64_t i = 0; i < count; ++i) {
        const int64_t at = ifd + 2 + 12 * i;
        uint16_t tag = 0;
        Entry entry{0, 0, at + 8, 0};
        if (!ReadNumber(at, &tag) || !ReadNumber(at + 2, &entry.type) || !ReadNumber(at + 4, &entry.count) ||
            !ReadNumber(at + 8, &entry.value))
            return false;
        // No directory of this sort, or a damaged one.
        if ((entry.type == 0 || entry.type > XpTiffTagPointer) && entry.type != XpTiffTagIFDs)
            return false;
        if (test(tag, entry)) {
            *found = entry;
            return true;
        }
    }
    return false;
}

bool XpTiffWalker::IsWanted(const Wanted& wanted, uint16_t tag, const Entry& entry) const
{
    const bool isType =
        entry.type == wanted.type || (entry.type == XpTiffTagPointer && wanted.tag == tagExif);
    const bool isInside =
        int64_t{entry.count} * XpTiffTagData::SizeOf(entry.type) <= 4 || At(entry.value) < m_size;
    return tag == wanted.tag && isType && isInside && entry.count >= wanted.minCount &&
           entry.count <= wanted.maxCount;
}

bool XpTiffWalker::Find(int64_t ifd, const Wanted& wanted, Entry* found)
{
    return FindEntry(
        ifd, [&](uint16_t tag, const Entry& entry) { return IsWanted(wanted, tag, entry); }, found);
}

std::vector<XpTiffWalker::Entry> XpTiffWalker::FindAll(int64_t ifd, const Wanted& wanted)
{
    std::vector<Entry> all;
    Entry last;
    const auto collect = [&](uint16_t tag, const Entry& entry) {
        if (IsWanted(wanted, tag, entry))
            all.push_back(entry);
        return false;
    };
    FindEntry(ifd, collect, &last);
    return all;
}

bool XpTiffWalker::Find(int64_t ifd, uint16_t wantedTag, Entry* found)
{
    return FindEntry(
        ifd, [&](uint16_t tag, const Entry&) { return tag == wantedTag; }, found);
}

int64_t XpTiffWalker::FindExifIFD()
{
    Entry entry;
    const bool isFound = Find(m_ifd0, {tagExif, XpTiffTagLong}, &entry) && entry.value;
    return isFound && At(entry.value) < m_size ? At(entry.value) : 0;
}

bool XpTiffWalker::HasMakerNoteHeader(int64_t position)
{
    std::array<char, 12> header;
    return ReadAt(position, header.data(), header.size()) &&
           (std::memcmp(header.data(), "QUOR DSC \0\0\0", 12) == 0 ||
            std::memcmp(header.data(), "QUOR CAM \0\0\0", 12) == 0);
}

bool XpTiffWalker::FindMakerNote(MakerNote* note)
{
    const int64_t exif = FindExifIFD();
    Entry entry;
    if (!exif || !Find(exif, {tagMakerNote, XpTiffTagUndefined, 5, 65536}, &entry))
        return false;
    std::array<char, 12> header{};
    const bool isRead = ReadAt(At(entry.value), header.data(), header.size());
    *note = {At(entry.value), isRead && std::memcmp(header.data(), "QU", 2) == 0, int8_t(header[10])};
    return true;
}

uint32_t XpTiffWalker::ReadInteger(const Entry& entry)
{
    uint16_t number = 0;
    if (entry.type == XpTiffTagLong)
        return entry.value;
    return ReadNumber(entry.fieldAt, &number) ? number : 0;
}

XpString XpTiffWalker::ReadText(const Entry& entry)
{
    std::array<char, longestText + 1> text{};
    if (entry.count > longestText)
        return {};
    const int64_t position = entry.count > 4 ? At(entry.value) : entry.fieldAt;
    return ReadAt(position, text.data(), entry.count) ? XpString(text.data()) : XpString();
}

bool XpTiffWalker::ReadAt(int64_t position, void* bytes, int64_t length)
{
    return m_file->Seek(position) == XpOK && m_file->ReadExact(bytes, length) == XpOK;
}

XpResult XpTiffWalker::WriteAt(int64_t position, const void* bytes, int64_t length)
{
    const XpResult result = m_file->Seek(position);
    return result == XpOK ? m_file->WriteFlush(bytes, length) : result;
}
