#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Corrects lens distortion and coloured fringes: each colour is looked up at its own distance from the
// centre. The tile division has cut out enough for that.
class VmTaskDistortion : public VmTask
{
public:
    explicit VmTaskDistortion(const VmTransaction* transaction) : VmTask(transaction, VmStageId::Distortion)
    {
    }

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

} // namespace quor_velmic
