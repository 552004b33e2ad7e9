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

// Returns where an area of the developed picture lies on the raw plane. Where the lens bends the area's
// sides, the result is a little smaller, so that it holds nothing from beside the area.
VmRectT<int> VmFindOnSensor(VmRectT<int> area, IVmImage& image, const VmUserParameter& settings);

} // namespace quor_velmic
