#include "VmTaskMainGamma.h"

#include "VmLookupKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTaskMainGamma::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    const int16_t* curve = tile.parameter->mainGammaTable->Centre();
    for (int y = top; y <= bottom; ++y) {
        const VmPixelRow pixels = GetPixels(tile, y);
        for (uint16_t* samples : pixels.planes)
            VM_KERNEL(VmLookUp)(samples, samples, pixels.count, curve);
    }
}

} // namespace quor_velmic
