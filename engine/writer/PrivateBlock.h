#pragma once

#include "SourceTags.h"

#include <cstdint>
#include <vector>

namespace quor_velmic {
class VmPNX;
}

namespace PNXWriter {

// How the camera wants the picture developed: a directory of what all picture styles share, and one for each
// style, as they lie at a place of a new file of that format. Not enciphered yet. Empty when the image has no
// record of it.
std::vector<uint8_t> PrivateBlock(uint32_t place, int formatVersion, const SourceTags& source,
                                  const quor_velmic::VmPNX& image);

} // namespace PNXWriter
