#pragma once

#include "VmUserParameter.h"

// All development settings that are one number.
inline constexpr int32_t quor_velmic::VmUserParameter::*singleSettings[] = {
    &quor_velmic::VmUserParameter::ColorModeByNum,
    &quor_velmic::VmUserParameter::WhiteBalanceMode,
    &quor_velmic::VmUserParameter::ColorTemperature,
    &quor_velmic::VmUserParameter::TemperatureAdjust,
    &quor_velmic::VmUserParameter::ColorRendering,
    &quor_velmic::VmUserParameter::Exposure,
    &quor_velmic::VmUserParameter::Saturation,
    &quor_velmic::VmUserParameter::Contrast,
    &quor_velmic::VmUserParameter::Hue,
    &quor_velmic::VmUserParameter::ApConGain,
    &quor_velmic::VmUserParameter::OverShoot,
    &quor_velmic::VmUserParameter::UnderShoot,
    &quor_velmic::VmUserParameter::Threshold,
    &quor_velmic::VmUserParameter::enableNR,
    &quor_velmic::VmUserParameter::nrGain,
    &quor_velmic::VmUserParameter::nrEdge,
    &quor_velmic::VmUserParameter::nrChroma,
    &quor_velmic::VmUserParameter::enableKVD,
    &quor_velmic::VmUserParameter::KVDAnkle,
    &quor_velmic::VmUserParameter::KVDShoulder,
    &quor_velmic::VmUserParameter::KVDShadowDetail,
    &quor_velmic::VmUserParameter::FlagHueTurnBlock,
    &quor_velmic::VmUserParameter::GrayPointX0,
    &quor_velmic::VmUserParameter::GrayPointY0,
    &quor_velmic::VmUserParameter::GrayPointX1,
    &quor_velmic::VmUserParameter::GrayPointY1,
    &quor_velmic::VmUserParameter::DistortionCorrection,
};
