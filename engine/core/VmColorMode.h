#pragma once

#include <string_view>

namespace quor_velmic {

// The picture styles. Files and settings hold these numbers.
enum VmColorMode
{
    VmColorModeUnknown = 0,
    VmColorModeAsShot = 1,
    VmColorModeStandard = 2,
    VmColorModeReal = 3,
    VmColorModeVivid = 4,
    VmColorModeAdobeRGB = 5,
    VmColorModeNone = 6,
    VmColorModeNeutral = 7,
    VmColorModePortrait = 8,
    VmColorModeLandscape = 9,
    VmColorModeClear = 10,
    VmColorModeDeep = 11,
    VmColorModeLight = 12,
    VmColorModeSunset = 13,
    VmColorModeNightview = 14,
    VmColorModeAutumnleaves = 15,
    VmColorModeBW = 16,
    VmColorModeSepia = 17,
};

// The colour mode of a style name from a file, in any mix of upper- and lower-case letters; 0 for a name that
// is not known.
int ColorModeFromName(std::string_view name);

} // namespace quor_velmic
