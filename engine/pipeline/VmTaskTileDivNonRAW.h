#pragma once

#include "VmTask.h"

namespace quor_velmic {

// The first stage for JPEG and TIFF: takes the pixels over into the engine's own colours.
class VmTaskTileDivNonRAW : public VmTask
{
public:
    explicit VmTaskTileDivNonRAW(const VmTransaction* transaction)
        : VmTask(transaction, VmStageId::TileDivNonRAW)
    {
    }

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

} // namespace quor_velmic
