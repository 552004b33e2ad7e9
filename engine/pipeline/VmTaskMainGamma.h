#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Applies the camera's tone curve to R, G and B. From here on, samples are no longer linear.
class VmTaskMainGamma : public VmRowTask
{
public:
    explicit VmTaskMainGamma(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::MainGamma)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
