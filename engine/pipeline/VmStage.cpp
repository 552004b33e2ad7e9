#include "VmStage.h"

#include "Property.h"
#include "VmPlanarSet.h"
#include "VmRenderRequest.h"
#include "VmTask.h"
#include "VmTask3DLut.h"
#include "VmTaskCCNRYCC.h"
#include "VmTaskChromaSuppres.h"
#include "VmTaskDemosaic.h"
#include "VmTaskDex.h"
#include "VmTaskDistortion.h"
#include "VmTaskEffect.h"
#include "VmTaskLinearMatrix.h"
#include "VmTaskMainGamma.h"
#include "VmTaskRGB2YCC.h"
#include "VmTaskRGBConversion.h"
#include "VmTaskRawNR.h"
#include "VmTaskSSCS.h"
#include "VmTaskShadeCorrection.h"
#include "VmTaskSharpness.h"
#include "VmTaskTileDiv.h"
#include "VmTaskTileDivNonRAW.h"
#include "VmTaskToneCurve.h"
#include "VmTaskYGamma.h"
#include "VmTaskYNR.h"
#include "VmUserParameter.h"

#include <algorithm>

namespace quor_velmic {

namespace {

bool Always(const VmUserParameter&, const Property*)
{
    return true;
}

bool NoiseReduction(const VmUserParameter& settings, const Property*)
{
    return settings.enableNR == 1;
}

bool LuminanceNoise(const VmUserParameter& settings, const Property*)
{
    return settings.enableNR == 1 && settings.ynrGain > 0;
}

bool ChromaNoise(const VmUserParameter& settings, const Property* property)
{
    return settings.enableNR == 1 && property->m_tag794A != 0;
}

bool Adjustment(const VmUserParameter& settings, const Property*)
{
    return settings.enableKVD != 0;
}

bool LensData(const VmUserParameter& settings, const Property* property)
{
    return settings.IsDistortionCorrectionOn() && property->m_distortionCount != 0;
}

bool SepiaOrMonochrome(const VmUserParameter&, const Property* property)
{
    return property->m_styleMode == VmColorModeSepia || property->m_styleMode == VmColorModeBW;
}

bool ToneCurves(const VmUserParameter& settings, const Property*)
{
    return !settings.HasIdentityToneCurves();
}

bool Shading(const VmUserParameter& settings, const Property*)
{
    int radius = 0;
    int centralStrength = 0;
    int peripheralStrength = 0;
    settings.shadingCorrection.Get(&radius, &centralStrength, &peripheralStrength);
    return centralStrength != 0 || peripheralStrength != 0;
}

template <class Stage>
std::unique_ptr<VmTask> Make(const VmTransaction* transaction)
{
    return std::make_unique<Stage>(transaction);
}

constexpr auto none = VmPlanarFormatNone;
constexpr auto mosaic = VmPlanarFormatMosaic;
constexpr auto rgb = VmPlanarFormatRGB;
constexpr auto ycc = VmPlanarFormatYCC;

constexpr int full = VmPipelineFull;
constexpr int half = VmPipelineHalf;
constexpr int rough = VmPipelineRough;
constexpr int raw = full | half | rough;
constexpr int nonRAW = VmPipelineNonRAW;

using Id = VmStageId;

// A tile runs through its stages in this order.
// clang-format off
constexpr VmStage stages[] = {
    // stage           margin  needs   leaves  pipelines     when               class
    {Id::TileDiv,           0, none,   mosaic, full,         Always,            Make<VmTaskTileDiv>},
    {Id::TileDivHalf,       0, none,   rgb,    half,         Always,            Make<VmTaskTileDivHalf>},
    {Id::TileDivRough,      0, none,   rgb,    rough,        Always,            Make<VmTaskTileDivRough>},
    {Id::TileDivNonRAW,     0, none,   rgb,    nonRAW,       Always,            Make<VmTaskTileDivNonRAW>},
    {Id::RawNR,            16, mosaic, mosaic, full,         NoiseReduction,    Make<VmTaskRawNR>},
    {Id::RawNRHalf,         2, rgb,    rgb,    half,         Always,            Make<VmTaskRawNRHalf>},
    {Id::Demosaic,         16, mosaic, rgb,    full,         Always,            Make<VmTaskDemosaic>},
    {Id::DemosaicHalf,      0, rgb,    rgb,    half,         Always,            Make<VmTaskDemosaicHalf>},
    {Id::DemosaicRough,     0, rgb,    rgb,    rough,        Always,            Make<VmTaskDemosaicRough>},
    {Id::SSCS,              0, rgb,    rgb,    raw,          Always,            Make<VmTaskSSCS>},
    {Id::Dex,               2, rgb,    rgb,    full,         Adjustment,        Make<VmTaskDex>},
    {Id::DexHalf,           2, rgb,    rgb,    half,         Adjustment,        Make<VmTaskDexHalf>},
    {Id::DexRough,          1, rgb,    rgb,    rough,        Adjustment,        Make<VmTaskDexRough>},
    {Id::Distortion,        2, rgb,    rgb,    raw,          LensData,          Make<VmTaskDistortion>},
    {Id::LinearMatrix,      0, rgb,    rgb,    raw,          Always,            Make<VmTaskLinearMatrix>},
    {Id::MainGamma,         0, rgb,    rgb,    raw,          Always,            Make<VmTaskMainGamma>},
    {Id::RGB2YCC,           0, rgb,    ycc,    raw,          Always,            Make<VmTaskRGB2YCC>},
    {Id::ChromaSuppres,     0, ycc,    ycc,    raw,          Always,            Make<VmTaskChromaSuppres>},
    {Id::Sharpness,         2, ycc,    ycc,    full | half,  Always,            Make<VmTaskSharpness>},
    {Id::YGamma,            0, ycc,    ycc,    raw,          Always,            Make<VmTaskYGamma>},
    {Id::Lut3D,             0, ycc,    ycc,    raw,          Always,            Make<VmTask3DLut>},
    {Id::YNR,               8, ycc,    ycc,    full,         LuminanceNoise,    Make<VmTaskYNR>},
    {Id::Effect,            0, ycc,    ycc,    raw,          SepiaOrMonochrome, Make<VmTaskEffect>},
    {Id::RGBConversion,     0, ycc,    rgb,    raw,          Always,            Make<VmTaskRGBConversion>},
    {Id::CCNRYCC,           8, rgb,    rgb,    full | half,  ChromaNoise,       Make<VmTaskCCNRYCC>},
    {Id::ToneCurve,         0, rgb,    rgb,    raw | nonRAW, ToneCurves,        Make<VmTaskToneCurve>},
    {Id::ShadeCorrection,   0, rgb,    rgb,    raw | nonRAW, Shading,           Make<VmTaskShadeCorrection>},
};
// clang-format on

} // namespace

const VmStage& VmGetStage(VmStageId id)
{
    return *std::ranges::find(stages, id, &VmStage::id);
}

std::optional<VmPipeline> VmChoosePipeline(const VmRenderRequest& request)
{
    constexpr VmPipeline rawPipelines[] = {VmPipelineFull, VmPipelineRough, VmPipelineHalf, VmPipelineFull};
    const uint32_t mode = request.GetMode();
    if (mode < VmRenderModeArea || mode > VmRenderModeFull)
        return {};
    switch (request.GetImageType()) {
    case VmImageTypePNX:
        return rawPipelines[mode - VmRenderModeArea];
    case VmImageTypeJPEG:
    case VmImageTypeTIFF:
        return VmPipelineNonRAW;
    }
    return {};
}

std::vector<const VmStage*> VmListStages(VmPipeline pipeline, const VmUserParameter& settings,
                                         const Property* property)
{
    std::vector<const VmStage*> list;
    for (const auto& stage : stages) {
        if ((stage.pipelines & pipeline) && stage.isNeeded(settings, property))
            list.push_back(&stage);
    }
    return list;
}

} // namespace quor_velmic
