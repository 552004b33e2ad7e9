#include "XpDevelopmentParameters.h"

#include "XpSingleLock.h"

#include <algorithm>
#include <cmath>
#include <utility>

using quor_velmic::VmCurvePoint;
using quor_velmic::VmToneCurve;
using quor_velmic::VmUserParameter;

namespace {

struct Key
{
    const char* name;
    int32_t VmUserParameter::*setting;
    int32_t lowest = -100;
    int32_t highest = 100;
};

// Settings that are stored as single numbers, with their ranges. Any picture style is allowed: pictures that
// lack it keep their own. "EffectMode" is written, too, but never read, since the program offers no effects.
constexpr Key keys[] = {
    {"ColorModeByNum", &VmUserParameter::ColorModeByNum, INT32_MIN, INT32_MAX},
    {"WhiteBalanceMode", &VmUserParameter::WhiteBalanceMode, 1, 13},
    {"ColorTemperature", &VmUserParameter::ColorTemperature, 2100, 9900},
    {"TemperatureAdjust", &VmUserParameter::TemperatureAdjust, -1000, 1000},
    {"ColorRendering", &VmUserParameter::ColorRendering},
    {"Saturation", &VmUserParameter::Saturation},
    {"Contrast", &VmUserParameter::Contrast},
    {"Exposure", &VmUserParameter::Exposure, -600, 600},
    {"Hue", &VmUserParameter::Hue},
    {"ApConGain", &VmUserParameter::ApConGain},
    {"OverShoot", &VmUserParameter::OverShoot},
    {"UnderShoot", &VmUserParameter::UnderShoot},
    {"Threshold", &VmUserParameter::Threshold},
    {"enableNR", &VmUserParameter::enableNR, 0, 1},
    {"nrGain", &VmUserParameter::nrGain},
    {"nrEdge", &VmUserParameter::nrEdge},
    {"nrChroma", &VmUserParameter::nrChroma},
    {"enableKVD", &VmUserParameter::enableKVD, 0, 2},
    {"KVDAnkle", &VmUserParameter::KVDAnkle, 0},
    {"KVDShoulder", &VmUserParameter::KVDShoulder, 0},
    {"FlagHueTurnBlock", &VmUserParameter::FlagHueTurnBlock, 0, 1},
    {"GrayPointX0", &VmUserParameter::GrayPointX0, 0, 65535},
    {"GrayPointY0", &VmUserParameter::GrayPointY0, 0, 65535},
    {"GrayPointX1", &VmUserParameter::GrayPointX1, 0, 65535},
    {"GrayPointY1", &VmUserParameter::GrayPointY1, 0, 65535},
};

constexpr const char* curveKeys[] = {"ToneCurve_R", "ToneCurve_G", "ToneCurve_B", "ToneCurve_Y"};

XpString GetPointKey(int index)
{
    XpString key;
    key.Format("ControlPoint%d", index);
    return key;
}

// Whether the distortion correction can be switched on (1) and off (2). It can't without lens data (0), and
// when it is always on (-1).
bool HasLensData(const VmUserParameter& block)
{
    return block.DistortionCorrection == 1 || block.DistortionCorrection == 2;
}

bool IsInUnitRange(double value)
{
    return value >= 0 && value <= 1; // false for NaN, too
}

} // namespace

XpDevelopmentParameters::XpDevelopmentParameters()
{
    m_content.block.ColorModeByNum = quor_velmic::VmColorModeStandard;
}

XpDevelopmentParameters::XpDevelopmentParameters(const XpDevelopmentParameters& other)
    : m_content(other.GetContent())
{
}

XpDevelopmentParameters& XpDevelopmentParameters::operator=(const XpDevelopmentParameters& other)
{
    Content content = other.GetContent(); // never two locks at once
    const XpSingleLock lock(&m_adjusterLock);
    std::swap(m_content, content);
    return *this;
}

XpDevelopmentParameters::Content XpDevelopmentParameters::GetContent() const
{
    const XpSingleLock lock(&m_adjusterLock);
    return m_content;
}

XpString XpDevelopmentParameters::GetName() const
{
    const XpSingleLock lock(&m_adjusterLock);
    return m_content.name;
}

void XpDevelopmentParameters::SetName(const XpString& name)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.name = name;
}

void XpDevelopmentParameters::Set(const VmUserParameter& block, int kvdModeAsShot, int kvdShadowAsShot,
                                  int kvdHiliteAsShot, int kvdShadowDetailAsShot)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.block = block;
    m_content.kvdModeAsShot = kvdModeAsShot;
    m_content.kvdShadowAsShot = kvdShadowAsShot;
    m_content.kvdHiliteAsShot = kvdHiliteAsShot;
    m_content.kvdShadowDetailAsShot = kvdShadowDetailAsShot;
}

void XpDevelopmentParameters::CopyAdjustments(const XpDevelopmentParameters& other)
{
    VmUserParameter block = other.GetContent().block;
    const XpSingleLock lock(&m_adjusterLock);
    if (!HasLensData(m_content.block) || !HasLensData(block))
        block.DistortionCorrection = m_content.block.DistortionCorrection;
    // These are the version's own.
    block.name = m_content.block.name;
    block.date = m_content.block.date;
    m_content.block = std::move(block);
}

void XpDevelopmentParameters::SetToneCurve(int channel, const VmToneCurve& curve)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.block.toneCurves[channel] = curve;
}

int XpDevelopmentParameters::GetColorModeByNum() const
{
    const int mode = GetSetting(&Block::ColorModeByNum);
    return mode >= -1 && mode <= 30 ? mode : 0;
}

void XpDevelopmentParameters::SetColorModeByNum(int mode)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.block.ColorModeByNum = mode;
}

void XpDevelopmentParameters::GetPeripheralIllumination(int* centralRadius, int* centralStrength,
                                                        int* peripheralStrength) const
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.block.shadingCorrection.Get(centralRadius, centralStrength, peripheralStrength);
}

void XpDevelopmentParameters::SetPeripheralIllumination(int centralRadius, int centralStrength,
                                                        int peripheralStrength)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.block.shadingCorrection.Set(centralRadius, centralStrength, peripheralStrength);
}

int XpDevelopmentParameters::GetDistortionCorrection() const
{
    return GetSetting(&Block::DistortionCorrection);
}

void XpDevelopmentParameters::AddColorMode(int mode, XpColorSpace colorSpace)
{
    const XpSingleLock lock(&m_adjusterLock);
    m_content.colorModes.push_back({mode, colorSpace});
}

XpColorSpace XpDevelopmentParameters::FindColorModeValue(int mode) const
{
    const XpSingleLock lock(&m_adjusterLock);
    const auto found = std::ranges::find(m_content.colorModes, mode, &ColorModeData::mode);
    return found == m_content.colorModes.end() ? XpColorSpaceUnknown : found->colorSpace;
}

std::vector<int> XpDevelopmentParameters::GetColorModeKeys() const
{
    const XpSingleLock lock(&m_adjusterLock);
    std::vector<int> modes;
    for (const ColorModeData& style : m_content.colorModes)
        modes.push_back(style.mode);
    return modes;
}

XpResult XpDevelopmentParameters::Save(XpIniElement* root)
{
    const Content content = GetContent();
    const VmUserParameter& block = content.block;

    XpIniElement* entry = AddDict(root, "DevelopmentParameters");
    if (!entry || !WriteString(entry, "Name", content.name))
        return XpErrGeneric;

    XpIniElement* adjuster = AddDict(entry, "Adjuster");
    if (!adjuster || !WriteInt(adjuster, "EffectMode", block.EffectMode) ||
        !WriteInt(adjuster, "KVDShadowDetail", block.KVDShadowDetail))
        return XpErrGeneric;
    for (const Key& key : keys) {
        if (!WriteInt(adjuster, key.name, block.*key.setting))
            return XpErrGeneric;
    }
    if (HasLensData(block) && !WriteInt(adjuster, "DistortionCorrection", block.DistortionCorrection))
        return XpErrGeneric;

    for (size_t channel = 0; channel < std::size(curveKeys); ++channel) {
        if (!SaveCurve(entry, curveKeys[channel], block.toneCurves[channel]))
            return XpErrGeneric;
    }

    int centralRadius = 0;
    int centralStrength = 0;
    int peripheralStrength = 0;
    block.shadingCorrection.Get(&centralRadius, &centralStrength, &peripheralStrength);
    XpIniElement* shading = AddDict(entry, "PeripheralIllumination");
    const bool isComplete = shading && WriteInt(shading, "CentralRadius", centralRadius) &&
                            WriteInt(shading, "CentralStrength", centralStrength) &&
                            WriteInt(shading, "PeripheralStrength", peripheralStrength);
    return isComplete ? XpOK : XpErrGeneric;
}

XpResult XpDevelopmentParameters::Load(XpIniElement* root)
{
    const XpIniElement* entry = (*root)["DevelopmentParameters"];
    const XpIniElement* adjuster = entry ? (*entry)["Adjuster"] : nullptr;
    XpString name;
    if (!adjuster || !ReadString(entry, "Name", &name))
        return XpErrGeneric;

    VmUserParameter block = GetContent().block;
    const XpDevelopmentParameters defaults;
    for (const Key& key : keys) {
        int32_t& setting = block.*key.setting;
        setting = defaults.m_content.block.*key.setting;
        if (!UpdateInt(adjuster, key.name, &setting))
            return XpErrGeneric;
        setting = std::clamp(setting, key.lowest, key.highest);
    }
    block.EffectMode = 0;
    for (Setting amount : {&Block::nrGain, &Block::nrEdge, &Block::nrChroma})
        block.*amount -= block.*amount % 2; // the engine takes even ones

    // Files of older versions lack these.
    block.KVDShadowDetail = 0;
    (void)ReadInt(adjuster, "KVDShadowDetail", &block.KVDShadowDetail);
    block.KVDShadowDetail = std::clamp(block.KVDShadowDetail, 0, 100);
    VmUserParameter stored;
    (void)ReadInt(adjuster, "DistortionCorrection", &stored.DistortionCorrection);
    if (HasLensData(stored))
        block.DistortionCorrection = stored.DistortionCorrection;

    for (size_t channel = 0; channel < std::size(curveKeys); ++channel) {
        const XpIniElement* curve = (*entry)[curveKeys[channel]];
        if (!curve)
            return XpErrGeneric;
        LoadCurve(*curve, block.toneCurves[channel]);
    }

    xpint32 centralRadius = 80;
    xpint32 centralStrength = 0;
    xpint32 peripheralStrength = 0;
    if (const XpIniElement* shading = (*entry)["PeripheralIllumination"]) {
        (void)ReadInt(shading, "CentralRadius", &centralRadius);
        (void)ReadInt(shading, "CentralStrength", &centralStrength);
        (void)ReadInt(shading, "PeripheralStrength", &peripheralStrength);
    }
    block.shadingCorrection.Set(std::clamp(centralRadius, 0, 100), std::clamp(centralStrength, 0, 100),
                                std::clamp(peripheralStrength, 0, 100));

    const XpSingleLock lock(&m_adjusterLock);
    m_content.name = name;
    m_content.block = std::move(block);
    return XpOK;
}

bool XpDevelopmentParameters::SaveCurve(XpIniElement* parent, const char* key, const VmToneCurve& curve)
{
    XpIniElement* outer = AddDict(parent, key);
    XpIniElement* entry = outer ? AddDict(outer, "ToneCurve") : nullptr;
    if (!entry || !WriteInt(entry, "ControlPointCount", curve.GetPointCount()))
        return false;
    for (int i = 0; i < curve.GetPointCount(); ++i) {
        const VmCurvePoint& point = *curve.GetPoint(i);
        if (!WritePoint(entry, GetPointKey(i), {point.x, point.y}))
            return false;
    }
    return true;
}

void XpDevelopmentParameters::LoadCurve(const XpIniElement& parent, VmToneCurve& curve)
{
    const XpIniElement* entry = parent["ToneCurve"];
    xpint32 count = 0;
    if (!entry || !ReadInt(entry, "ControlPointCount", &count))
        return;

    std::vector<VmCurvePoint> points;
    while (int(points.size()) < count) {
        double point[2];
        // Files travel between users: a point outside the square would spoil the engine's table.
        if (!ReadPoint(entry, GetPointKey(int(points.size())), point) || !IsInUnitRange(point[0]) ||
            !IsInUnitRange(point[1]))
            break;
        points.push_back({point[0], point[1]});
    }
    if (points.size() >= 2)
        curve.SetPoints(std::move(points));
}

int XpDevelopmentParameters::GetSetting(Setting setting) const
{
    const XpSingleLock lock(&m_adjusterLock);
    return m_content.block.*setting;
}

XpString XpDevelopmentParameters::FormatSigned(Setting setting) const
{
    XpString text;
    text.FormatLocalized("%+d", GetSetting(setting));
    return text;
}

XpString XpDevelopmentParameters::FormatExposure() const
{
    XpString text;
    text.FormatLocalized("%+.2fEV", double(float(GetSetting(&Block::Exposure)) / 300));
    return text;
}

XpString XpDevelopmentParameters::FormatNoiseReduction(Setting setting) const
{
    XpString text;
    if (GetSetting(&Block::enableNR) != 0)
        text.FormatLocalized("%d", (GetSetting(setting) + 100) / 2); // -100 to 100 shows as 0 to 100
    return text;
}

XpString XpDevelopmentParameters::FormatManualRange(Setting setting) const
{
    XpString text;
    if (GetSetting(&Block::enableKVD) == 2)
        text.FormatLocalized("%d", GetSetting(setting));
    return text;
}

XpString XpDevelopmentParameters::FormatShading(int index) const
{
    int values[3];
    GetPeripheralIllumination(&values[0], &values[1], &values[2]);
    XpString text;
    text.FormatLocalized("%d", values[index]);
    return text;
}
