#pragma once

#include "VmRectT.h"
#include "VmTask.h"

namespace quor_velmic {

class IVmImage;
class VmUserParameter;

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

// Where an area of the picture, as these settings develop it, lies on the raw plane. It holds nothing from
// beside that area, also where the lens bends its sides.
VmRectT<int> VmFindOnSensor(VmRectT<int> area, IVmImage& image, const VmUserParameter& settings);

} // namespace quor_velmic
