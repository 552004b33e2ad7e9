#include "VmTaskEffect.h"

#include "Property.h"
#include "VmColorMode.h"
#include "VmLookupKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

#include <algorithm>

namespace quor_velmic {

namespace {

// R - Y and B - Y in the middle tones, in units of 64.
std::array<int, 2> GetTint(const Property& property)
{
    if (property.m_styleMode != VmColorModeSepia)
        return {0, 0};
    constexpr int models[] = {0, 1, 2, 256, 258, 259, 260, 261};
    if (std::ranges::find(models, property.m_modelId) != std::end(models))
        return {13, -18};
    return {property.m_tag74C5[1], property.m_tag74C5[0]};
}

// Neither black nor white has a tint.
double GetStrength(int luminance)
{
    if (luminance > 14912)
        return (16320 - luminance) / 1408.0;
    return luminance < 1344 ? 1 - (1344 - luminance) / 1344.0 : 1;
}

} // namespace

error VmTaskEffect::Prepare(const VmRenderRequest&, const VmParameter* parameter)
{
    if (!parameter || !parameter->property)
        return VmErrorFailed;
    const auto tint = GetTint(*parameter->property);
    for (int luminance = 0; luminance < 65536; ++luminance) {
        for (int i = 0; i < 2; ++i)
            m_tint[i][int16_t(luminance)] = int16_t(int(64 * tint[i] * GetStrength(luminance)) + 32768);
    }
    return VmErrorNone;
}

void VmTaskEffect::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    for (int y = top; y <= bottom; ++y) {
        const VmPixelRow pixels = GetPixels(tile, y);
        for (int i = 0; i < 2; ++i)
            VM_KERNEL(VmLookUp)(pixels.planes[0], pixels.planes[1 + i], pixels.count, m_tint[i].Centre());
    }
}

} // namespace quor_velmic
