#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace quor_velmic {

struct Property;
struct VmRenderRequest;
class VmTask;
class VmTransaction;
class VmUserParameter;

// The stages in the order in which a tile runs through them. They are named like their classes, but Lut3D is
// VmTask3DLut.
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
    SSCS,
    Dex,
    DexHalf,
    DexRough,
    Distortion,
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

enum VmPipeline : uint8_t
{
    VmPipelineFull = 1, // raw files at full resolution
    VmPipelineHalf = 2,
    VmPipelineRough = 4,
    VmPipelineNonRAW = 8, // JPEG and TIFF
};

struct VmStage
{
    VmStageId id;
    int margin;        // pixels that the stage consumes on each side of its input
    int needs;         // VmPlanarFormat of the planes it reads; none for the stages that cut the tile
    int leaves;        // VmPlanarFormat of the planes it leaves
    uint8_t pipelines; // in which it can take part
    // Whether these settings need it. The property is null for JPEG and TIFF.
    bool (*isNeeded)(const VmUserParameter& settings, const Property* property);
    std::unique_ptr<VmTask> (*make)(const VmTransaction* transaction);
};

const VmStage& VmGetStage(VmStageId id);

// Empty for an image type or a mode that does not exist.
std::optional<VmPipeline> VmChoosePipeline(const VmRenderRequest& request);
std::vector<const VmStage*> VmListStages(VmPipeline pipeline, const VmUserParameter& settings,
                                         const Property* property);

} // namespace quor_velmic
