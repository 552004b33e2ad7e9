#include "XpTiffWalker.h"

#include "XpTiffTags.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr uint16_t tagPageKind = 254;
constexpr uint16_t tagOldPageKind = 255; // 2 for a small copy
constexpr uint32_t smallCopy = 1;        // bits of tagPageKind
constexpr uint32_t mask = 4;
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

XpResult XpTiffWalker::FindNextIFD(int64_t ifd, int64_t* next)
{
    uint16_t count = 0;
    uint32_t offset = 0;
    *next = 0;
    if (!ReadNumber(ifd, &count) || !ReadNumber(ifd + 2 + 12 * int64_t{count}, &offset) || offset == 0)
        return XpOK;
    if (At(offset) + 2 >= m_size)
        return XpErrImageUnsupported;
    *next = At(offset);
    return XpOK;
}

uint32_t XpTiffWalker::ReadPageKind(int64_t ifd)
{
    Entry entry;
    if (Find(ifd, tagPageKind, &entry))
        return ReadInteger(entry);
    return Find(ifd, tagOldPageKind, &entry) && ReadInteger(entry) == 2 ? smallCopy : 0;
}

std::vector<int64_t> XpTiffWalker::FindPages()
{
    constexpr uint32_t mostPages = 1024;
    std::vector<int64_t> pages{m_ifd0};
    Entry entry;
    if (Find(m_ifd0, {tagSubIfds, XpTiffTagLong, 1, mostPages}, &entry))
        for (uint32_t i = 0; i < entry.count; ++i)
            pages.push_back(At(ReadInteger(entry, i)));
    int64_t next = m_ifd0;
    while (pages.size() < mostPages && FindNextIFD(next, &next) == XpOK && next != 0 &&
           std::ranges::find(pages, next) == pages.end())
        pages.push_back(next);
    return pages;
}

int64_t XpTiffWalker::FindPicture()
{
    if ((ReadPageKind(m_ifd0) & smallCopy) == 0)
        return m_ifd0;
    const std::vector<int64_t> pages = FindPages();
    const auto page = std::ranges::find_if(pages, [this](int64_t ifd) { return IsPage(ifd); });
    return page == pages.end() ? m_ifd0 : *page;
}

bool XpTiffWalker::IsPage(int64_t ifd)
{
    Entry entry;
    return (ReadPageKind(ifd) & (smallCopy | mask)) == 0 &&
           (Find(ifd, tagStripOffsets, &entry) || Find(ifd, tagTileOffsets, &entry));
}

bool XpTiffWalker::IsMask(int64_t ifd)
{
    return ReadPageKind(ifd) & mask;
}

std::vector<std::pair<uint16_t, XpTiffWalker::Entry>> XpTiffWalker::ReadDirectory(int64_t ifd)
{
    constexpr int64_t entrySize = 12;
    constexpr uint16_t mostEntries = 1024; // real ones have some hundred
    uint16_t count = 0;
    if (!ReadNumber(ifd, &count))
        return {};
    // Damaged ones may name more entries than the file has.
    const int64_t readable =
        std::clamp<int64_t>((m_size - ifd - 2) / entrySize, 0, std::min(count, mostEntries));
    std::vector<unsigned char> bytes(size_t(readable * entrySize));
    if (readable == 0 || !ReadAt(ifd + 2, bytes.data(), int64_t(bytes.size())))
        return {};
    const bool isBigEndian = m_order == XpByteOrderBigEndian;
    std::vector<std::pair<uint16_t, Entry>> entries;
    for (int64_t at = 0; at < readable * entrySize; at += entrySize) {
        const unsigned char* const entry = &bytes[size_t(at)];
        const auto type = XpReadTiffNumber<uint16_t>(entry + 2, isBigEndian);
        if (XpGetTiffTypeSize(type) != 0)
            entries.push_back({XpReadTiffNumber<uint16_t>(entry, isBigEndian),
                               {type, XpReadTiffNumber<uint32_t>(entry + 4, isBigEndian), ifd + 2 + at + 8,
                                XpReadTiffNumber<uint32_t>(entry + 8, isBigEndian)}});
    }
    if (!XpTiffTagData::IsDirectory(int64_t(entries.size()), readable))
        return {};
    return entries;
}

bool XpTiffWalker::IsWanted(const Wanted& wanted, uint16_t tag, const Entry& entry) const
{
    const bool isType =
        entry.type == wanted.type || (XpIsTiffInteger(entry.type) && XpIsTiffInteger(wanted.type));
    const bool isInside = FindValues(entry) < m_size;
    return tag == wanted.tag && isType && isInside && entry.count >= wanted.minCount &&
           entry.count <= wanted.maxCount;
}

std::vector<XpTiffWalker::Entry> XpTiffWalker::FindAll(int64_t ifd, const Wanted& wanted)
{
    std::vector<Entry> all;
    for (const auto& [tag, entry] : ReadDirectory(ifd))
        if (IsWanted(wanted, tag, entry))
            all.push_back(entry);
    return all;
}

bool XpTiffWalker::Find(int64_t ifd, const Wanted& wanted, Entry* found)
{
    const std::vector<Entry> all = FindAll(ifd, wanted);
    if (!all.empty())
        *found = all.front();
    return !all.empty();
}

bool XpTiffWalker::Find(int64_t ifd, uint16_t wantedTag, Entry* found)
{
    for (const auto& [tag, entry] : ReadDirectory(ifd)) {
        if (tag == wantedTag) {
            *found = entry;
            return true;
        }
    }
    return false;
}

int64_t XpTiffWalker::FindExifIFD()
{
    Entry entry;
    const uint32_t offset = Find(m_ifd0, {tagExif, XpTiffTagLong}, &entry) ? ReadInteger(entry) : 0;
    return offset && At(offset) < m_size ? At(offset) : 0;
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

int64_t XpTiffWalker::FindValues(const Entry& entry) const
{
    return int64_t{entry.count} * XpGetTiffTypeSize(entry.type) <= 4 ? entry.fieldAt : At(entry.value);
}

uint32_t XpTiffWalker::ReadInteger(const Entry& entry, uint32_t index)
{
    std::array<unsigned char, 8> bytes{};
    const int64_t size = XpGetTiffTypeSize(entry.type);
    if (index >= entry.count || !ReadAt(FindValues(entry) + index * size, bytes.data(), size))
        return 0;
    return uint32_t(XpReadTiffInteger(bytes.data(), entry.type, m_order == XpByteOrderBigEndian));
}

std::vector<uint32_t> XpTiffWalker::ReadIntegers(const Entry& entry)
{
    const size_t size = XpGetTiffTypeSize(entry.type);
    const int64_t length = int64_t{entry.count} * int64_t(size);
    if (FindValues(entry) + length > m_size)
        return {};
    std::vector<unsigned char> bytes(static_cast<size_t>(length));
    std::vector<uint32_t> numbers;
    if (ReadAt(FindValues(entry), bytes.data(), length))
        for (size_t at = 0; at < bytes.size(); at += size)
            numbers.push_back(
                uint32_t(XpReadTiffInteger(&bytes[at], entry.type, m_order == XpByteOrderBigEndian)));
    return numbers;
}

XpResult XpTiffWalker::WriteInteger(const Entry& entry, uint32_t value)
{
    std::array<unsigned char, 8> bytes{};
    const size_t size = XpGetTiffTypeSize(entry.type);
    for (size_t i = 0; i < std::min(size, sizeof(value)); ++i)
        bytes[m_order == XpByteOrderBigEndian ? size - 1 - i : i] =
            static_cast<unsigned char>(value >> 8 * i);
    return WriteAt(FindValues(entry), bytes.data(), int64_t(size));
}

XpString XpTiffWalker::ReadText(const Entry& entry)
{
    std::array<char, longestText + 1> text{};
    if (entry.count > longestText)
        return {};
    return ReadAt(FindValues(entry), text.data(), entry.count) ? XpString(text.data()) : XpString();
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
