#pragma once

#include "VmTask.h"

namespace quor_velmic {

// The first stage cuts out of a raw picture what a tile and all its later stages need. There is one for
// each size of the result; each has its own coordinates.

// Full size: the mosaic as it is stored, in coordinates of the raw plane. Samples outside that
// plane repeat the nearest one of their colour.
class VmTaskTileDiv : public VmTask
{
public:
    explicit VmTaskTileDiv(const VmTransaction* transaction) : VmTask(transaction, VmStageId::TileDiv) {}

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

// Half size: each cell of the mosaic is one pixel; the first one holds the crop's corner.
class VmTaskTileDivHalf : public VmTask
{
public:
    explicit VmTaskTileDivHalf(const VmTransaction* transaction) : VmTask(transaction, VmStageId::TileDivHalf)
    {
    }

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

// Eighth size: each pixel averages 16 samples of each colour from 8 x 8.
class VmTaskTileDivRough : public VmTask
{
public:
    explicit VmTaskTileDivRough(const VmTransaction* transaction)
        : VmTask(transaction, VmStageId::TileDivRough)
    {
    }

    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;
};

} // namespace quor_velmic
