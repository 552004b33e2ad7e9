#include "VmTaskTileDiv.h"

#include "IVmImage.h"
#include "VmBlockKernel.h"
#include "VmCfaGains.h"
#include "VmDevelopmentCache.h"
#include "VmEngine.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmSourceArea.h"
#include "VmTile.h"
#include "VmTransactionManager.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <new>

namespace quor_velmic {

namespace {

constexpr int pieceRows = 16;

// Whether the plane holds a whole cell of the mosaic.
bool HasCells(const VmPlanar* source)
{
    return source && source->IsValid() && source->width >= 2 && source->height >= 2;
}

const VmDistortionTable* GetLens(const VmTile& tile, const VmRenderRequest& request)
{
    return request.parameter->IsDistortionCorrectionOn() ? &tile.parameter->distortion : nullptr;
}

// Gives the tile its planes, all of whose pixels are valid.
void HandOver(VmTile& tile, std::unique_ptr<VmPlanarSet> set, const VmRectT<int>& rect)
{
    tile.SetPlanarSet(std::move(set), &rect);
    tile.workRect = {0, 0, rect.GetWidth() - 1, rect.GetHeight() - 1};
}

// Averages 16 samples of each colour from every 8 x 8. `getRow(colour, i)` is where a row of them goes.
template <class GetRow>
void AverageColours(const VmPlanar& source, VmPointT<int> corner, VmSizeT<int> size,
                    const std::array<int, 3>& positions, GetRow&& getRow)
{
    // The kernel averages the blocks from `first` to before `last`, which lie wholly in the picture. All
    // others are averaged alone, with the nearest samples that there are.
    const int first = std::clamp((7 - corner.x) / 8, 0, size.width);
    const int last = std::clamp((source.width - corner.x) / 8, first, size.width);

    const auto averageRow = [&](int i) {
        std::array<uint16_t*, 3> rows{};
        for (int colour = 0; colour < 3; ++colour)
            rows[colour] = getRow(colour, i);
        const auto findRow = [&](int colour) {
            // Of the two greens, this takes the one beside red.
            return std::clamp(corner.y + (positions[colour] >> 1) + 8 * i, 0, source.height - 7);
        };
        const auto averageAlone = [&](int colour, int j) {
            const int x = std::clamp(corner.x + (positions[colour] & 1) + 8 * j, 0, source.width - 7);
            uint32_t sum = 0;
            for (int y = 0; y < 8; y += 2) {
                const uint16_t* from = source.GetRow(findRow(colour) + y) + x;
                sum += from[0] + from[2] + from[4] + from[6];
            }
            rows[colour][j] = static_cast<uint16_t>(sum >> 4);
        };
        const auto averageBlocks = [&](int colour, uint16_t* even, uint16_t* odd) {
            const auto average = VM_KERNEL(VmAverageBlocks);
            average(source.GetRow(findRow(colour)) + corner.x + 8 * first, source.stride / 2, last - first,
                    even, odd);
        };
        // Each call also averages the greens beside its colour. Those beside red come last and stay.
        const bool isBlueOdd = positions[2] & 1;
        const bool isRedOdd = positions[0] & 1;
        averageBlocks(2, rows[isBlueOdd ? 1 : 2] + first, rows[isBlueOdd ? 2 : 1] + first);
        averageBlocks(0, rows[isRedOdd ? 1 : 0] + first, rows[isRedOdd ? 0 : 1] + first);
        for (int colour = 0; colour < 3; ++colour) {
            for (int j = 0; j < first; ++j)
                averageAlone(colour, j);
            for (int j = last; j < size.width; ++j)
                averageAlone(colour, j);
        }
    };
    VmForRows(0, size.height - 1, pieceRows, [&](int from, int to) {
        for (int i = from; i <= to; ++i)
            averageRow(i);
    });
}

} // namespace

error VmTaskTileDiv::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmPlanar* source = tile->source;
    if (!HasCells(source))
        return VmErrorNoPlanes;
    const auto area =
        VmGetSourceArea(tile->targetRect, GetDownstreamMargin(),
                        {request->image->GetWidth(), request->image->GetHeight()}, GetLens(*tile, *request));
    auto set = std::make_unique<VmPlanarSet>();
    if (const error result =
            set->Create(VmPlanarFormatMosaic, area.GetWidth(), area.GetHeight(), VmContent::Undefined);
        result != VmErrorNone)
        return result;

    VmCutMosaic(*source, area, *set->GetPlanar(0));
    HandOver(*tile, std::move(set), area);
    return VmErrorNone;
}

error VmTaskTileDivHalf::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmPlanar* source = tile->source;
    if (!HasCells(source))
        return VmErrorFailed;
    const auto area = VmGetSourceArea(tile->targetRect, GetDownstreamMargin(),
                                      {request->image->GetWidth() / 2, request->image->GetHeight() / 2},
                                      GetLens(*tile, *request));
    auto set = std::make_unique<VmPlanarSet>();
    if (const error result =
            set->Create(VmPlanarFormatRGB, area.GetWidth(), area.GetHeight(), VmContent::Undefined);
        result != VmErrorNone)
        return result;

    const auto crop = request->image->GetCropRect();
    const VmPointT<int> corner{(crop.left & ~1) + 2 * area.left, (crop.top & ~1) + 2 * area.top};
    const auto [red, green, blue] = VmGetColourPositions(*tile->parameter->property);
    for (int i = 0; i < area.GetHeight(); ++i) {
        const int y = std::clamp(corner.y + 2 * i, 0, source->height - 2);
        const uint16_t* rows[] = {source->GetRow(y), source->GetRow(y + 1)};
        const auto sample = [&](int position, int x) { return rows[position >> 1][x + (position & 1)]; };
        for (int j = 0; j < area.GetWidth(); ++j) {
            const int x = std::clamp(corner.x + 2 * j, 0, source->width - 2);
            set->GetPlanar(0)->GetRow(i)[j] = sample(red, x);
            // The other green stands diagonally across.
            set->GetPlanar(1)->GetRow(i)[j] = (sample(green, x) + sample(3 - green, x)) >> 1;
            set->GetPlanar(2)->GetRow(i)[j] = sample(blue, x);
        }
    }
    HandOver(*tile, std::move(set), area);
    return VmErrorNone;
}

error VmTaskTileDivRough::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmPlanar* source = tile->source;
    if (!source || !source->IsValid() || source->width < 8 || source->height < 8)
        return VmErrorFailed;
    const int margin = GetDownstreamMargin();
    auto area = VmRectT<int>(0, 0, tile->targetRect.GetWidth() - 1, tile->targetRect.GetHeight() - 1);
    area.Inflate(margin);
    auto set = std::make_unique<VmPlanarSet>();
    if (const error result =
            set->Create(VmPlanarFormatRGB, area.GetWidth(), area.GetHeight(), VmContent::Undefined);
        result != VmErrorNone)
        return result;

    const auto crop = request->image->GetCropRect();
    const VmPointT<int> corner{(crop.left & ~1) + 8 * area.left, (crop.top & ~1) + 8 * area.top};
    const auto positions = VmGetColourPositions(*tile->parameter->property);
    const int height = area.GetHeight();
    const auto getRow = [&](int colour, int i) { return set->GetPlanar(colour)->GetRow(i); };
    auto& keptPlanes = request->image->GetCache().roughPlanes;
    if (GetTransactionManager().HasMemoryCache()) {
        const auto kept = keptPlanes.Get({area, positions}, [&](VmPlanar& planes) {
            if (planes.Allocate(area.GetWidth(), 3 * height, VmContent::Undefined) != VmErrorNone)
                throw std::bad_alloc();
            AverageColours(*source, corner, area.GetSize(), positions,
                           [&](int colour, int i) { return planes.GetRow(colour * height + i); });
        });
        VmForRows(0, height - 1, pieceRows, [&](int from, int to) {
            for (int colour = 0; colour < 3; ++colour) {
                for (int i = from; i <= to; ++i)
                    std::copy_n(kept->GetRow(colour * height + i), kept->width, getRow(colour, i));
            }
        });
    } else {
        keptPlanes.Clear();
        AverageColours(*source, corner, area.GetSize(), positions, getRow);
    }
    HandOver(*tile, std::move(set), area);
    return VmErrorNone;
}

} // namespace quor_velmic
