#pragma once

#include "VmTask.h"

namespace quor_velmic {

// Gives every pixel the colour that the picture style, hue and saturation make of it.
class VmTask3DLut : public VmRowTask
{
public:
    explicit VmTask3DLut(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::Lut3D) {}

    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;
};

} // namespace quor_velmic
