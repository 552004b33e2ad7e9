#pragma once

#include "IfdBlock.h"
#include "SourceTags.h"

#include <cstdint>
#include <vector>

namespace PNXWriter {

// An entry as the source has it.
quor_velmic::IfdEntry Copied(uint16_t tag, const TagEntry& source);

// As IfdBlock, with the longer values at even places.
std::vector<uint8_t> HeaderIfd(uint32_t fileOffset, uint32_t nextIfd,
                               std::vector<quor_velmic::IfdEntry> entries);

} // namespace PNXWriter
