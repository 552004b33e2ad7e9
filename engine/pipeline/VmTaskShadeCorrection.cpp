#include "VmTaskShadeCorrection.h"

#include "IVmImage.h"
#include "VmRenderRequest.h"
#include "VmTilePixels.h"
#include "VmToneKernel.h"
#include "VmUserParameter.h"

namespace quor_velmic {

namespace {

VmSizeT<int> GetPictureSize(const VmTile& tile, const VmRenderRequest& request)
{
    const IVmImage& image = *request.image;
    switch (request.GetMode()) {
    case VmRenderModeRough:
        return tile.workRect.GetSize();
    case VmRenderModeHalf:
        return {image.GetWidth() / 2, image.GetHeight() / 2};
    default:
        return {image.GetWidth(), image.GetHeight()};
    }
}

} // namespace

void VmTaskShadeCorrection::ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top,
                                        int bottom) const
{
    const auto size = GetPictureSize(tile, request);
    VmShading shading{.centreX = size.width / 2.0, .centreY = size.height / 2.0, .falloff = {}};
    for (int i = 0; i <= 10; ++i)
        shading.falloff[i] = request.parameter->shadingCorrection.GetFactor(i / 10.0);
    const auto lightenCorners = VM_KERNEL(VmLightenCorners);
    for (int y = top; y <= bottom; ++y)
        lightenCorners(GetPixels(tile, y), tile.setRect.left + tile.workRect.left, tile.setRect.top + y,
                       shading);
}

} // namespace quor_velmic
