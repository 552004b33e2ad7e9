#pragma once

#include "VmPicture.h"

#include <cstdint>
#include <vector>

namespace quor_velmic {

// An uncompressed TIFF file of red, green and blue with 8 or 16 bits each.
class VmTIFF : public VmPicture
{
public:
    // Reads all but the pixels. Files of any other layout, and those that don't tell their colour space in
    // their Exif data, are unsupported.
    error Open(FILE* file);

    int GetFormatVersion() const override { return 0x4000; }
    // Rows that the file has lost are black.
    error Load(FILE* file) override;

private:
    bool m_isBigEndian = false;
    bool m_isMirrored = false;
    int m_bitsPerSample = 0;
    uint32_t m_rowsPerStrip = 0;
    std::vector<uint32_t> m_stripOffsets;
};

} // namespace quor_velmic
