#pragma once

#include "VmUserParameter.h"
#include "XpColorSpace.h"
#include "XpCriticalSection.h"
#include "XpSerialize.h"

#include <vector>

// One set of development settings: a name, the engine's settings, and the picture styles that the image
// offers. A value: panes, versions and commands hold copies. The program uses it as
// BfDevelopmentParameters.
//
// Any thread may call the methods: a lock guards the settings. It doesn't guard what GetUserParameter and
// GetToneCurve point to. Whoever shares a set between threads changes that under a lock of their own, or
// works on a copy.
class XpDevelopmentParameters : public XpSerialize
{
public:
    // A picture style, and the colour space of the image that goes with it, if it is known.
    struct ColorModeData
    {
        int mode;
        XpColorSpace colorSpace;
    };

    XpDevelopmentParameters();
    XpDevelopmentParameters(const XpDevelopmentParameters& other);
    XpDevelopmentParameters& operator=(const XpDevelopmentParameters& other);

    // The title of a settings file or pool entry, or of what the parameters viewer shows.
    XpString GetName() const;
    void SetName(const XpString& name);

    // Takes over the settings of a version, and the dynamic range settings (KVD) of the picture as shot.
    virtual void Set(const quor_velmic::VmUserParameter& block, int kvdModeAsShot, int kvdShadowAsShot,
                     int kvdHiliteAsShot, int kvdShadowDetailAsShot);
    // Takes over the settings of another set, with the chosen picture style, but neither its name nor its
    // list of styles. The distortion correction stays, too, unless it can be switched in both images (1 or
    // 2).
    virtual void CopyAdjustments(const XpDevelopmentParameters& other);

    // Never null.
    quor_velmic::VmUserParameter* GetUserParameter() { return &m_content.block; }
    const quor_velmic::VmUserParameter* GetUserParameter() const { return &m_content.block; }
    // Channels: 0 R, 1 G, 2 B, 3 Y.
    quor_velmic::VmToneCurve* GetToneCurve(int channel) { return &m_content.block.toneCurves[channel]; }
    const quor_velmic::VmToneCurve* GetToneCurve(int channel) const
    {
        return &m_content.block.toneCurves[channel];
    }
    void SetToneCurve(int channel, const quor_velmic::VmToneCurve& curve);

    // The picture style, a VmColorMode; 0 when the stored number lies outside -1 to 30.
    int GetColorModeByNum() const;
    void SetColorModeByNum(int mode);
    void GetPeripheralIllumination(int* centralRadius, int* centralStrength, int* peripheralStrength) const;
    void SetPeripheralIllumination(int centralRadius, int centralStrength, int peripheralStrength);
    int GetDistortionCorrection() const;

    // The picture styles that the image offers, in the order in which they were added.
    void AddColorMode(int mode, XpColorSpace colorSpace);
    XpColorSpace FindColorModeValue(int mode) const;
    std::vector<int> GetColorModeKeys() const;

    // These read and write the dictionary "DevelopmentParameters" of settings files and of the clipboard.
    // Settings that it lacks get their defaults, but the distortion correction and unreadable curves stay as
    // they are. Load fails, for instance when the name or a curve is missing, without changing anything.
    XpResult Load(XpIniElement* root) override;
    XpResult Save(XpIniElement* root) override;

    // Single settings as texts for the user. Those of the noise reduction are empty when it is off, those of
    // the dynamic range (KVD) unless it is manual.
    XpString FormatTemperatureAdjust() const { return FormatSigned(&Block::TemperatureAdjust); }
    XpString FormatColorRendering() const { return FormatSigned(&Block::ColorRendering); }
    XpString FormatSaturation() const { return FormatSigned(&Block::Saturation); }
    XpString FormatContrast() const { return FormatSigned(&Block::Contrast); }
    XpString FormatHue() const { return FormatSigned(&Block::Hue); }
    XpString FormatApConGain() const { return FormatSigned(&Block::ApConGain); }
    XpString FormatOverShoot() const { return FormatSigned(&Block::OverShoot); }
    XpString FormatUnderShoot() const { return FormatSigned(&Block::UnderShoot); }
    XpString FormatThreshold() const { return FormatSigned(&Block::Threshold); }
    XpString FormatExposure() const;
    XpString FormatNrGain() const { return FormatNoiseReduction(&Block::nrGain); }
    XpString FormatNrEdge() const { return FormatNoiseReduction(&Block::nrEdge); }
    XpString FormatNrChroma() const { return FormatNoiseReduction(&Block::nrChroma); }
    XpString FormatKVDAnkle() const { return FormatManualRange(&Block::KVDAnkle); }
    XpString FormatKVDShoulder() const { return FormatManualRange(&Block::KVDShoulder); }
    XpString FormatKVDShadowDetail() const { return FormatManualRange(&Block::KVDShadowDetail); }
    XpString FormatCentralRadius() const { return FormatShading(0); }
    XpString FormatCentralStrength() const { return FormatShading(1); }
    XpString FormatPeripheralStrength() const { return FormatShading(2); }

protected:
    using Block = quor_velmic::VmUserParameter;
    using Setting = int32_t Block::*;

    mutable XpCriticalSection m_adjusterLock;

private:
    struct Content
    {
        XpString name;
        Block block;
        std::vector<ColorModeData> colorModes;
        int kvdModeAsShot = 0;
        int kvdShadowAsShot = 0;
        int kvdHiliteAsShot = 50;
        int kvdShadowDetailAsShot = 50;
    };
    Content GetContent() const;

    static bool SaveCurve(XpIniElement* parent, const char* key, const quor_velmic::VmToneCurve& curve);
    // The curve stays as it is when fewer than two points can be read.
    static void LoadCurve(const XpIniElement& parent, quor_velmic::VmToneCurve& curve);

    int GetSetting(Setting setting) const;
    XpString FormatSigned(Setting setting) const;
    XpString FormatNoiseReduction(Setting setting) const;
    XpString FormatManualRange(Setting setting) const;
    XpString FormatShading(int index) const;

    Content m_content;
};
