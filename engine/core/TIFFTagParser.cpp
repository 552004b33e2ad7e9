#include "TIFFTagParser.h"

#include <algorithm>

namespace TIFFTagParser {
namespace {

constexpr size_t entrySize = 12;
constexpr uint64_t largestValue = 16 << 20;

enum Type : uint16_t
{
    TypeByte = 1,
    TypeShort = 3,
    TypeLong = 4,
    TypeSByte = 6,
    TypeSShort = 8,
    TypeSLong = 9,
};

// By type; types from 13 on are not known.
constexpr std::array<uint8_t, 13> typeSizes{0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};

uint64_t TypeSize(uint16_t type)
{
    return type < typeSizes.size() ? typeSizes[type] : 0;
}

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

uint32_t TIFFIFD::Fetch(uint16_t tag, uint32_t index, size_t width) const
{
    const Entry* entry = Find(tag);
    if (!entry || index >= entry->count)
        return 0;
    const uint64_t size = TypeSize(entry->type);
    std::array<uint8_t, 4> bytes{};
    if (size * entry->count <= bytes.size()) {
        const uint64_t first = uint64_t{index} * width;
        if (first + width > bytes.size())
            return 0;
        std::copy_n(&entry->field[first], width, bytes.begin());
    } else if (size * index + width > size * entry->count ||
               !m_accessor->Read(bytes.data(), uint64_t{GetOffset(tag)} + size * index, width)) {
        return 0;
    }
    return Number(std::span(bytes).first(width), m_bigEndian);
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
    switch (entry ? entry->type : 0) {
    case TypeByte:
        return GetByte(tag, index);
    case TypeSByte:
        return static_cast<int8_t>(GetByte(tag, index));
    case TypeShort:
        return GetShort(tag, index);
    case TypeSShort:
        return static_cast<int16_t>(GetShort(tag, index));
    case TypeLong:
    case TypeSLong:
        return static_cast<int32_t>(GetLong(tag, index));
    default:
        return 0;
    }
}

std::optional<std::vector<uint8_t>> TIFFIFD::GetBytes(uint16_t tag) const
{
    const Entry* entry = Find(tag);
    if (!entry)
        return std::nullopt;
    const uint64_t size = std::max<uint64_t>(TypeSize(entry->type), 1) * entry->count;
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

TIFFIFD TIFF::OpenFirstIFD()
{
    std::array<uint8_t, 4> offset;
    if (!m_isTiff || !m_accessor.Read(offset.data(), 4, offset.size()))
        return {};
    return OpenIFD(Number(offset, m_bigEndian));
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
