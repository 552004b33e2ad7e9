#pragma once

#include <cstddef>
#include <cstdint>

// The field types of TIFF structures: TIFF 6.0 up to DOUBLE, then those of its supplements, of BigTIFF and of
// Exif 3.0.
enum XpTiffTagType : uint16_t
{
    XpTiffTagByte = 1,
    XpTiffTagAscii = 2,
    XpTiffTagShort = 3,
    XpTiffTagLong = 4,
    XpTiffTagRational = 5,
    XpTiffTagSByte = 6,
    XpTiffTagUndefined = 7,
    XpTiffTagSShort = 8,
    XpTiffTagSLong = 9,
    XpTiffTagSRational = 10,
    XpTiffTagFloat = 11,
    XpTiffTagDouble = 12,
    XpTiffTagPointer = 13, // a LONG that is the offset of a directory
    XpTiffTagLong8 = 16,
    XpTiffTagSLong8 = 17,
    XpTiffTagPointer8 = 18,
    XpTiffTagUtf8 = 129,
    // LONG values that are the offsets of further directories, held as children (XpTiffTagDataIFD). Never in
    // files.
    XpTiffTagIFDs = 0x8004,
};

// The size of one value in bytes; 0 for an unknown type.
uint32_t XpGetTiffTypeSize(uint32_t type);

// Whether the type is one of whole numbers. Readers take them all alike, since programs choose freely.
bool XpIsTiffInteger(uint32_t type);

// Reads a number from bytes in the order of the file.
template <class T>
T XpReadTiffNumber(const unsigned char* bytes, bool isBigEndian)
{
    T number = 0;
    for (size_t i = 0; i < sizeof(T); ++i)
        number = T(number | T(bytes[i]) << 8 * (isBigEndian ? sizeof(T) - 1 - i : i));
    return number;
}

// The same for one value of any type of whole numbers; 0 for other types.
int64_t XpReadTiffInteger(const unsigned char* bytes, uint32_t type, bool isBigEndian);
