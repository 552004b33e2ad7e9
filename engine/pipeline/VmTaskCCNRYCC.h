#pragma once

#include "VmChromaNoiseKernel.h"
#include "VmTask.h"

namespace quor_velmic {

// Reduces the noise of the colours.
class VmTaskCCNRYCC : public VmTask
{
public:
    explicit VmTaskCCNRYCC(const VmTransaction* transaction) : VmTask(transaction, VmStageId::CCNRYCC) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmChromaNoiseJob m_job{}; // without the planes
};

} // namespace quor_velmic
