#pragma once

#include "WriterResult.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace PNXWriter {

class PXPixmapT;

// With code tables of its own, the file is smaller and takes longer.
quor_velmic::WriterResult EncodeJpeg(const PXPixmapT& picture, int quality, std::vector<uint8_t>& jpeg,
                                     bool hasOwnTables = false);

// The best quality of 90, 80, 70 ... that takes at most `room` bytes. Empty, and still a success, when none
// does: settings are worth more than a preview.
quor_velmic::WriterResult EncodeJpegFitting(const PXPixmapT& picture, size_t room,
                                            std::vector<uint8_t>& jpeg);

} // namespace PNXWriter
