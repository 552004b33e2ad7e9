#pragma once

#include <cstdint>
#include <vector>

namespace quor_velmic {

enum TiffType : uint16_t
{
    TIFF_BYTE = 1,
    TIFF_ASCII = 2,
    TIFF_SHORT = 3,
    TIFF_LONG = 4,
    TIFF_RATIONAL = 5,
    TIFF_UNDEFINED = 7,
    TIFF_SSHORT = 8,
    TIFF_SLONG = 9,
    TIFF_SRATIONAL = 10,
};

// An entry with its little-endian value. Up to 4 bytes stand in the entry itself, more of them behind the
// IFD.
struct IfdEntry
{
    uint16_t tag;
    TiffType type;
    uint32_t count;
    std::vector<uint8_t> value;
};

IfdEntry Number(uint16_t tag, TiffType type, uint32_t value, uint32_t count = 1);
// Each number is cut to the type's width. A fraction takes two.
IfdEntry Numbers(uint16_t tag, TiffType type, const std::vector<int32_t>& numbers);

// An IFD for its place in the file: the entries in the given order, their longer values in the same order
// right behind it.
std::vector<uint8_t> IfdBlock(uint32_t fileOffset, uint32_t nextIfd, const std::vector<IfdEntry>& entries);

} // namespace quor_velmic
