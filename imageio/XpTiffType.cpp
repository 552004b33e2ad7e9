#include "XpTiffType.h"

#include <iterator>

namespace {

struct Type
{
    uint8_t size;
    bool isInteger;
    bool isSigned;
};

constexpr Type types[] = {
    {},                // 0
    {1, true, false},  // BYTE
    {1, false, false}, // ASCII
    {2, true, false},  // SHORT
    {4, true, false},  // LONG
    {8, false, false}, // RATIONAL
    {1, true, true},   // SBYTE
    {1, false, false}, // UNDEFINED
    {2, true, true},   // SSHORT
    {4, true, true},   // SLONG
    {8, false, false}, // SRATIONAL
    {4, false, false}, // FLOAT
    {8, false, false}, // DOUBLE
    {4, true, false},  // IFD
    {},                // 14
    {},                // 15
    {8, true, false},  // LONG8
    {8, true, true},   // SLONG8
    {8, true, false},  // IFD8
};

Type Find(uint32_t type)
{
    if (type == XpTiffTagUtf8)
        return {1, false, false};
    if (type == XpTiffTagIFDs)
        return {4, false, false};
    return type < std::size(types) ? types[type] : Type();
}

} // namespace

uint32_t XpGetTiffTypeSize(uint32_t type)
{
    return Find(type).size;
}

bool XpIsTiffInteger(uint32_t type)
{
    return Find(type).isInteger;
}

int64_t XpReadTiffInteger(const unsigned char* bytes, uint32_t type, bool isBigEndian)
{
    const auto [size, isInteger, isSigned] = Find(type);
    if (!isInteger)
        return 0;
    uint64_t number = 0;
    for (int i = 0; i < size; ++i)
        number = number << 8 | bytes[isBigEndian ? i : size - 1 - i];
    const int unused = 64 - 8 * size;
    return isSigned ? int64_t(number << unused) >> unused : int64_t(number);
}
