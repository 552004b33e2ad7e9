#pragma once

#include "VmSharpnessKernel.h"
#include "VmTask.h"

namespace quor_velmic {

// Makes edges steeper.
class VmTaskSharpness : public VmTask
{
public:
    explicit VmTaskSharpness(const VmTransaction* transaction) : VmTask(transaction, VmStageId::Sharpness) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmSharpness m_sharpness{};
};

} // namespace quor_velmic
