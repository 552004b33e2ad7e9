#include "VmStage.h"

#include "VmPlanarSet.h"

namespace quor_velmic {

namespace {

constexpr auto none = VmPlanarFormatNone;
constexpr auto mosaic = VmPlanarFormatMosaic;
constexpr auto rgb = VmPlanarFormatRGB;
constexpr auto ycc = VmPlanarFormatYCC;

constexpr VmStage stages[] = {
    // stage                  margin  work       needs   leaves
    {VmStageId::TileDiv, 0, VmWork::Tile, none, mosaic},
    {VmStageId::TileDivHalf, 0, VmWork::Tile, none, rgb},
    {VmStageId::TileDivRough, 0, VmWork::Tile, none, rgb},
    {VmStageId::TileDivNonRAW, 0, VmWork::Tile, none, rgb},
    {VmStageId::RawNR, 16, VmWork::Tile, mosaic, mosaic},
    {VmStageId::RawNRHalf, 2, VmWork::Tile, rgb, rgb},
    {VmStageId::Demosaic, 16, VmWork::Tile, mosaic, rgb},
    {VmStageId::DemosaicHalf, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::DemosaicRough, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::Dex, 2, VmWork::Tile, rgb, rgb},
    {VmStageId::DexHalf, 2, VmWork::Tile, rgb, rgb},
    {VmStageId::DexRough, 1, VmWork::Tile, rgb, rgb},
    {VmStageId::Distortion, 2, VmWork::Tile, rgb, rgb},
    {VmStageId::SSCS, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::LinearMatrix, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::MainGamma, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::RGB2YCC, 0, VmWork::Rows, rgb, ycc},
    {VmStageId::ChromaSuppres, 0, VmWork::Rows, ycc, ycc},
    {VmStageId::Sharpness, 2, VmWork::Tile, ycc, ycc},
    {VmStageId::YGamma, 0, VmWork::Rows, ycc, ycc},
    {VmStageId::Lut3D, 0, VmWork::Rows, ycc, ycc},
    {VmStageId::YNR, 8, VmWork::Tile, ycc, ycc},
    {VmStageId::Effect, 0, VmWork::Rows, ycc, ycc},
    {VmStageId::RGBConversion, 0, VmWork::Rows, ycc, rgb},
    {VmStageId::CCNRYCC, 8, VmWork::Tile, rgb, rgb},
    {VmStageId::ToneCurve, 0, VmWork::Rows, rgb, rgb},
    {VmStageId::ShadeCorrection, 0, VmWork::Rows, rgb, rgb},
};

} // namespace

const VmStage& VmGetStage(VmStageId id)
{
    return stages[static_cast<int>(id)];
}

} // namespace quor_velmic
