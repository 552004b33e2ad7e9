#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Applies the contrast to the luminance.
class VmTaskYGamma : public VmRowTask
{
public:
    explicit VmTaskYGamma(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::YGamma) {}

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
