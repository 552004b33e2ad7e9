#include "RawUnpackers.h"

#include "VmPNX.h"

#include <cstddef>

namespace quor_velmic {
namespace {

error UnpackPlain16(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    const size_t rowBytes = size_t(plane.width) * 2;
    if (image.GetRawLength() < rowBytes * plane.height || fseeko(file, image.GetRawOffset(), SEEK_SET) != 0)
        return VmErrorUnsupported;
    for (int y = 0; y < plane.height; ++y) {
        uint16_t* const row = plane.GetRow(y);
        if (fread(row, 1, rowBytes, file) != rowBytes)
            return VmErrorUnsupported;
        if (image.GetByteOrder() != 0x4949) {
            for (int x = 0; x < plane.width; ++x)
                row[x] = static_cast<uint16_t>(row[x] << 8 | row[x] >> 8);
        }
    }
    return VmErrorNone;
}

} // namespace

error UnpackRaw(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    return image.GetPackingKind() == VmPackingPlain16 ? UnpackPlain16(image, file, plane)
                                                      : VmErrorUnsupported;
}

} // namespace quor_velmic
