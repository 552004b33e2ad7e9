#include "VmTaskLinearMatrix.h"

#include "VmColourKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTaskLinearMatrix::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    const VmParameter& parameter = *tile.parameter;
    const bool isStandard = parameter.flagHueTurnBlock == 0;
    const int lowest = isStandard ? -4096 : -32767;
    const int highest = isStandard ? 8184 : 32767;
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmMultiplyMatrix)(GetPixels(tile, y), parameter.linearMatrix.data(), lowest, highest);
}

} // namespace quor_velmic
