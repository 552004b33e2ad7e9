#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace quor_velmic {

struct Property;

// For six groups of cameras, the settings of the noise reduction come from a table instead of the file. It
// has a row for each group and full stop of ISO. From ISO 1600 on, two groups have one for each level that
// can be set in the camera (0 to 3; -1, automatic, counts as 1). Only four of the 58 rows are known; the
// others are estimates, and may smooth more or less than the camera would.
using NoiseReductionRow = std::array<int16_t, 44>;

// Writes the table's values for a record's camera and ISO into it. Without a row, it stays as it is.
void ApplyNoiseReductionTable(Property& record, int level);

// Returns the values for an ISO, interpolated where it lies between two rows. Returns nothing for other
// cameras, above the last row, and for an unknown level where the level matters.
std::optional<NoiseReductionRow> LookupNoiseReductionRow(int modelId, int iso, int level);

} // namespace quor_velmic
