#pragma once

#include "XpDevelopmentParameters.h"

#include <atomic>
#include <memory>

namespace quor_velmic {
class IVmImage;
}

// The development settings as the program uses them: with the choice of noise reduction that the palette
// shows, and with texts for the parameters viewer.
class BfDevelopmentParameters : public XpDevelopmentParameters
{
public:
    BfDevelopmentParameters() = default;
    BfDevelopmentParameters(const BfDevelopmentParameters& other);
    BfDevelopmentParameters& operator=(const BfDevelopmentParameters& other);
    std::unique_ptr<BfDevelopmentParameters> Clone() const;

    // 0 off, 1 on with automatic amounts (all 0), 2 on with the user's.
    int GetNrOption() const { return m_nrOption; }
    void SetNrOption(int option) { m_nrOption = option; }
    // Sets the option to match the noise reduction settings.
    virtual void UpdateNrOption();

    void Set(const quor_velmic::VmUserParameter& block, int kvdModeAsShot, int kvdShadowAsShot,
             int kvdHiliteAsShot, int kvdShadowDetailAsShot) override;
    void CopyAdjustments(const XpDevelopmentParameters& other) override;

    // Tells the user, in a message box, when the stored set is invalid. For the main thread.
    XpResult Load(XpIniElement* root) override;
    XpResult LoadWithoutMessage(XpIniElement* root);
    XpResult Save(XpIniElement* root) override;

    // Adds all picture styles that the image offers.
    void AddColorModes(const quor_velmic::IVmImage& image);
    std::vector<int> GetColorModes() const { return GetColorModeKeys(); }

    XpString GetWhiteBalanceText() const;
    XpString GetColorModeText() const;
    XpString GetKVDText() const;
    XpString GetHueTurnBlockText() const;
    XpString GetNRText() const; // empty when it is on: then the amounts are shown

private:
    std::atomic<int> m_nrOption = 0;
};
