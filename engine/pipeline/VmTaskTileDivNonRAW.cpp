#include "VmTaskTileDivNonRAW.h"

#include "IVmImage.h"
#include "VmPrivateColorGamma.h"
#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmTile.h"

#include <utility>

namespace quor_velmic {

error VmTaskTileDivNonRAW::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmPlanar* source = tile->source;
    const auto& area = tile->targetRect;
    if (!source || !source->IsValid() || source->height <= area.bottom || source->stride / 6 <= area.right)
        return VmErrorFailed;
    auto set = std::make_unique<VmPlanarSet>();
    if (const error result =
            set->Create(VmPlanarFormatRGB, area.GetWidth(), area.GetHeight(), VmContent::Undefined);
        result != VmErrorNone)
        return result;

    const XpColorSpace colorSpace = request->image->GetColorSpace();
    constexpr int pieceRows = 32;
    VmForRows(0, area.GetHeight() - 1, pieceRows, [&](int from, int to) {
        for (int y = from; y <= to && !IsCancelled(); ++y)
            VmPrivateColorGamma::ConvertRgb16ToPlanes(
                colorSpace, source->GetRow(area.top + y) + ptrdiff_t{3} * area.left,
                set->GetPlanar(0)->GetRow(y), set->GetPlanar(1)->GetRow(y), set->GetPlanar(2)->GetRow(y),
                area.GetWidth());
    });
    tile->SetPlanarSet(std::move(set), &area);
    tile->workRect = {0, 0, area.GetWidth() - 1, area.GetHeight() - 1};
    return VmErrorNone;
}

} // namespace quor_velmic
