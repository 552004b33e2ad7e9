#pragma once

#include "VmPlanarSet.h"
#include "VmRectT.h"

#include <memory>

namespace quor_velmic {

class VmParameter;

// One part of the picture on its way through the stages. One executor at a time runs them; others may help
// it with the rows.
class VmTile
{
public:
    VmTile() = default;
    VmTile(const VmRectT<int>& target, const VmPlanar* sourcePlanar, const VmParameter* preparedTables)
        : source(sourcePlanar), targetRect(target), parameter(preparedTables)
    {
    }

    // Takes over the planes that a stage has made. `rect` is the area of the image that they cover; null
    // when it is still the same.
    void SetPlanarSet(std::unique_ptr<VmPlanarSet> set, const VmRectT<int>* rect);
    void ReleasePlanarSet();

    const VmPlanar* source = nullptr; // the image's own samples
    std::unique_ptr<VmPlanarSet> planarSet;
    VmRectT<int> setRect;    // what planarSet covers, in pixels of the (possibly reduced) image
    VmRectT<int> workRect;   // the part of planarSet with valid pixels: each stage takes its margin off
    VmRectT<int> targetRect; // the tile's own area, in pixels of the (possibly reduced) image
    const VmParameter* parameter = nullptr; // null for JPEG and TIFF
};

} // namespace quor_velmic
