#pragma once

#include "IfdBlock.h"

#include <cstdint>
#include <map>
#include <vector>

namespace quor_velmic {

// An IFD that may stand anywhere in a file: its offsets count from its own first byte. Tags are written in
// ascending order.
class TIFFWriter
{
public:
    // A tag that is there already keeps its first value.
    void Add(IfdEntry entry);
    // Adds an entry that points to a picture, which is stored with the IFD.
    void AddJpeg(uint16_t tag, std::vector<uint8_t> jpeg);

    std::vector<uint8_t> SerializeIFD() const;

private:
    std::map<uint16_t, IfdEntry> m_entries;
};

} // namespace quor_velmic
