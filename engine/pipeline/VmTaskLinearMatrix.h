#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Turns the colours of the camera into those of the picture.
class VmTaskLinearMatrix : public VmRowTask
{
public:
    explicit VmTaskLinearMatrix(const VmTransaction* transaction)
        : VmRowTask(transaction, VmStageId::LinearMatrix)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
