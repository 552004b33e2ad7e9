#include "VmTaskCCNRYCC.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>

namespace quor_velmic {

namespace {

VmChromaNoiseJob MakeJob(const Property& property, int nrChroma)
{
    // 0 to 10
    const int strength = std::clamp(nrChroma, -100, 100) / 20 + 5;
    const auto unchanged = [strength](int share) {
        return share + (5 - strength) * (strength <= 4 ? (256 - share) / 5 : share / 5);
    };
    VmChromaNoiseJob job{};
    job.hasLargeBlocks = property.m_tag795E == 1;
    job.luminanceRange = property.m_tag794B < 0 ? 65535 : property.m_tag794B;
    job.luminanceGain = property.m_tag794C;
    job.luminanceOffset = property.m_tag794D;
    job.differences[0] = {property.m_tag794E, property.m_tag794F,
                          std::max(property.m_tag7952 / 5 * strength, 0), unchanged(property.m_tag7954)};
    job.differences[1] = {property.m_tag7950, property.m_tag7951,
                          std::max(property.m_tag7953 / 5 * strength, 0), unchanged(property.m_tag7955)};
    job.blue[0] = property.m_tag7959 & 127;
    job.blue[1] = property.m_tag795A & 127;
    job.red[0] = property.m_tag795B & 127;
    job.red[1] = property.m_tag795C & 127;
    job.kept = std::clamp<int>(property.m_tag795D, 0, 256);
    return job;
}

} // namespace

error VmTaskCCNRYCC::Prepare(const VmRenderRequest& request, const VmParameter* parameter)
{
    if (!parameter || !parameter->property || !request.parameter)
        return VmErrorFailed;
    m_job = MakeJob(*parameter->property, request.parameter->ccnrChroma);
    return VmErrorNone;
}

error VmTaskCCNRYCC::Execute(VmTile* tile, const VmRenderRequest*)
{
    const auto& area = tile->workRect;
    auto rect = area;
    rect.Deflate(GetMargin());
    if (rect.IsEmpty())
        return VmErrorInvalid;

    VmChromaNoiseJob job = m_job;
    job.width = area.GetWidth();
    job.height = area.GetHeight();
    for (int i = 0; i < 3; ++i) {
        VmPlanar& plane = *tile->planarSet->GetPlanar(i);
        job.rgb[i] = reinterpret_cast<int16_t*>(plane.GetRow(area.top)) + area.left;
        job.stride = plane.stride / 2;
    }
    VmPlanar memory;
    if (memory.Allocate(VmChromaNoiseSamples(job.width, job.height), 1, VmContent::Undefined) != VmErrorNone)
        return VmErrorNoMemory;
    job.memory = memory.buffer;
    VM_KERNEL(VmReduceChromaNoise)(job);
    tile->workRect = rect;
    return VmErrorNone;
}

} // namespace quor_velmic
