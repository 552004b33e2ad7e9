#pragma once

#include "TIFFTagParser.h"
#include "TagSet.h"

// A directory as the engine reads it from a file that holds nothing else.
class OpenTags
{
public:
    explicit OpenTags(const TagSet& tags) : m_bytes(Write(tags)), m_source(m_bytes) {}
    operator const TIFFTagParser::TIFFIFD&() const { return m_directory; }

private:
    static std::vector<uint8_t> Write(const TagSet& tags)
    {
        ByteWriter writer(false);
        writer.Put16(0x4949);
        writer.Put16(42);
        writer.Put32(8);
        tags.Write(writer, 8);
        return writer.Bytes();
    }

    std::vector<uint8_t> m_bytes;
    TIFFTagParser::TIFFSourceAccessorMemory m_source;
    TIFFTagParser::TIFFIFD m_directory = TIFFTagParser::TIFF(m_source).OpenFirstIFD();
};
