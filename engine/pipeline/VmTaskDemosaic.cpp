#include "VmTaskDemosaic.h"

#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"

#include <new>
#include <utility>

namespace quor_velmic {

namespace {

// How far the engine's filters reach. The stage takes this off the tile before and after it runs them.
constexpr int ring = 8;

} // namespace

VmTaskDemosaic::VmTaskDemosaic(const VmTransaction* transaction) : VmTask(transaction, VmStageId::Demosaic) {}

error VmTaskDemosaic::Prepare(const VmRenderRequest& request, const VmParameter* parameter)
{
    if (!parameter || !parameter->property || !request.parameter)
        return VmErrorFailed;
    m_gains = VmCfaGains(*parameter, *request.parameter, *parameter->property);
    m_engine = quor_dorvantile::DemoRdr(*parameter->property);
    return VmErrorNone;
}

error VmTaskDemosaic::Execute(VmTile* tile, const VmRenderRequest*)
{
    VmPlanar& mosaic = *tile->planarSet->GetPlanar(0);
    auto rgb = std::make_unique<VmPlanarSet>();
    if (rgb->Create(VmPlanarFormatRGB, mosaic.width, mosaic.height, VmContent::Undefined) != VmErrorNone)
        return VmErrorNoMemory;

    // The planes begin with a whole cell, so a sample's place in them tells its colour.
    auto rect = tile->workRect;
    rect.Deflate(ring);
    for (int y = rect.top; y <= rect.bottom; ++y) {
        const auto gain = m_gains.GetMosaicRow(rect.left, y);
        VM_KERNEL(VmApplyGain)(mosaic.GetRow(y) + rect.left, rect.GetWidth(), gain);
    }

    if (const error result = m_engine.Run(rect, mosaic, *rgb); result != VmErrorNone)
        return result;
    rect.Deflate(ring);
    tile->SetPlanarSet(std::move(rgb), nullptr);
    tile->workRect = rect;
    return VmErrorNone;
}

error VmTaskDemosaicReduced::Prepare(const VmRenderRequest& request, const VmParameter* parameter)
{
    if (!parameter || !parameter->property || !request.parameter)
        return VmErrorFailed;
    m_gains = VmCfaGains(*parameter, *request.parameter, *parameter->property);
    return VmErrorNone;
}

void VmTaskDemosaicReduced::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    const auto applyGain = VM_KERNEL(VmApplyGain);
    for (int colour = 0; colour < 3; ++colour) {
        const auto gain = m_gains.GetColourRow(colour);
        for (int y = top; y <= bottom; ++y)
            applyGain(tile.planarSet->GetPlanar(colour)->GetRow(y) + tile.workRect.left,
                      tile.workRect.GetWidth(), gain);
    }
}

} // namespace quor_velmic
