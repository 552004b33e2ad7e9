#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Lightens the corners that the lens has darkened.
class VmTaskShadeCorrection : public VmRowTask
{
public:
    explicit VmTaskShadeCorrection(const VmTransaction* transaction)
        : VmRowTask(transaction, VmStageId::ShadeCorrection)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
