#pragma once

#include "WriterResult.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace PNXWriter {

class PXPixmapT;

// `hasOwnTables`: with code tables of its own, the file gets smaller, but takes longer to make.
quor_velmic::WriterResult EncodeJpeg(const PXPixmapT& picture, int quality, std::vector<uint8_t>& jpeg,
                                     bool hasOwnTables = false);

// Encodes with the best quality of 90, 80, 70 ... that takes at most `room` bytes. When none does, `jpeg` is
// empty, and that is a success: saving the settings matters more than a preview.
quor_velmic::WriterResult EncodeJpegFitting(const PXPixmapT& picture, size_t room,
                                            std::vector<uint8_t>& jpeg);

} // namespace PNXWriter
