#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "VmColorMode.h"
#include "VmShadingCorrection.h"
#include "VmToneCurve.h"

namespace quor_velmic {

// The development settings of one version of an image: what the user can change. A plain value; the engine
// works on its own copy.
class VmUserParameter
{
public:
    void SetDefaults();
    // The settings that the camera's own version of an image starts from.
    void SetAsShotDefaults();

    bool IsDistortionCorrectionOn() const { return DistortionCorrection == -1 || DistortionCorrection == 1; }
    bool HasIdentityToneCurves() const;

    std::array<VmToneCurve, 4> toneCurves; // R, G, B, and Y, which is applied before the other three
    VmShadingCorrection shadingCorrection;

    // To be saved, a setting needs a tag in StoredVersions.h, for raw files, and its name among the keys in
    // XpDevelopmentParameters.cpp, for saved settings.
    int32_t ColorModeByNum = 0; // VmColorMode
    int32_t EffectMode = 0;
    int32_t WhiteBalanceMode = 0; // 1 camera, 2 colour temperature, 3 grey point, 4 to 13 presets
    int32_t ColorTemperature = 6000;
    int32_t TemperatureAdjust = 0;
    int32_t ColorRendering = 0;
    int32_t Exposure = 0; // 300 = one stop
    int32_t Saturation = 0;
    int32_t Contrast = 0;
    int32_t Hue = 0;
    int32_t ApConGain = 0; // sharpness
    int32_t OverShoot = 0;
    int32_t UnderShoot = 0;
    int32_t Threshold = 0;
    int32_t enableNR = 0; // on when 1
    int32_t nrGain = 0;
    int32_t nrEdge = 0;
    int32_t nrChroma = 0;
    // The next four are working values of the noise reduction and are never saved.
    int32_t ccnrChroma = 0;
    int32_t ynrGain = 0;
    int32_t ynrMode = 1;
    int32_t ynrThreshold = 8191;
    int32_t enableKVD = 0; // dynamic-range adjustment: 0 off, 1 automatic, 2 manual
    int32_t KVDAnkle = 0;
    int32_t KVDShoulder = 50;
    int32_t KVDShadowDetail = 50;
    int32_t FlagHueTurnBlock = 1; // 0 standard, 1 advanced colour reproduction
    int32_t GrayPointX0 = 0;      // the picked grey area on the raw plane, inclusive
    int32_t GrayPointY0 = 0;
    int32_t GrayPointX1 = 0;
    int32_t GrayPointY1 = 0;
    int32_t DistortionCorrection = 0; // -1 and 1 on, 2 off, 0 the image has no lens data

    // Files hold at most 19 characters of each.
    std::string name;
    std::string date; // "2011:02:03 09:05:07"
};

} // namespace quor_velmic
