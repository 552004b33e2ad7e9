#pragma once

#include "VmPicture.h"

namespace quor_velmic {

// A JPEG file. Its size and rotation are known once it is loaded.
class VmJPEG : public VmPicture
{
public:
    int GetFormatVersion() const override { return 0x5000; }
    // Returns VmErrorUnsupported when the file can't be decoded, and VmErrorIncomplete when it ends too
    // early or is damaged inside: a part of the picture is then missing or wrong.
    error Load(FILE* file, const std::stop_token& stop) override;
};

} // namespace quor_velmic
