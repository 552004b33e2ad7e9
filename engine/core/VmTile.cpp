#include "VmTile.h"

#include <utility>

namespace quor_velmic {

void VmTile::SetPlanarSet(std::unique_ptr<VmPlanarSet> set, const VmRectT<int>* rect)
{
    planarSet = std::move(set);
    if (rect)
        setRect = *rect;
}

void VmTile::ReleasePlanarSet()
{
    if (planarSet)
        planarSet->ReleasePlanes();
}

} // namespace quor_velmic
