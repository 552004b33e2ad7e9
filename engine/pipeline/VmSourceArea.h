#pragma once

#include "VmRectT.h"

namespace quor_velmic {

struct VmDistortionTable;
class VmPlanar;

// The part of a mosaic that a tile needs: `target` with the margins of all later stages, and with every
// pixel that the distortion correction will look up, in whole cells. `lens` is null when the correction
// is off.
VmRectT<int> VmGetSourceArea(const VmRectT<int>& target, int margin, VmSizeT<int> image,
                             const VmDistortionTable* lens);

// Copies an area of a mosaic into one of the area's size. Samples outside the source repeat the nearest one
// of their colour.
void VmCutMosaic(const VmPlanar& source, const VmRectT<int>& area, VmPlanar& mosaic);

} // namespace quor_velmic
