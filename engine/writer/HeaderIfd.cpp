#include "HeaderIfd.h"

namespace PNXWriter {

using quor_velmic::IfdEntry;

IfdEntry Copied(uint16_t tag, const TagEntry& source)
{
    return {tag, static_cast<quor_velmic::TiffType>(source.type), source.count, source.value};
}

std::vector<uint8_t> HeaderIfd(uint32_t fileOffset, uint32_t nextIfd, std::vector<IfdEntry> entries)
{
    for (IfdEntry& entry : entries)
        if (entry.value.size() > 4 && entry.value.size() % 2 != 0)
            entry.value.push_back(0);
    return IfdBlock(fileOffset, nextIfd, entries);
}

} // namespace PNXWriter
