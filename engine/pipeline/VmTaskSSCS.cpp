#include "VmTaskSSCS.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

#include <algorithm>

namespace quor_velmic {

error VmTaskSSCS::Prepare(const VmRenderRequest&, const VmParameter* parameter)
{
    if (!parameter || !parameter->property)
        return VmErrorFailed;
    const Property& property = *parameter->property;
    m_level = {};
    m_level.saturation = property.m_nrParam[8];
    for (int colour = 0; colour < 3; ++colour) {
        m_level.thresholds[colour] = std::max<int16_t>(property.m_nrParam[9 + colour], 0);
        for (int position = 0; position < 4; ++position) {
            if (property.m_cfaPattern[position] == colour)
                m_level.weights[colour] += property.m_dex78F7[position];
        }
    }
    // Otherwise there is nothing between the threshold and the saturation.
    m_isOn = m_level.saturation > std::ranges::max(m_level.thresholds);
    return VmErrorNone;
}

void VmTaskSSCS::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    for (int y = top; m_isOn && y <= bottom; ++y)
        VM_KERNEL(VmFadeNearSaturation)(GetPixels(tile, y), m_level);
}

} // namespace quor_velmic
