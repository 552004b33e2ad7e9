#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Turns the colours of the camera into those of the picture.
class VmTaskLinearMatrix : public VmTask
{
public:
    explicit VmTaskLinearMatrix(const VmTransaction* transaction)
        : VmTask(transaction, VmStageId::LinearMatrix)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
