#include "VmTaskDistortion.h"

#include "IVmImage.h"
#include "VmDistortionKernel.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmTile.h"

#include <memory>
#include <new>

namespace quor_velmic {

namespace {

VmPointT<double> GetCentre(const VmRenderRequest& request, const VmRectT<int>& area)
{
    if (request.GetMode() == VmRenderModeRough)
        return {0.5 * area.GetWidth(), 0.5 * area.GetHeight()};
    const double part = request.GetMode() == VmRenderModeHalf ? 0.25 : 0.5;
    return {part * request.image->GetWidth(), part * request.image->GetHeight()};
}

} // namespace

error VmTaskDistortion::Execute(VmTile* tile, const VmRenderRequest* request)
{
    const VmDistortionTable& lens = tile->parameter->distortion;
    if (lens.Count() < 2) {
        tile->workRect.Deflate(GetMargin());
        return VmErrorNone;
    }

    auto area = tile->targetRect;
    area.Inflate(GetDownstreamMargin() + GetMargin());
    auto set = std::make_unique<VmPlanarSet>();
    if (const error result =
            set->Create(VmPlanarFormatRGB, area.GetWidth(), area.GetHeight(), VmContent::Undefined);
        result != VmErrorNone)
        return result;

    const auto centre = GetCentre(*request, area);
    const double* factors[] = {lens.red.data(), lens.green.data(), lens.blue.data()};
    const auto correct = [&](int from, int to) {
        VmPlanar row;
        if (row.Allocate(4 * VmDistortionRowLength(area.GetWidth()), 1, VmContent::Undefined) != VmErrorNone)
            throw std::bad_alloc();
        VmDistortionJob job{};
        for (int colour = 0; colour < 3; ++colour) {
            const VmPlanar& source = *tile->planarSet->GetPlanar(colour);
            VmPlanar& target = *set->GetPlanar(colour);
            job.source[colour] = source.buffer;
            job.sourceStride = source.stride / 2;
            job.sourceWidth = source.width;
            job.sourceHeight = source.height;
            job.target[colour] = target.GetRow(from);
            job.targetStride = target.stride / 2;
            job.factors[colour] = factors[colour];
        }
        job.sourceLeft = tile->setRect.left;
        job.sourceTop = tile->setRect.top;
        job.left = area.left;
        job.top = area.top + from;
        job.width = area.GetWidth();
        job.height = to - from + 1;
        job.centreX = centre.x;
        job.centreY = centre.y;
        job.count = lens.Count();
        job.fillScale = lens.fillScale;
        job.row = reinterpret_cast<double*>(row.buffer);
        VM_KERNEL(VmCorrectDistortion)(job);
    };
    constexpr int pieceRows = 64;
    VmForRows(0, area.GetHeight() - 1, pieceRows, correct);

    tile->SetPlanarSet(std::move(set), &area);
    tile->workRect = {0, 0, area.GetWidth() - 1, area.GetHeight() - 1};
    tile->workRect.Deflate(GetMargin());
    return VmErrorNone;
}

} // namespace quor_velmic
