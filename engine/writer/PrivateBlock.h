#pragma once

#include "SourceTags.h"

#include <cstdint>
#include <vector>

namespace quor_velmic {
class VmPNX;
}

namespace PNXWriter {

// Returns the camera's settings for developing the picture, as they stand at `place` in a new file of that
// format: a directory of what all picture styles share, and one for each style. Not enciphered yet. Empty
// when the image has no such settings.
std::vector<uint8_t> PrivateBlock(uint32_t place, int formatVersion, const SourceTags& source,
                                  const quor_velmic::VmPNX& image);

} // namespace PNXWriter
