#include "VmTaskSharpness.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <vector>

namespace quor_velmic {

namespace {

// Settings run from -100 to 100, but damaged files can hold any number.
int Limit(int setting)
{
    return std::clamp(setting, -100, 100);
}

// 64 = 1.0.
uint16_t GetGain(const Property& property, int setting)
{
    const int base = property.m_distortionCount != 0 ? 38 : 30;
    const int amount = base + setting * (setting < 0 ? base + 100 : 100 - base) / 100;
    const int gain = uint16_t(property.m_tone78B0[0]);
    if (amount < 0)
        return uint16_t((amount + 100) * gain / 100);
    return uint16_t(gain + std::max(768 - gain, 0) * amount / 100);
}

} // namespace

error VmTaskSharpness::Prepare(const VmRenderRequest& request, const VmParameter* parameter)
{
    if (!parameter || !parameter->property || !request.parameter)
        return VmErrorFailed;
    const VmUserParameter& settings = *request.parameter;
    m_sharpness.gain = GetGain(*parameter->property, Limit(settings.ApConGain));
    m_sharpness.overshoot = int16_t((Limit(settings.OverShoot) + 100) / 2);
    m_sharpness.undershoot = int16_t((Limit(settings.UnderShoot) + 100) / 2);
    m_sharpness.threshold = int16_t((Limit(settings.Threshold) + 100) / 4);
    return VmErrorNone;
}

error VmTaskSharpness::Execute(VmTile* tile, const VmRenderRequest*)
{
    VmPlanar& luminance = *tile->planarSet->GetPlanar(0);
    VmRectT<int> rect = tile->workRect;
    rect.Deflate(GetMargin());
    const int width = std::max(rect.GetWidth(), 0);

    // Copies of the last two rows as they were before sharpening, one pixel wider on each side.
    std::vector<uint16_t> rows(2 * (width + 2) + VmSharpnessSpare);
    const auto keep = [&](int y) {
        uint16_t* row = rows.data() + (y & 1) * (width + 2);
        std::copy_n(luminance.GetRow(y) + rect.left - 1, width + 2, row);
        return row + 1;
    };
    if (!rect.IsEmpty()) {
        const auto sharpen = VM_KERNEL(VmSharpen);
        const uint16_t* above = keep(rect.top - 1);
        for (int y = rect.top; y <= rect.bottom; ++y) {
            const uint16_t* row = keep(y);
            sharpen(above, row, luminance.GetRow(y + 1) + rect.left, luminance.GetRow(y) + rect.left, width,
                    m_sharpness);
            above = row;
        }
    }
    tile->workRect = rect;
    return VmErrorNone;
}

} // namespace quor_velmic
