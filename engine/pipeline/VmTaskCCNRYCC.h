#pragma once

#include "VmChromaNoiseKernel.h"
#include "VmTask.h"

namespace quor_velmic {

struct Property;

// Reduces the noise of the colours.
class VmTaskCCNRYCC : public VmTask
{
public:
    explicit VmTaskCCNRYCC(const VmTransaction* transaction) : VmTask(transaction, VmStageId::CCNRYCC) {}

    // What the filter does with a picture; the place and the size of the planes are still to be filled in.
    static VmChromaNoiseJob MakeJob(const Property& property, int nrChroma);

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmChromaNoiseJob m_job{};
};

} // namespace quor_velmic
