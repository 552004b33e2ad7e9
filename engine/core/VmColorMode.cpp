#include "VmColorMode.h"

#include <algorithm>
#include <array>

namespace quor_velmic {
namespace {

struct StyleName
{
    std::string_view name;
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

// The names are ASCII; the user's locale must not decide how a file is read.
char LowerCase(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

} // namespace

int ColorModeFromName(std::string_view name)
{
    const auto* found = std::ranges::find_if(styleNames, [name](const StyleName& style) {
        return std::ranges::equal(style.name, name, {}, LowerCase, LowerCase);
    });
    return found == styleNames.end() ? VmColorModeUnknown : found->mode;
}

} // namespace quor_velmic
