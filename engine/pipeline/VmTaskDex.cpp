#include "VmTaskDex.h"

#include "IVmImage.h"
#include "Property.h"
#include "VmDeXParam.h"
#include "VmDexKernel.h"
#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmTile.h"

#include <algorithm>
#include <vector>

namespace quor_velmic {

namespace {

VmDexMap GetCells(const VmCellMap& map)
{
    return {map.GetRow(0), map.GetStride()};
}

} // namespace

error VmTaskDex::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmParameter& parameter = *tile->parameter;
    const auto& weights = parameter.property->m_dex78F7;
    if (std::ranges::all_of(weights, [](uint8_t weight) { return weight == 0; }))
        return VmErrorFailed;
    auto rect = tile->workRect;
    rect.Deflate(GetMargin());
    if (!parameter.dexParam || rect.IsEmpty()) {
        tile->workRect = rect;
        return VmErrorNone;
    }

    const VmParameter::VmDeXParam& dex = *parameter.dexParam;
    const VmDeXState& light = *dex.state;
    const VmPointT<int> origin = GetOrigin(*tile, *request, rect);
    const int cell = std::max(light.camera.cell / m_reduction, 1);
    const int width = rect.GetWidth();
    VmDexJob job{};
    job.stride = tile->planarSet->GetPlanar(0)->stride / 2;
    job.width = width;
    job.luminance = {{dex.weights[0], dex.weights[1], dex.weights[2]}, dex.luminanceTable.data()};
    job.maps[0] = GetCells(light.filtered[0]);
    job.maps[1] = GetCells(light.filtered[1]);
    job.maps[2] = GetCells(light.range[0]);
    job.maps[3] = GetCells(light.range[1]);
    job.left = origin.x + rect.left;
    job.step = 64 / cell;
    job.lastColumn = light.lastPlace.x;
    job.lastRow = light.lastPlace.y;
    job.threshold = dex.curves.flatThreshold;
    job.slope = dex.curves.threshold;
    job.responses = dex.responses.data();
    job.gains = dex.gains.data();
    job.lumaOffset = dex.curves.lumaOffset;

    const auto getRow = [&](int colour, int y) {
        return tile->planarSet->GetPlanar(colour)->GetRow(y) + rect.left;
    };
    // Pieces are changed in place and at the same time, so the rows beside them are read beforehand.
    constexpr int pieceRows = 64;
    const int pieceCount = (rect.GetHeight() + pieceRows - 1) / pieceRows;
    const int length = VmDexRowLength(width);
    std::vector<int16_t> seams(size_t(length) * 2 * (pieceCount + 1));
    const auto getSeam = [&](int i) { return seams.data() + ptrdiff_t(i) * length; };
    for (int i = 0; i <= pieceCount; ++i) {
        const int y = std::min(rect.top + i * pieceRows, rect.bottom + 1);
        for (int row = 0; row < 2; ++row) {
            const uint16_t* const rgb[] = {getRow(0, y - 1 + row) - 1, getRow(1, y - 1 + row) - 1,
                                           getRow(2, y - 1 + row) - 1};
            VM_KERNEL(VmEncodeLuminance)(job.luminance, rgb, width + 2, getSeam(2 * i + row));
        }
    }
    // All memory is taken before the first piece changes, so that the tile stays whole when there is none.
    VmPlanar rows; // lanes beyond the width calculate with their zeros
    if (rows.Allocate(2 * VmDexRowsLength(width), pieceCount) != VmErrorNone)
        return VmErrorNoMemory;
    VmForRows(0, pieceCount - 1, 1, [&](int from, int to) {
        for (int i = from; i <= to; ++i) {
            VmDexJob piece = job;
            const int top = rect.top + i * pieceRows;
            for (int colour = 0; colour < 3; ++colour)
                piece.rgb[colour] = getRow(colour, top);
            piece.height = std::min(pieceRows, rect.bottom + 1 - top);
            piece.top = origin.y + top;
            piece.above = getSeam(2 * i);
            piece.below = getSeam(2 * i + 3);
            piece.rows = reinterpret_cast<int32_t*>(rows.GetRow(i));
            VM_KERNEL(VmEvenOutLight)(piece);
        }
    });
    tile->workRect = rect;
    return VmErrorNone;
}

VmPointT<int> VmTaskDex::GetOrigin(const VmTile& tile, const VmRenderRequest& request,
                                   const VmRectT<int>&) const
{
    const auto crop = request.image->GetCropRect();
    return {tile.setRect.left - crop.left, tile.setRect.top - crop.top};
}

VmPointT<int> VmTaskDexHalf::GetOrigin(const VmTile& tile, const VmRenderRequest& request,
                                       const VmRectT<int>& rect) const
{
    const auto crop = request.image->GetCropRect();
    const auto& target = tile.targetRect;
    return {rect.left + target.GetCenterX() - rect.GetCenterX() - crop.left / 2,
            rect.top + target.GetCenterY() - rect.GetCenterY() - crop.top / 2};
}

// The rough picture is one tile. The few pixels around it are not worth a shift.
VmPointT<int> VmTaskDexRough::GetOrigin(const VmTile&, const VmRenderRequest&, const VmRectT<int>&) const
{
    return {};
}

} // namespace quor_velmic
