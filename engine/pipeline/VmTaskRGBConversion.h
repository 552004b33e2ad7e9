#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Joins luminance and colour differences to R, G and B.
class VmTaskRGBConversion : public VmRowTask
{
public:
    explicit VmTaskRGBConversion(const VmTransaction* transaction)
        : VmRowTask(transaction, VmStageId::RGBConversion)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
