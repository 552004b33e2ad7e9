#include "TIFFWriter.h"

#include <utility>

namespace quor_velmic {

void TIFFWriter::Add(IfdEntry entry)
{
    m_entries.emplace(entry.tag, std::move(entry));
}

void TIFFWriter::AddJpeg(uint16_t tag, std::vector<uint8_t> jpeg)
{
    Add({tag, TIFF_LONG, 1, std::move(jpeg)});
}

std::vector<uint8_t> TIFFWriter::SerializeIFD() const
{
    std::vector<IfdEntry> entries;
    for (const auto& [tag, entry] : m_entries)
        entries.push_back(entry);
    return IfdBlock(0, 0, entries);
}

} // namespace quor_velmic
