#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Gives R, G and B their tones: from here on samples follow the eye, not the light.
class VmTaskMainGamma : public VmRowTask
{
public:
    explicit VmTaskMainGamma(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::MainGamma)
    {
    }

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
