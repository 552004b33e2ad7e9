#include "VmColorMode.h"

#include "XpString.h"

#include <algorithm>
#include <array>

namespace quor_velmic {
namespace {

struct StyleName
{
    const char* name;
    VmColorMode mode;
};

constexpr std::array<StyleName, 19> styleNames{{
    {"Adobe", VmColorModeAdobeRGB},
    {"Unknown", VmColorModeUnknown},
    {"AsShot", VmColorModeAsShot},
    {"Standard", VmColorModeStandard},
    {"Real", VmColorModeReal},
    {"Vivid", VmColorModeVivid},
    {"AdobeRGB", VmColorModeAdobeRGB},
    {"None", VmColorModeNone},
    {"Neutral", VmColorModeNeutral},
    {"Portrait", VmColorModePortrait},
    {"Landscape", VmColorModeLandscape},
    {"Clear", VmColorModeClear},
    {"Deep", VmColorModeDeep},
    {"Light", VmColorModeLight},
    {"Sunset", VmColorModeSunset},
    {"Nightview", VmColorModeNightview},
    {"Autumnleaves", VmColorModeAutumnleaves},
    {"BW", VmColorModeBW},
    {"Sepia", VmColorModeSepia},
}};

} // namespace

int ColorModeFromName(std::string_view name)
{
    const XpString text(name);
    const auto* found = std::ranges::find_if(
        styleNames, [&text](const StyleName& style) { return text.CompareNoCase(style.name) == 0; });
    return found == styleNames.end() ? VmColorModeUnknown : found->mode;
}

} // namespace quor_velmic
