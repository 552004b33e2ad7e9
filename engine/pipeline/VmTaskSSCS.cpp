#include "VmTaskSSCS.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmSaturate.h"
#include "VmTilePixels.h"

#include <algorithm>
#include <cmath>

namespace quor_velmic {

error VmTaskSSCS::Prepare(const VmRenderRequest&, const VmParameter* parameter)
{
    if (!parameter || !parameter->property)
        return VmErrorFailed;
    const Property& property = *parameter->property;
    // The sensor's levels fall with the exposure setting, but don't rise with it: pixels near the picture's
    // own white lose their colour, too, unless the dynamic-range adjustment is still to darken them.
    const double exposure = std::exp2(parameter->exposure / 300.0);
    const double scale = parameter->dexParam ? exposure : std::min(exposure, 1.0);
    const auto expose = [scale](int level) { return Saturate16(std::max(level, 0) * scale); };
    m_level = {};
    m_level.saturation = expose(property.m_nrParam[8]);
    for (int colour = 0; colour < 3; ++colour) {
        m_level.thresholds[colour] = expose(property.m_nrParam[9 + colour]);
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
