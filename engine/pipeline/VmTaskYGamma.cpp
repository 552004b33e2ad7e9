#include "VmTaskYGamma.h"

#include "VmLookupKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTaskYGamma::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    const int16_t* curve = tile.parameter->yGammaTable->Centre();
    for (int y = top; y <= bottom; ++y) {
        const VmPixelRow pixels = GetPixels(tile, y);
        VM_KERNEL(VmLookUp)(pixels.planes[0], pixels.planes[0], pixels.count, curve);
    }
}

} // namespace quor_velmic
