#include "BfDevelopmentParameters.h"

#include "BfNotificationCode.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "IVmImage.h"
#include "XpSingleLock.h"

namespace {

XpString GetNumberedText(XpString path, int number)
{
    path.AppendFormat("%d", number);
    return BfGetString(path);
}

} // namespace

BfDevelopmentParameters::BfDevelopmentParameters(const BfDevelopmentParameters& other)
    : XpDevelopmentParameters(other), m_nrOption(other.GetNrOption())
{
}

BfDevelopmentParameters& BfDevelopmentParameters::operator=(const BfDevelopmentParameters& other)
{
    XpDevelopmentParameters::operator=(other);
    m_nrOption = other.GetNrOption();
    return *this;
}

std::unique_ptr<BfDevelopmentParameters> BfDevelopmentParameters::Clone() const
{
    const XpSingleLock lock(&m_adjusterLock);
    return std::make_unique<BfDevelopmentParameters>(*this);
}

void BfDevelopmentParameters::UpdateNrOption()
{
    const XpSingleLock lock(&m_adjusterLock);
    const quor_velmic::VmUserParameter& block = *GetUserParameter();
    const bool hasAmount = block.nrGain != 0 || block.nrChroma != 0 || block.nrEdge != 0;
    m_nrOption = block.enableNR == 0 ? 0 : hasAmount ? 2 : 1;
}

void BfDevelopmentParameters::Set(const quor_velmic::VmUserParameter& block, int kvdModeAsShot,
                                  int kvdShadowAsShot, int kvdHiliteAsShot, int kvdShadowDetailAsShot)
{
    XpDevelopmentParameters::Set(block, kvdModeAsShot, kvdShadowAsShot, kvdHiliteAsShot,
                                 kvdShadowDetailAsShot);
    UpdateNrOption();
}

void BfDevelopmentParameters::CopyAdjustments(const XpDevelopmentParameters& other)
{
    XpDevelopmentParameters::CopyAdjustments(other);
    if (const auto* source = dynamic_cast<const BfDevelopmentParameters*>(&other))
        m_nrOption = source->GetNrOption();
}

XpResult BfDevelopmentParameters::Load(XpIniElement* root)
{
    const XpResult result = LoadWithoutMessage(root);
    if (result != XpOK)
        ShowMessageDialog(BF_PROMPT_ICON_WARNING | BF_PROMPT_OK,
                          BfGetString("Warnings/Development/InvalidParameter"));
    return result;
}

XpResult BfDevelopmentParameters::LoadWithoutMessage(XpIniElement* root)
{
    const XpResult result = XpDevelopmentParameters::Load(root);
    if (result != XpOK)
        return result;
    const XpIniElement* custom = (*root)["DevelopmentParameters/CustomParameters"];
    xpint32 option = 0;
    if (custom && ReadInt(custom, "NrOption", &option))
        m_nrOption = option;
    else
        UpdateNrOption();
    return XpOK;
}

XpResult BfDevelopmentParameters::Save(XpIniElement* root)
{
    const XpResult result = XpDevelopmentParameters::Save(root);
    XpIniElement* entry = (*root)["DevelopmentParameters"];
    XpIniElement* custom = entry ? AddDict(entry, "CustomParameters") : nullptr;
    const bool isComplete = custom && WriteInt(custom, "NrOption", m_nrOption);
    return isComplete ? result : XpErrGeneric;
}

void BfDevelopmentParameters::AddColorModes(const quor_velmic::IVmImage& image)
{
    for (int mode = 0; mode <= 17; ++mode)
        if (image.IsColorModeAvailable(mode))
            AddColorMode(mode, XpColorSpaceUnknown);
}

XpString BfDevelopmentParameters::GetWhiteBalanceText() const
{
    constexpr int temperature = 2;
    const quor_velmic::VmUserParameter& settings = *GetUserParameter();
    XpString text = GetNumberedText("WBPreset/", settings.WhiteBalanceMode);
    if (settings.WhiteBalanceMode == temperature)
        text.AppendFormat(" %d K", settings.ColorTemperature);
    return text;
}

XpString BfDevelopmentParameters::GetColorModeText() const
{
    return GetNumberedText("ColorMode/", GetUserParameter()->ColorModeByNum);
}

XpString BfDevelopmentParameters::GetKVDText() const
{
    switch (GetUserParameter()->enableKVD) {
    case 1:
        return BfGetString("Strings/PaletteFixedString/Auto");
    case 2:
        return BfGetString("Strings/PaletteFixedString/Manual");
    }
    return BfGetString("Strings/PaletteFixedString/Off");
}

XpString BfDevelopmentParameters::GetHueTurnBlockText() const
{
    return GetUserParameter()->FlagHueTurnBlock == 1 ? BfGetString("Strings/PaletteFixedString/Advanced")
                                                     : BfGetString("Strings/PaletteFixedString/Standard");
}

XpString BfDevelopmentParameters::GetNRText() const
{
    return GetUserParameter()->enableNR == 0 ? BfGetString("Strings/PaletteFixedString/Off") : XpString();
}
