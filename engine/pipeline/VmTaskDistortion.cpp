#include "VmTaskDistortion.h"

#include "IVmImage.h"
#include "Property.h"
#include "VmDistortionKernel.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <cmath>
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

VmDistortionJob MakeJob(const VmDistortionTable& lens, VmPointT<double> centre)
{
    VmDistortionJob job{};
    job.factors[0] = lens.red.data();
    job.factors[1] = lens.green.data();
    job.factors[2] = lens.blue.data();
    job.count = lens.Count();
    job.fillScale = lens.fillScale;
    job.centreX = centre.x;
    job.centreY = centre.y;
    return job;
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

    const VmDistortionJob lensJob = MakeJob(lens, GetCentre(*request, area));
    const auto correct = [&](int from, int to) {
        VmPlanar row;
        if (row.Allocate(4 * VmDistortionRowLength(area.GetWidth()), 1, VmContent::Undefined) != VmErrorNone)
            throw std::bad_alloc();
        VmDistortionJob job = lensJob;
        for (int colour = 0; colour < 3; ++colour) {
            const VmPlanar& source = *tile->planarSet->GetPlanar(colour);
            VmPlanar& target = *set->GetPlanar(colour);
            job.source[colour] = source.buffer;
            job.sourceStride = source.stride / 2;
            job.sourceWidth = source.width;
            job.sourceHeight = source.height;
            job.target[colour] = target.GetRow(from);
            job.targetStride = target.stride / 2;
        }
        job.sourceLeft = tile->setRect.left;
        job.sourceTop = tile->setRect.top;
        job.left = area.left;
        job.top = area.top + from;
        job.width = area.GetWidth();
        job.height = to - from + 1;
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

VmRectT<int> VmFindOnSensor(VmRectT<int> area, IVmImage& image, const VmUserParameter& settings)
{
    const VmRectT<int> crop = image.GetCropRect();
    area.OffsetRect(crop.left, crop.top);
    // All styles of a picture have the same lens.
    const Property* property = image.GetProperty(settings.ColorModeByNum);
    if (!property)
        property = image.GetProperty(image.GetDefaultColorMode());
    if (!property || !settings.IsDistortionCorrectionOn())
        return area;
    const VmDistortionTable lens = VmDistortionTable::Make(*property, image);
    if (lens.Count() < 2)
        return area;

    VmRenderRequest request;
    request.image = &image;
    request.requestWord = VmRenderModeFull;
    const VmDistortionJob job = MakeJob(lens, GetCentre(request, area));
    const auto find = [&job](int x, int y) {
        constexpr int green = 1;
        return VM_KERNEL(VmFindDistorted)(job, green, x, y);
    };
    const auto middle = find(area.GetCenterX(), area.GetCenterY());
    double left = 0, top = 0, right = image.GetWidth() - 1, bottom = image.GetHeight() - 1;
    for (int y = area.top; y <= area.bottom; ++y) {
        left = std::max(left, find(area.left, y).x);
        right = std::min(right, find(area.right, y).x);
    }
    for (int x = area.left; x <= area.right; ++x) {
        top = std::max(top, find(x, area.top).y);
        bottom = std::min(bottom, find(x, area.bottom).y);
    }
    // A thin area can be bent so much that only its middle is left.
    const auto round = [](double place) { return static_cast<int>(std::lround(place)); };
    return {round(std::min(left, middle.x)), round(std::min(top, middle.y)), round(std::max(right, middle.x)),
            round(std::max(bottom, middle.y))};
}

} // namespace quor_velmic
