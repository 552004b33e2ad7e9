#pragma once

#include "BfHistogramImage.h"
#include "BfView.h"

#include <functional>
#include <optional>

class BfCommand;

enum bfWhiteBalanceType : int
{
    BF_WHITE_BALANCE_NONE = -1, // a mode that the user can't choose
    BF_WHITE_BALANCE_CAMERA = 0,
    BF_WHITE_BALANCE_TEMPERATURE = 1,
    BF_WHITE_BALANCE_GRAY_POINT = 2,
    BF_WHITE_BALANCE_PRESET = 3,
};

// The settings of the current document, behind the palettes that change them, and all that the user does to
// them. It keeps a copy of the settings, which most getters read, also when the document is closed.
//
// Each setter is a command that can be undone. It does nothing without a document, or when nothing would
// change; afterwards the getters return the new value. A gesture, such as a drag on a slider, calls a setter
// for each change and ends with ApplyDevelopment: then it is one step of the history. What is chosen with one
// click says "at once" and is a step of its own.
//
// The main thread calls it, save for Update and RefreshParameters. The owner gets BF_NOTIFY_DOCUMENT_LOADED,
// _VERSION_STACK_CHANGED and _GRAY_POINT_PICKED, and UpdateUI when anything may look different.
class BfViewDevelopment : public BfView
{
public:
    BfViewDevelopment();

    void SetDocument(const XpSharedPtr<BfDocument>& document) override;
    // Takes over the document's settings.
    void RefreshParameters(const XpSharedPtr<BfDocument>& document);
    void Update(const XpSharedPtr<BfNotification>& notification) override;

    XpSharedPtr<BfDocument> GetOpenDocument() const;

    // All settings as they are now: the object never changes. Empty before the first document.
    XpSharedPtr<const BfDevelopmentParameters> GetParameters() const;

    // To be called when the user lets go of a control: what was changed since the last call is one step.
    void ApplyDevelopment();

    // Single values, as the engine has them; 0 before the first document.

    int GetExposure() const { return Get(&Block::Exposure); }
    void SetExposure(int value) { Set(&Block::Exposure, value, BF_COMMAND_DEVELOP_EXPOSURE); }
    int GetSaturation() const { return Get(&Block::Saturation); }
    void SetSaturation(int value) { Set(&Block::Saturation, value, BF_COMMAND_DEVELOP_SATURATION); }
    int GetContrast() const { return Get(&Block::Contrast); }
    void SetContrast(int value) { Set(&Block::Contrast, value, BF_COMMAND_DEVELOP_CONTRAST); }
    int GetHue() const { return Get(&Block::Hue); }
    void SetHue(int value) { Set(&Block::Hue, value, BF_COMMAND_DEVELOP_HUE); }
    int GetApConGain() const { return Get(&Block::ApConGain); }
    void SetApConGain(int value) { Set(&Block::ApConGain, value, BF_COMMAND_DEVELOP_APACON_GAIN); }
    int GetOverShoot() const { return Get(&Block::OverShoot); }
    void SetOverShoot(int value) { Set(&Block::OverShoot, value, BF_COMMAND_DEVELOP_OVERSHOOT); }
    int GetUnderShoot() const { return Get(&Block::UnderShoot); }
    void SetUnderShoot(int value) { Set(&Block::UnderShoot, value, BF_COMMAND_DEVELOP_UNDERSHOOT); }
    int GetThreshold() const { return Get(&Block::Threshold); }
    void SetThreshold(int value) { Set(&Block::Threshold, value, BF_COMMAND_DEVELOP_THRESHOLD); }
    int GetEnableNR() const { return Get(&Block::enableNR); }
    void SetEnableNR(int value) { Set(&Block::enableNR, value, BF_COMMAND_DEVELOP_NR_ENABLE); }
    int GetNrGain() const { return Get(&Block::nrGain); }
    void SetNrGain(int value) { Set(&Block::nrGain, value, BF_COMMAND_DEVELOP_NR_GAIN); }
    int GetNrEdge() const { return Get(&Block::nrEdge); }
    void SetNrEdge(int value) { Set(&Block::nrEdge, value, BF_COMMAND_DEVELOP_NR_EDGE); }
    int GetNrChroma() const { return Get(&Block::nrChroma); }
    void SetNrChroma(int value) { Set(&Block::nrChroma, value, BF_COMMAND_DEVELOP_NR_CHROMA); }
    int GetDistortionCorrection() const { return Get(&Block::DistortionCorrection); }
    void SetDistortionCorrection(int value)
    {
        Set(&Block::DistortionCorrection, value, BF_COMMAND_DEVELOP_DISTORTION_CORRECTION);
    }
    int GetFlagHueTurnBlock() const { return Get(&Block::FlagHueTurnBlock); }
    void SetFlagHueTurnBlock(int value); // at once

    // White balance

    int GetWhiteBalanceType() const; // bfWhiteBalanceType
    // The type "grey point" changes the picture only when a point is picked. The type "preset" uses the last
    // preset, at once.
    void SetWhiteBalanceType(int type);
    // 4 to 13: the one in use, or else the one chosen last.
    int GetWhiteBalancePreset() const;
    void SetWhiteBalancePreset(int mode);                                     // at once
    int GetColorTemperature() const { return Get(&Block::ColorTemperature); } // in kelvin
    void SetColorTemperature(int kelvin); // a new value also chooses this type
    int GetTemperatureAdjust() const { return Get(&Block::TemperatureAdjust); }
    void SetTemperatureAdjust(int value)
    {
        Set(&Block::TemperatureAdjust, value, BF_COMMAND_DEVELOP_TEMPERATURE_ADJUST);
    }
    int GetColorRendering() const { return Get(&Block::ColorRendering); }
    void SetColorRendering(int value)
    {
        Set(&Block::ColorRendering, value, BF_COMMAND_DEVELOP_COLOR_RENDERING);
    }
    // Whether the mouse picks a grey point or area: bfViewPickMode. After a change, call NotifyToolChanged.
    int GetGrayPickMode() const;
    void StartGrayPick(bool area);
    void EndGrayPick();

    // Tone curves. Positions count from the channel that is edited, which is 0; channels are 0 red, 1 green,
    // 2 blue, 3 luminance.

    int GetToneCurveChannelCount() const; // 4, or 0 without an open document
    int GetToneCurveChannelAt(int position) const { return m_toneCurveOrder[position]; }
    quor_velmic::VmToneCurve GetToneCurveAt(int position) const;
    // Empty without an open document.
    std::optional<quor_velmic::VmToneCurve> GetActiveToneCurve() const;
    void SelectToneCurveChannel(int channel);
    bool CanAddToneCurvePoint() const; // a curve has 9 at most

    // The editor changes a copy of its own of the active curve, and hands it over: from time to time while
    // the user drags, and once more at the end. A drag that has changed nothing is discarded instead.
    void UpdateToneCurves(const quor_velmic::VmToneCurve& activeCurve);
    void CommitToneCurves(const quor_velmic::VmToneCurve& activeCurve);
    void DiscardToneCurveEdit();
    void ResetActiveToneCurve(); // these two at once
    void ResetAllToneCurves();

    // The histogram behind the curves, with its size in device pixels. What was handed out never changes.
    void CreateHistogramImage(int width, int height);
    XpSharedPtr<BfPixmap> GetHistogramImage() const { return m_histogram.GetPixmapCache(); }

    // Values that are set together. To change only one, take the others from the getters of this class, and
    // not from the palette, which may show them rounded.

    void SetSharpness(int gain, int overShoot, int underShoot, int threshold);

    // 0 off, 1 on with automatic amounts, 2 on with the user's.
    int GetNrOption() const;
    // Chooses an option and the amounts for it. With the option as it is, only the first amount that differs
    // is taken.
    void SetNoiseReduction(int option, int gain, int chroma, int edge);

    // The mode is 0 off, 1 automatic, 2 manual. Before the first document, the arguments stay as they are.
    void GetKVD(int* mode, int* ankle, int* shoulder, int* shadowDetail) const;
    // The amounts count in manual mode, and when the mode changes.
    void SetKVD(int mode, int ankle, int shoulder, int shadowDetail);

    // Before the first document, the arguments stay as they are. In the setters -1 keeps a value.
    void GetPeripheralIllumination(int* radius, int* centralStrength, int* peripheralStrength) const;
    void SetPeripheralIllumination(int radius, int centralStrength, int peripheralStrength);
    void SetCentralRadius(int value) { SetPeripheralIllumination(value, -1, -1); }
    void SetCentralStrength(int value) { SetPeripheralIllumination(-1, value, -1); }
    void SetPeripheralStrength(int value) { SetPeripheralIllumination(-1, -1, value); }

    // The picture styles that the image offers; 0 outside their list.
    int GetColorMode() const;
    int GetColorModeCount() const { return int(GetColorModes().size()); }
    int GetColorModeAt(unsigned index) const;
    void SetColorMode(int mode); // at once

    // Versions, by their ids. All at once.

    void AddVersion(xpint32 id); // adds a copy of this one, to be edited
    void ChangeCurrentVersion(xpint32 id);
    void DeleteVersion(xpint32 id);
    void EditVersion(xpint32 id);

    // Whole sets of settings. An index that is not below the count does nothing.

    // At once, even if nothing changes. The picture keeps its style when it doesn't offer that of the
    // settings.
    void ApplyParameters(const BfDevelopmentParameters& parameters);
    int GetParameterPoolCount() const;
    // The index lies below the count.
    BfDevelopmentParameters* GetParameterPoolItem(int index) const;
    void ApplyParameterPoolItem(unsigned index);
    // These two tell the user when they fail. Files that are saved in the settings folder join the pool.
    void DeleteParameterPoolItem(unsigned index);
    void SaveParametersToFile(const XpString& path);

private:
    using Block = quor_velmic::VmUserParameter;
    using Setting = int32_t Block::*;
    using ToneCurves = std::array<quor_velmic::VmToneCurve, 4>;
    // Changes a copy of the settings, and returns the code of the resulting command; 0 if nothing changed.
    using Change = std::function<int(BfDevelopmentParameters&)>;
    enum class Step
    {
        OfGesture,
        AtOnce
    };

    int Get(Setting setting) const;
    void Set(Setting setting, int value, bfNotificationCode command, Step step = Step::OfGesture);
    void Submit(Step step, const Change& change);
    void Execute(const XpSharedPtr<BfDocument>& document, const XpSharedPtr<BfCommand>& command);

    std::vector<int> GetColorModes() const;
    void SetToneCurves(const std::function<void(ToneCurves&)>& change);
    void UseGrayArea(const XpRect& area);
    static void EndPicking(BfDocument& document);

    std::array<int, 4> m_toneCurveOrder{0, 1, 2, 3};
    int m_lastPreset = 13;
    BfHistogramImage m_histogram{BfHistogramImage::Style::BehindCurves};

    mutable std::mutex m_parametersLock; // guards the next one
    XpSharedPtr<const BfDevelopmentParameters> m_parameters;
};
