#include "TagSet.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

uint32_t NumberSize(TagType type)
{
    switch (type) {
    case TagType::Byte:
    case TagType::Ascii:
    case TagType::Undefined:
        return 1;
    case TagType::Short:
    case TagType::SShort:
        return 2;
    default:
        return 4;
    }
}

bool IsRational(TagType type)
{
    return type == TagType::Rational || type == TagType::SRational;
}

uint32_t Even(uint32_t size)
{
    return (size + 1) & ~1U;
}

} // namespace

void ByteWriter::Put16(uint32_t value)
{
    const auto low = static_cast<uint8_t>(value);
    const auto high = static_cast<uint8_t>(value >> 8);
    m_bytes.push_back(m_bigEndian ? high : low);
    m_bytes.push_back(m_bigEndian ? low : high);
}

void ByteWriter::Put32(uint32_t value)
{
    Put16(m_bigEndian ? value >> 16 : value & 0xFFFF);
    Put16(m_bigEndian ? value & 0xFFFF : value >> 16);
}

bool SaveBytes(const std::string& path, const std::vector<uint8_t>& bytes)
{
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file)
        return false;
    const bool isComplete = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    return std::fclose(file) == 0 && isComplete;
}

std::vector<uint8_t> WithMovedDirectory(std::vector<uint8_t> file)
{
    constexpr size_t formerPlace = 8;
    const size_t entries = file[formerPlace] + file[formerPlace + 1] * 256U;
    const auto former = file.begin() + formerPlace;
    const std::vector<uint8_t> directory(former, former + static_cast<int>(2 + 12 * entries + 4));
    std::fill_n(former, directory.size(), uint8_t{0});
    file.resize((file.size() + 1) / 2 * 2);
    for (size_t i = 0; i < 4; ++i)
        file[4 + i] = static_cast<uint8_t>(file.size() >> 8 * i);
    file.insert(file.end(), directory.begin(), directory.end());
    return file;
}

uint32_t TagSet::Value::ByteCount() const
{
    return isPlace ? 4 : static_cast<uint32_t>(numbers.size()) * NumberSize(type);
}

void TagSet::Value::Write(ByteWriter& writer) const
{
    for (const int64_t number : numbers) {
        switch (NumberSize(type)) {
        case 1:
            writer.Bytes().push_back(static_cast<uint8_t>(number));
            break;
        case 2:
            writer.Put16(static_cast<uint32_t>(number));
            break;
        default:
            writer.Put32(static_cast<uint32_t>(number));
            break;
        }
    }
}

void TagSet::Set(uint16_t tag, TagType type, std::vector<int64_t> numbers)
{
    const auto count = static_cast<uint32_t>(IsRational(type) ? numbers.size() / 2 : numbers.size());
    m_tags[tag] = {type, count, std::move(numbers), false, 0};
}

void TagSet::SetText(uint16_t tag, std::string_view text)
{
    std::vector<int64_t> numbers(text.begin(), text.end());
    numbers.push_back(0);
    Set(tag, TagType::Ascii, std::move(numbers));
}

void TagSet::SetPlace(uint16_t tag, TagType type, uint32_t count, uint32_t place)
{
    m_tags[tag] = {type, count, {}, true, place};
}

void TagSet::Locate(uint16_t tag, uint32_t place)
{
    if (const auto found = m_tags.find(tag); found != m_tags.end() && found->second.isPlace)
        found->second.place = place;
}

void TagSet::Locate(uint16_t tag, uint32_t count, uint32_t place)
{
    Locate(tag, place);
    if (const auto found = m_tags.find(tag); found != m_tags.end() && found->second.isPlace)
        found->second.count = count;
}

void TagSet::AddSingleValues(const TagSet& other, uint16_t first, uint16_t last)
{
    for (auto tag = other.m_tags.lower_bound(first); tag != other.m_tags.upper_bound(last); ++tag)
        if (tag->second.count == 1)
            m_tags.insert(*tag);
}

uint32_t TagSet::Size() const
{
    uint32_t size = 2 + 12 * static_cast<uint32_t>(m_tags.size()) + 4;
    for (const auto& [tag, value] : m_tags)
        if (value.ByteCount() > 4)
            size += Even(value.ByteCount());
    return size;
}

void TagSet::Write(ByteWriter& writer, uint32_t place, uint32_t nextDirectory) const
{
    const size_t start = writer.Size();
    uint32_t outside = place + 2 + 12 * static_cast<uint32_t>(m_tags.size()) + 4;
    writer.Put16(static_cast<uint32_t>(m_tags.size()));
    for (const auto& [tag, value] : m_tags) {
        writer.Put16(tag);
        writer.Put16(static_cast<uint32_t>(value.type));
        writer.Put32(value.count);
        if (value.isPlace) {
            writer.Put32(value.place);
        } else if (value.ByteCount() > 4) {
            writer.Put32(outside);
            outside += Even(value.ByteCount());
        } else {
            const size_t end = writer.Size() + 4;
            value.Write(writer);
            writer.PadTo(end);
        }
    }
    writer.Put32(nextDirectory);
    for (const auto& [tag, value] : m_tags) {
        if (value.ByteCount() <= 4)
            continue;
        value.Write(writer);
        writer.PadTo(start + Even(static_cast<uint32_t>(writer.Size() - start)));
    }
}
