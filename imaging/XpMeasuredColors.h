#pragma once

#include "XpColorProfile.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct _cms_interp_struc;

// Finds the light of colours in a profile that is a table of measured colours, as many scanners have. The
// result is nearly that of Little CMS, in a fraction of the time. Any thread may use it.
class XpMeasuredColors
{
public:
    // Returns null when the profile is made in another way. `white` is the number that stands for white's L
    // (of Lab) in the table: 65535, or 65280 in older profiles.
    static std::shared_ptr<const XpMeasuredColors> Make(const XpColorProfile& profile, int white);

    // From pixels of red, green and blue to X, Y and Z, of which white has 1 each.
    void FindLight(const uint16_t* pixels, int count, float* const* light) const;

private:
    XpColorProfile m_profile;                   // owns the table
    const _cms_interp_struc* m_table = nullptr; // as Little CMS reads it
    std::array<std::vector<uint16_t>, 3> m_places;
    // Cube roots of light: that of Y for each L, how much larger that of X is for each a, and how much
    // smaller that of Z is for each b.
    std::array<std::vector<float>, 3> m_roots;
    std::array<float, 3> m_black{};
};
