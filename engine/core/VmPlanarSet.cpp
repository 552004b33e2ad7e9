#include "VmPlanarSet.h"

#include <algorithm>

namespace quor_velmic {

namespace {

constexpr int planeCounts[] = {1, 3, 4, 3, 3};

bool IsFormat(int format)
{
    return format >= 0 && format < static_cast<int>(std::size(planeCounts));
}

} // namespace

void VmPlanarSet::SetPlanar(int i, std::unique_ptr<VmPlanar> plane)
{
    if (IsIndex(i))
        planes[i] = std::move(plane);
}

void VmPlanarSet::SetFormat(int newFormat)
{
    if (!IsFormat(newFormat))
        return;
    format = newFormat;
    planeCount = planeCounts[newFormat];
}

void VmPlanarSet::ReleasePlanes()
{
    for (auto& plane : planes)
        plane.reset();
    format = VmPlanarFormatNone;
    planeCount = 0;
}

error VmPlanarSet::Create(int newFormat, int width, int height, VmContent content)
{
    if (!IsFormat(newFormat))
        return VmErrorFailed;
    for (int i = 0; i < planeCounts[newFormat]; ++i) {
        planes[i] = std::make_unique<VmPlanar>();
        if (planes[i]->Allocate(width, height, content) != VmErrorNone)
            return VmErrorInvalid;
    }
    std::fill(planes.begin() + planeCounts[newFormat], planes.end(), nullptr);
    SetFormat(newFormat);
    return VmErrorNone;
}

error VmPlanarSet::CreateLike(const VmPlanarSet* other, VmContent content)
{
    if (!other || !other->planes[0])
        return VmErrorInvalid;
    return Create(other->format, other->planes[0]->width, other->planes[0]->height, content);
}

bool VmPlanarSet::Holds(int wantedFormat) const
{
    return format == wantedFormat && std::all_of(planes.begin(), planes.begin() + planeCount,
                                                 [](const auto& plane) { return plane && plane->IsValid(); });
}

} // namespace quor_velmic
