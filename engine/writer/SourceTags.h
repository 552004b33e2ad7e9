#pragma once

#include "TIFFTagParser.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace PNXWriter {

// An entry of the file that is saved again.
struct TagEntry
{
    uint16_t type = 0;
    uint32_t count = 0;
    uint32_t field = 0;         // a short value, or the place of a longer one
    std::vector<uint8_t> value; // at least the field's 4 bytes
};

struct TagTable
{
    std::map<uint16_t, TagEntry> entries;
    uint32_t next = 0;

    // False when the file does not hold the table or one of its values.
    [[nodiscard]] bool Read(TIFFTagParser::ITIFFSourceAccessor& file, uint32_t offset);
    // Null when there is none.
    const TagEntry* Find(uint16_t tag) const;
};

// What a raw file says about itself, read once to be written again.
struct SourceTags
{
    TagTable ifd0;
    TagTable exif;
    TagTable makerNote;
    TagTable interoperability;
    TagTable gps;
    TagTable ifd1;
    TagTable developingInformation;
    TagTable currentVersion;
    TagTable raw;
    // Deciphered, as are the picture styles. Some cameras leave out the style "Sunset": it is added.
    TagTable privateTable;
    std::vector<TagTable> styles;

    // False when a table that is needed to write the file again is missing, damaged or can't be read.
    [[nodiscard]] bool Read(TIFFTagParser::ITIFFSourceAccessor& file);
    // For tags that were read from the conversion of a first-generation file: takes over the given tags of
    // the original's main directory, the Exif entries that the conversion lacks, and all GPS entries.
    void AddFromOriginal(TIFFTagParser::ITIFFSourceAccessor& original, std::span<const uint16_t> mainTags);

private:
    bool ReadTables(TIFFTagParser::ITIFFSourceAccessor& file);
    bool ReadPrivate(TIFFTagParser::ITIFFSourceAccessor& file);
};

} // namespace PNXWriter
