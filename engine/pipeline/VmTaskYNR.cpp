#include "VmTaskYNR.h"

#include "VmLuminanceNoiseKernel.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>

namespace quor_velmic {

error VmTaskYNR::Execute(VmTile* tile, const VmRenderRequest* request)
{
    auto rect = tile->workRect;
    rect.Deflate(GetMargin());
    if (rect.IsEmpty())
        return VmErrorInvalid;

    VmPlanar& luminance = *tile->planarSet->GetPlanar(0);
    VmLuminanceNoiseJob job{};
    job.luminance = reinterpret_cast<int16_t*>(luminance.GetRow(rect.top)) + rect.left;
    job.stride = luminance.stride / 2;
    job.width = rect.GetWidth();
    job.height = rect.GetHeight();
    job.hasLargeWindow = request->parameter->ynrMode == 2;
    job.threshold = std::clamp(request->parameter->ynrThreshold, -23169, 23169);
    job.strength = std::clamp(request->parameter->ynrGain, 0, 100);
    VmPlanar rows;
    if (rows.Allocate(VmLuminanceNoiseRowLength(job.width), 8, VmContent::Undefined) != VmErrorNone)
        return VmErrorNoMemory;
    job.rows = reinterpret_cast<int16_t*>(rows.buffer);
    VM_KERNEL(VmReduceLuminanceNoise)(job);
    tile->workRect = rect;
    return VmErrorNone;
}

} // namespace quor_velmic
