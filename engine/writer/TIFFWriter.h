#pragma once

#include "IfdBlock.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace quor_velmic {

// An IFD whose place in the file is still open: its offsets count from its own first byte. Tags are written
// in ascending order.
class TIFFWriter
{
public:
    // A tag that is there already keeps its first value. Numbers are cut to the type's width.
    void Add(uint16_t tag, TiffType type, std::span<const int32_t> numbers);
    void Add(uint16_t tag, TiffType type, int32_t number) { Add(tag, type, std::span(&number, 1)); }
    void AddAscii(uint16_t tag, std::span<const char> text);
    // An entry with the place of a picture that is stored with the IFD.
    void AddJpeg(uint16_t tag, std::vector<uint8_t> jpeg);

    std::vector<uint8_t> SerializeIFD() const;

private:
    std::map<uint16_t, IfdEntry> m_entries;
};

} // namespace quor_velmic
