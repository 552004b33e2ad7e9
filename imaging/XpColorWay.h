#pragma once

#include "VmLightKernel.h"
#include "XpColorSpace.h"

#include <array>
#include <memory>
#include <vector>

class XpColorProfile;

// Goes from the colours of a profile to the same ones in a colour space: in 16 bits, many times as fast as
// Little CMS, and without steps in the shadows. What goes there and back is what it was. Any thread may use
// it.
class XpColorWay
{
public:
    // Null when the profile has no curves or matrix. Where it has tables too, these may say something else.
    static std::shared_ptr<const XpColorWay> Make(const XpColorProfile& from, XpColorSpace to);
    // Begins with light, in X, Y and Z of which white has 1 each.
    static std::shared_ptr<const XpColorWay> MakeFromLight(XpColorSpace to);

    // Between the colours of files and those of developed pictures.
    static const XpColorWay& ToWorkingSpace(XpColorSpace from);
    static const XpColorWay& FromWorkingSpace(XpColorSpace to);

    // `count` samples of each of red, green and blue. The new ones may take the place of the old.
    void Convert(const uint16_t* const* from, int count, uint16_t* const* to) const
    {
        VM_KERNEL(VmConvertColours)(from, count, m_steps, to);
    }
    void ConvertLight(const float* const* light, int count, uint16_t* const* to) const
    {
        VM_KERNEL(VmConvertLight)(light, count, m_steps, to);
    }

private:
    std::array<std::vector<float>, 3> m_decode; // empty for a curve that is also that of red
    std::vector<uint16_t> m_encode;
    VmLightSteps m_steps{};
};
