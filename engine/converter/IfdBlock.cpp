#include "IfdBlock.h"

#include <cstddef>

namespace quor_velmic {

namespace {

void Append(std::vector<uint8_t>& bytes, uint32_t number, int width)
{
    for (int i = 0; i < width; ++i)
        bytes.push_back(static_cast<uint8_t>(number >> (8 * i)));
}

} // namespace

IfdEntry Number(uint16_t tag, TiffType type, uint32_t value, uint32_t count)
{
    IfdEntry entry{tag, type, count, {}};
    Append(entry.value, value, 4);
    return entry;
}

IfdEntry Numbers(uint16_t tag, TiffType type, const std::vector<int32_t>& numbers)
{
    const bool isShort = type == TIFF_SHORT || type == TIFF_SSHORT;
    const bool isByte = type == TIFF_BYTE || type == TIFF_ASCII || type == TIFF_UNDEFINED;
    const bool isFraction = type == TIFF_RATIONAL || type == TIFF_SRATIONAL;
    IfdEntry entry{tag, type, static_cast<uint32_t>(numbers.size()) / (isFraction ? 2 : 1), {}};
    for (const int32_t number : numbers)
        Append(entry.value, static_cast<uint32_t>(number), isByte ? 1 : isShort ? 2 : 4);
    return entry;
}

std::vector<uint8_t> IfdBlock(uint32_t fileOffset, uint32_t nextIfd, const std::vector<IfdEntry>& entries)
{
    std::vector<uint8_t> block;
    std::vector<uint8_t> longValues;
    const size_t valuesOffset = fileOffset + 2 + 12 * entries.size() + 4;
    Append(block, static_cast<uint32_t>(entries.size()), 2);
    for (const IfdEntry& entry : entries) {
        Append(block, entry.tag, 2);
        Append(block, entry.type, 2);
        Append(block, entry.count, 4);
        if (entry.value.size() > 4) {
            Append(block, static_cast<uint32_t>(valuesOffset + longValues.size()), 4);
            longValues.insert(longValues.end(), entry.value.begin(), entry.value.end());
        } else {
            block.insert(block.end(), entry.value.begin(), entry.value.end());
            block.resize(block.size() + 4 - entry.value.size());
        }
    }
    Append(block, nextIfd, 4);
    block.insert(block.end(), longValues.begin(), longValues.end());
    return block;
}

} // namespace quor_velmic
