#pragma once

#include "VmPicture.h"
#include "XpColorSpace.h"

namespace quor_velmic {

// A JPEG file. Its size and rotation are known once it is loaded.
class VmJPEG : public VmPicture
{
public:
    explicit VmJPEG(XpColorSpace colorSpace) { m_colorSpace = colorSpace; }

    int GetFormatVersion() const override { return 0x5000; }
    // Unsupported when the file can't be decoded.
    error Load(FILE* file) override;
};

} // namespace quor_velmic
