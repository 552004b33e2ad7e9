#pragma once

#include "VmLightKernel.h"
#include "XpColorSpace.h"

#include <array>
#include <memory>
#include <vector>

class XpColorProfile;

// Converts 16-bit colours from a profile to a colour space, many times as fast as Little CMS and without
// steps in the shadows. Converting there and back hardly changes colours that both spaces can hold. Any
// thread may use it.
class XpColorWay
{
public:
    // Returns null when the profile has no curves or matrix. If it has tables as well, these are ignored, and
    // may mean other colours.
    static std::shared_ptr<const XpColorWay> Make(const XpColorProfile& from, XpColorSpace to);
    // Makes a way for ConvertLight, which begins with light: X, Y and Z, of which white has 1 each.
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
    std::array<std::vector<float>, 3> m_decode; // of each colour; empty for one with the same curve as red
    std::vector<uint16_t> m_encode;
    VmLightSteps m_steps{};
};
