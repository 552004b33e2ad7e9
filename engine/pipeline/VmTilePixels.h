#pragma once

#include "VmPixelRow.h"
#include "VmTile.h"

namespace quor_velmic {

// Row y of the tile's three planes, over the columns of its workRect.
inline VmPixelRow GetPixels(const VmTile& tile, int y)
{
    const auto at = [&](int plane) {
        return tile.planarSet->GetPlanar(plane)->GetRow(y) + tile.workRect.left;
    };
    return {{at(0), at(1), at(2)}, tile.workRect.GetWidth()};
}

} // namespace quor_velmic
