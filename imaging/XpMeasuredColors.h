#pragma once

#include "XpColorProfile.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct _cms_interp_struc;

// The light of colours in a profile that is a table of measured ones, as many scanners have: the same that
// Little CMS finds, in a fraction of the time. Any thread may use it.
class XpMeasuredColors
{
public:
    // Null when the profile is made in another way. White is the largest L of Lab in the table: 65535, or
    // 65280 in older ones.
    static std::shared_ptr<const XpMeasuredColors> Make(const XpColorProfile& profile, int white);

    // From pixels of red, green and blue to X, Y and Z, of which white has 1 each.
    void FindLight(const uint16_t* pixels, int count, float* const* light) const;

private:
    XpColorProfile m_profile;                   // owns the table
    const _cms_interp_struc* m_table = nullptr; // as Little CMS reads it
    std::array<std::vector<uint16_t>, 3> m_places;
    std::array<std::vector<float>, 3> m_roots; // of light: those of Y, and how much more X and less Z have
    std::array<float, 3> m_black{};
};
