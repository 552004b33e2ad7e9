#pragma once

#include "TIFFTagParser.h"

#include <memory>

namespace quor_velmic {

// A raw file with its private block deciphered: whatever begins inside the block comes from the plain copy,
// everything else from the file. Places stay those of the file.
class TIFFSourceAccessorDecrypted : public TIFFTagParser::ITIFFSourceAccessor
{
public:
    // Returns null when `information` names no enciphered block, or one that the file doesn't hold. `file`
    // has to outlive the result.
    static std::unique_ptr<TIFFSourceAccessorDecrypted> Open(TIFFTagParser::ITIFFSourceAccessor& file,
                                                             const TIFFTagParser::TIFFIFD& information);

    bool Read(void* destination, uint64_t offset, size_t length) override;
    uint32_t GetBlockStart() const { return m_start; }

private:
    TIFFSourceAccessorDecrypted(TIFFTagParser::ITIFFSourceAccessor& file, std::vector<uint8_t> block,
                                uint32_t start);

    TIFFTagParser::ITIFFSourceAccessor& m_file;
    std::vector<uint8_t> m_block;
    uint32_t m_start;
};

} // namespace quor_velmic
