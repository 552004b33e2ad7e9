#include "VmTaskToneCurve.h"

#include "VmRenderRequest.h"
#include "VmTilePixels.h"
#include "VmUserParameter.h"

namespace quor_velmic {

error VmTaskToneCurve::Prepare(const VmRenderRequest& request, const VmParameter*)
{
    if (!request.parameter)
        return VmErrorFailed;
    const uint16_t** tables[] = {&m_tables.colours[0], &m_tables.colours[1], &m_tables.colours[2],
                                 &m_tables.luminance};
    for (int i = 0; i < 4; ++i) {
        VmToneCurve& curve = request.parameter->toneCurves[i];
        *tables[i] = nullptr;
        if (curve.IsIdentity())
            continue;
        *tables[i] = curve.GetLut(65536);
        if (!*tables[i])
            return VmErrorNoMemory;
    }
    return VmErrorNone;
}

void VmTaskToneCurve::ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const
{
    if (request.parameter->HasIdentityToneCurves())
        return;
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmApplyToneCurves)(GetPixels(tile, y), m_tables);
}

} // namespace quor_velmic
