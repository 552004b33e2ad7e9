#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Reduces the noise of the luminance, when more noise reduction is asked for than the camera would do.
class VmTaskYNR : public VmTask
{
public:
    explicit VmTaskYNR(const VmTransaction* transaction) : VmTask(transaction, VmStageId::YNR) {}

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

} // namespace quor_velmic
