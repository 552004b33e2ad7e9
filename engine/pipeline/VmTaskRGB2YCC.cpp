#include "VmTaskRGB2YCC.h"

#include "VmColourKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTaskRGB2YCC::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmConvertToYcc)(GetPixels(tile, y), tile.parameter->yWeights.data());
}

} // namespace quor_velmic
