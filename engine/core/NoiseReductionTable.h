#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace quor_velmic {

struct Property;

// Six groups of cameras leave the strength of their noise reduction to us. It depends on the group, the ISO
// of the shot and the level that was set in the camera (-1 for automatic, 0 to 3). Only four of the 58 rows
// are known; the others are estimates, and may smooth more or less than the camera would.
using NoiseReductionRow = std::array<int16_t, 44>;

// Writes the values of the record's camera and ISO into it. Without a row for them it keeps those of the
// file.
void ApplyNoiseReductionTable(Property& record, int level);

// The values between two ISO rows too; nothing above the last row or for a level that the camera doesn't
// have.
std::optional<NoiseReductionRow> LookupNoiseReductionRow(int modelId, int iso, int level);

} // namespace quor_velmic
