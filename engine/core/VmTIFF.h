#pragma once

#include "VmPicture.h"

namespace quor_velmic {

// An uncompressed TIFF file with 8 or 16 bits for each sample.
class VmTIFF : public VmPicture
{
public:
    // Reads all but the pixels. Files of any other layout are unsupported.
    error Open(FILE* file);

    int GetFormatVersion() const override { return 0x4000; }
    error Load(FILE* file, const std::stop_token& stop) override;

private:
    bool m_isMirrored = false;
};

} // namespace quor_velmic
