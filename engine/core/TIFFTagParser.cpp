#include "TIFFTagParser.h"

#include "XpTiffType.h"

#include <algorithm>

namespace TIFFTagParser {
namespace {

constexpr size_t entrySize = 12;
constexpr uint64_t largestValue = 16 << 20;

uint32_t Number(std::span<const uint8_t> bytes, bool bigEndian)
{
    uint32_t number = 0;
    for (size_t i = 0; i < bytes.size(); ++i)
        number = number << 8 | bytes[bigEndian ? i : bytes.size() - 1 - i];
    return number;
}

} // namespace

bool ITIFFSourceAccessor::Holds(uint64_t offset, uint64_t length)
{
    uint8_t last;
    return length == 0 || Read(&last, offset + length - 1, 1);
}

bool TIFFSourceAccessorFILE::Read(void* destination, uint64_t offset, size_t length)
{
    return fseeko(m_file, static_cast<off_t>(offset), SEEK_SET) == 0 &&
           fread(destination, 1, length, m_file) == length;
}

bool TIFFSourceAccessorMemory::Read(void* destination, uint64_t offset, size_t length)
{
    if (offset > m_bytes.size() || length > m_bytes.size() - offset)
        return false;
    std::copy_n(m_bytes.data() + offset, length, static_cast<uint8_t*>(destination));
    return true;
}

const TIFFIFD::Entry* TIFFIFD::Find(uint16_t tag) const
{
    const auto entry = std::ranges::lower_bound(m_entries, tag, {}, &Entry::tag);
    return entry != m_entries.end() && entry->tag == tag ? &*entry : nullptr;
}

uint32_t TIFFIFD::GetCount(uint16_t tag) const
{
    const Entry* entry = Find(tag);
    return entry ? entry->count : 0;
}

uint32_t TIFFIFD::GetOffset(uint16_t tag) const
{
    const Entry* entry = Find(tag);
    return entry ? Number(entry->field, m_bigEndian) + m_base : 0;
}

bool TIFFIFD::Fetch(const Entry& entry, uint32_t index, std::span<uint8_t> bytes) const
{
    const uint64_t size = XpGetTiffTypeSize(entry.type);
    const uint64_t all = size * entry.count;
    if (index >= entry.count)
        return false;
    if (all > entry.field.size())
        return size * index + bytes.size() <= all &&
               m_accessor->Read(bytes.data(), uint64_t{GetOffset(entry.tag)} + size * index, bytes.size());
    const uint64_t first = uint64_t{index} * bytes.size();
    if (first + bytes.size() > entry.field.size())
        return false;
    std::copy_n(&entry.field[first], bytes.size(), bytes.begin());
    return true;
}

uint32_t TIFFIFD::Fetch(uint16_t tag, uint32_t index, size_t width) const
{
    const Entry* entry = Find(tag);
    std::array<uint8_t, 4> bytes{};
    return entry && Fetch(*entry, index, std::span(bytes).first(width))
               ? Number(std::span(bytes).first(width), m_bigEndian)
               : 0;
}

uint8_t TIFFIFD::GetByte(uint16_t tag, uint32_t index) const
{
    return static_cast<uint8_t>(Fetch(tag, index, 1));
}

uint16_t TIFFIFD::GetShort(uint16_t tag, uint32_t index) const
{
    return static_cast<uint16_t>(Fetch(tag, index, 2));
}

uint32_t TIFFIFD::GetLong(uint16_t tag, uint32_t index) const
{
    return Fetch(tag, index, 4);
}

int32_t TIFFIFD::GetUnsigned(uint16_t tag, uint32_t index) const
{
    const Entry* entry = Find(tag);
    std::array<uint8_t, 8> bytes{};
    if (!entry || !Fetch(*entry, index, std::span(bytes).first(XpGetTiffTypeSize(entry->type))))
        return 0;
    return static_cast<int32_t>(XpReadTiffInteger(bytes.data(), entry->type, m_bigEndian));
}

std::optional<std::vector<uint8_t>> TIFFIFD::GetBytes(uint16_t tag) const
{
    const Entry* entry = Find(tag);
    if (!entry)
        return std::nullopt;
    const uint64_t size = uint64_t{1} * std::max(XpGetTiffTypeSize(entry->type), 1U) * entry->count;
    if (size <= entry->field.size())
        return std::vector<uint8_t>(entry->field.begin(), entry->field.begin() + entry->count);
    if (size > largestValue || !m_accessor->Holds(GetOffset(tag), size))
        return std::nullopt;
    std::vector<uint8_t> bytes(entry->count);
    if (!m_accessor->Read(bytes.data(), GetOffset(tag), bytes.size()))
        return std::nullopt;
    return bytes;
}

std::optional<std::string> TIFFIFD::GetString(uint16_t tag) const
{
    const std::optional<std::vector<uint8_t>> bytes = GetBytes(tag);
    if (!bytes)
        return std::nullopt;
    return std::string(bytes->begin(), std::ranges::find(*bytes, 0));
}

TIFF::TIFF(ITIFFSourceAccessor& accessor) : m_accessor(accessor)
{
    std::array<char, 2> order;
    if (!accessor.Read(order.data(), 0, order.size()))
        return;
    m_bigEndian = order[0] == 'M';
    m_isTiff = order[0] == order[1] && (order[0] == 'I' || order[0] == 'M');
}

uint32_t TIFF::FindFirstIFD()
{
    std::array<uint8_t, 4> offset;
    return m_isTiff && m_accessor.Read(offset.data(), 4, offset.size()) ? Number(offset, m_bigEndian) : 0;
}

TIFFIFD TIFF::OpenIFD(uint32_t offset, uint32_t base)
{
    std::array<uint8_t, 2> count;
    if (!m_isTiff || offset == 0 || !m_accessor.Read(count.data(), offset, count.size()))
        return {};
    std::vector<uint8_t> stored(Number(count, m_bigEndian) * entrySize);
    if (!m_accessor.Read(stored.data(), uint64_t{offset} + count.size(), stored.size()))
        return {};

    TIFFIFD directory;
    directory.m_accessor = &m_accessor;
    directory.m_base = base;
    directory.m_bigEndian = m_bigEndian;
    directory.m_entries.reserve(stored.size() / entrySize);
    for (std::span<const uint8_t> rest = stored; !rest.empty(); rest = rest.subspan(entrySize)) {
        TIFFIFD::Entry entry{};
        entry.tag = static_cast<uint16_t>(Number(rest.subspan(0, 2), m_bigEndian));
        entry.type = static_cast<uint16_t>(Number(rest.subspan(2, 2), m_bigEndian));
        entry.count = Number(rest.subspan(4, 4), m_bigEndian);
        std::copy_n(&rest[8], entry.field.size(), entry.field.begin());
        directory.m_entries.push_back(entry);
    }
    std::ranges::stable_sort(directory.m_entries, {}, &TIFFIFD::Entry::tag);
    return directory;
}

} // namespace TIFFTagParser
