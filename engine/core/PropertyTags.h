#pragma once

#include "Property.h"

#include <cstdint>
#include <vector>

namespace TIFFTagParser {
class TIFFIFD;
}

namespace quor_velmic {

// Which member of a Property belongs to which tag of a raw file: one table, for reading and for writing.

// Reads what all picture styles share from the private directory into a new record, whose model must already
// be set. `formatVersion` is the format as which the image is developed.
void ReadMainProperties(const TIFFTagParser::TIFFIFD& directory, int formatVersion, Property& record);
// Reads the values of one picture style from its directory, which replace the shared ones. `formatVersion` is
// that of the file.
void ReadModeProperties(const TIFFTagParser::TIFFIFD& directory, int formatVersion, Property& record);
// Limits those values of a complete record by which stages divide or index, as files can hold anything.
void LimitProperties(Property& record);

// Returns what the writer stores under a tag, or nothing for a tag that the table lacks.
std::vector<int32_t> GetPropertyValues(const Property& record, uint16_t tag);

} // namespace quor_velmic
