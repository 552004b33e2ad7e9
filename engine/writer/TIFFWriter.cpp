#include "TIFFWriter.h"

#include <utility>

namespace quor_velmic {

void TIFFWriter::Add(uint16_t tag, TiffType type, std::span<const int32_t> numbers)
{
    IfdEntry entry{tag, type, static_cast<uint32_t>(numbers.size()), {}};
    const int width = type == TIFF_SHORT || type == TIFF_SSHORT ? 2 : 4;
    for (const int32_t number : numbers)
        for (int i = 0; i < width; ++i)
            entry.value.push_back(static_cast<uint8_t>(number >> (8 * i)));
    m_entries.emplace(tag, std::move(entry));
}

void TIFFWriter::AddAscii(uint16_t tag, std::span<const char> text)
{
    m_entries.emplace(
        tag, IfdEntry{tag, TIFF_ASCII, static_cast<uint32_t>(text.size()), {text.begin(), text.end()}});
}

void TIFFWriter::AddJpeg(uint16_t tag, std::vector<uint8_t> jpeg)
{
    m_entries.emplace(tag, IfdEntry{tag, TIFF_LONG, 1, std::move(jpeg)});
}

std::vector<uint8_t> TIFFWriter::SerializeIFD() const
{
    std::vector<IfdEntry> entries;
    for (const auto& [tag, entry] : m_entries)
        entries.push_back(entry);
    return IfdBlock(0, 0, entries);
}

} // namespace quor_velmic
