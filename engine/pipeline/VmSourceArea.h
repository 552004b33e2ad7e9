#pragma once

#include "VmRectT.h"

namespace quor_velmic {

struct VmDistortionTable;

// The part of a mosaic that a tile needs: `target` with the margins of all later stages, and with every
// pixel that the distortion correction will look up, in whole cells. `lens` is null when the correction
// is off.
VmRectT<int> VmGetSourceArea(const VmRectT<int>& target, int margin, VmSizeT<int> image,
                             const VmDistortionTable* lens);

} // namespace quor_velmic
