#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The four ways in which cameras have packed their samples into a raw file.
std::vector<uint8_t> PackPlain16(std::span<const uint16_t> samples, bool bigEndian);
std::vector<uint8_t> PackPairs12(std::span<const uint16_t> samples);
// Through the knee curve below. Rows must have a multiple of 32 samples.
std::vector<uint8_t> PackBlocks(std::span<const uint16_t> samples);
// Planes of 3880 x 2600 or 4600 x 3064.
std::vector<uint8_t> PackDifferences(std::span<const uint16_t> samples, int width, int height);

inline constexpr uint16_t kneeThresholds[4] = {8000, 10400, 12900, 14100};
inline constexpr uint16_t kneeOffsets[4] = {4000, 7200, 10050, 12075};
