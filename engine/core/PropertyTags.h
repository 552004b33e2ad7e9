#pragma once

#include "Property.h"

#include <cstdint>
#include <vector>

namespace TIFFTagParser {
class TIFFIFD;
}

namespace quor_velmic {

// Which member of a Property belongs to which tag of a raw file: one table, for reading and for writing.

// Takes what all picture styles share from the private directory, into a new record whose model is set.
// `formatVersion` is the one that the image is developed as.
void ReadMainProperties(const TIFFTagParser::TIFFIFD& directory, int formatVersion, Property& record);
// Takes what one picture style has of its own from its directory, over the shared values. `formatVersion` is
// the one that the file is stored in.
void ReadModeProperties(const TIFFTagParser::TIFFIFD& directory, int formatVersion, Property& record);
// Files can hold anything, and stages divide and index by these values: call it when a record is complete.
void LimitProperties(Property& record);

// The values that a file holds under a tag, for the writer. Empty when the record has no member for the tag.
std::vector<int32_t> GetPropertyValues(const Property& record, uint16_t tag);

} // namespace quor_velmic
