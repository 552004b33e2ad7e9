#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

namespace quor_velmic {

// The raw plane: the samples of the sensor's active area, with a border of 4 samples on each side.
constexpr size_t planeWidth = 3888;
constexpr size_t planeHeight = 2608;
constexpr size_t planeBorder = 4;
constexpr size_t planeSamples = planeWidth * planeHeight;

// Decodes the Huffman-coded sensor data of a first-generation raw file into a plane of planeSamples. What
// the stream does not reach stays nearly white; false when that is a column or more. The hook is called after
// each pair of columns, about 1,940 times for a whole picture.
bool Huffman2BayerRaw(std::span<const uint8_t> stream, std::span<uint16_t> plane,
                      const std::function<void()>& columnPairDecoded = {});

} // namespace quor_velmic
