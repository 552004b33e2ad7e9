#pragma once

#include <cstddef>
#include <cstdint>

// The field types of TIFF structures, for everybody who reads or writes such: TIFF 6.0 up to DOUBLE, then
// those of its supplements and of Exif 3.0.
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

// The bytes of one value; 0 for what is no type.
uint32_t XpGetTiffTypeSize(uint32_t type);

// Whole numbers are read alike, whatever their type: programs choose it freely.
bool XpIsTiffInteger(uint32_t type);

// A number of a TIFF structure, where the bytes lie as in the file.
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
