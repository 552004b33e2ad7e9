#include "VmTaskRGBConversion.h"

#include "VmColourKernel.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTaskRGBConversion::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmConvertToRgb)(GetPixels(tile, y));
}

} // namespace quor_velmic
