#include "Property.h"
#include "VmRenderRequest.h"
#include "VmStage.h"
#include "VmUserParameter.h"

#include <gmock/gmock.h>

using namespace quor_velmic;
using Id = VmStageId;

namespace {

std::vector<Id> List(VmPipeline pipeline, const VmUserParameter& settings, const Property* property)
{
    std::vector<Id> ids;
    for (const VmStage* stage : VmListStages(pipeline, settings, property))
        ids.push_back(stage->id);
    return ids;
}

} // namespace

TEST(StageLists, HoldEveryStageWhenEverythingIsOn)
{
    VmUserParameter settings;
    settings.enableNR = 1;
    settings.ynrGain = 1;
    settings.enableKVD = 1;
    settings.DistortionCorrection = -1;
    settings.toneCurves[3].AddPoint({0.5, 0.5});
    settings.shadingCorrection.Set(80, 0, 10);
    Property property;
    property.m_distortionCount = 16;
    property.m_tag794A = 1;

    const std::vector<Id> full{Id::TileDiv, Id::RawNR,         Id::Demosaic,       Id::SSCS,
                               Id::Dex,     Id::Distortion,    Id::LinearMatrix,   Id::MainGamma,
                               Id::RGB2YCC, Id::ChromaSuppres, Id::Sharpness,      Id::YGamma,
                               Id::Lut3D,   Id::YNR,           Id::Effect,         Id::RGBConversion,
                               Id::CCNRYCC, Id::ToneCurve,     Id::ShadeCorrection};
    const std::vector<Id> half{Id::TileDivHalf, Id::RawNRHalf,      Id::DemosaicHalf,  Id::SSCS,
                               Id::DexHalf,     Id::Distortion,     Id::LinearMatrix,  Id::MainGamma,
                               Id::RGB2YCC,     Id::ChromaSuppres,  Id::Sharpness,     Id::YGamma,
                               Id::Lut3D,       Id::Effect,         Id::RGBConversion, Id::CCNRYCC,
                               Id::ToneCurve,   Id::ShadeCorrection};
    const std::vector<Id> rough{Id::TileDivRough,  Id::DemosaicRough, Id::SSCS,           Id::DexRough,
                                Id::Distortion,    Id::LinearMatrix,  Id::MainGamma,      Id::RGB2YCC,
                                Id::ChromaSuppres, Id::YGamma,        Id::Lut3D,          Id::Effect,
                                Id::RGBConversion, Id::ToneCurve,     Id::ShadeCorrection};
    for (const int monochromeOrSepia : {16, 17}) {
        property.m_styleMode = monochromeOrSepia;
        EXPECT_EQ(List(VmPipelineFull, settings, &property), full);
        EXPECT_EQ(List(VmPipelineHalf, settings, &property), half);
        EXPECT_EQ(List(VmPipelineRough, settings, &property), rough);
    }
    EXPECT_EQ(List(VmPipelineNonRAW, settings, nullptr),
              (std::vector{Id::TileDivNonRAW, Id::ToneCurve, Id::ShadeCorrection}));
}

TEST(StageLists, LeaveOutWhatTheSettingsDoNotNeed)
{
    VmUserParameter settings;
    Property property;
    property.m_distortionCount = 16;
    property.m_tag794A = 1;

    const std::vector<Id> full{Id::TileDiv,   Id::Demosaic, Id::SSCS,          Id::LinearMatrix,
                               Id::MainGamma, Id::RGB2YCC,  Id::ChromaSuppres, Id::Sharpness,
                               Id::YGamma,    Id::Lut3D,    Id::RGBConversion};
    const std::vector<Id> rough{Id::TileDivRough, Id::DemosaicRough, Id::SSCS,          Id::LinearMatrix,
                                Id::MainGamma,    Id::RGB2YCC,       Id::ChromaSuppres, Id::YGamma,
                                Id::Lut3D,        Id::RGBConversion};
    EXPECT_EQ(List(VmPipelineFull, settings, &property), full);
    EXPECT_EQ(List(VmPipelineRough, settings, &property), rough);
    EXPECT_EQ(List(VmPipelineNonRAW, settings, nullptr), std::vector{Id::TileDivNonRAW});
}
