#pragma once

#include <cstdint>

namespace quor_velmic {

// The stages, named like their classes, in the order in which a tile runs through them.
enum class VmStageId : uint8_t
{
    TileDiv,
    TileDivHalf,
    TileDivRough,
    TileDivNonRAW,
    RawNR,
    RawNRHalf,
    Demosaic,
    DemosaicHalf,
    DemosaicRough,
    Dex,
    DexHalf,
    DexRough,
    Distortion,
    SSCS,
    LinearMatrix,
    MainGamma,
    RGB2YCC,
    ChromaSuppres,
    Sharpness,
    YGamma,
    Lut3D,
    YNR,
    Effect,
    RGBConversion,
    CCNRYCC,
    ToneCurve,
    ShadeCorrection,
};

enum class VmWork : uint8_t
{
    Tile, // Execute sees the whole tile and may need the pixels around each pixel
    Rows, // ExecuteRows computes each pixel in place from itself alone, any rows in any order
};

struct VmStage
{
    VmStageId id;
    int margin; // pixels that the stage consumes on each side of its input
    VmWork work;
    int needs;  // VmPlanarFormat of the planes it reads; none for the stages that cut the tile
    int leaves; // VmPlanarFormat of the planes it leaves
};

const VmStage& VmGetStage(VmStageId id);

} // namespace quor_velmic
