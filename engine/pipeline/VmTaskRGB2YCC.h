#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Takes luminance and colour apart, for the stages that change one of them.
class VmTaskRGB2YCC : public VmRowTask
{
public:
    explicit VmTaskRGB2YCC(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::RGB2YCC) {}

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
