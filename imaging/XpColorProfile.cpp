#include "XpColorProfile.h"

#include "XpColorTransform.h"
#include "XpFileQueries.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <lcms2.h>

namespace {

constexpr double adobeGamma = 563.0 / 256;
constexpr cmsCIExyY daylight = {0.3127, 0.3290, 1};
constexpr cmsCIExyYTRIPLE wideGamut = {{0.7347, 0.2653, 1}, {0.1152, 0.8264, 1}, {0.1566, 0.0177, 1}};

// Tags with any number of steps, each as large as the file if they share their bytes: a small file would take
// gigabytes. They are optional, and others stand for the same colours.
constexpr cmsTagSignature endlessTags[] = {cmsSigDToB0Tag, cmsSigDToB1Tag, cmsSigDToB2Tag, cmsSigDToB3Tag,
                                           cmsSigBToD0Tag, cmsSigBToD1Tag, cmsSigBToD2Tag, cmsSigBToD3Tag};

cmsHPROFILE MakeProfile(const cmsCIExyY& white, const cmsCIExyYTRIPLE& primaries, double gamma)
{
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, gamma);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsFreeToneCurve(curve);
    return profile;
}

cmsHPROFILE MakeProfile(XpColorSpace colorSpace)
{
    switch (colorSpace) {
    case XpColorSpaceAdobeRgb:
        return MakeProfile(daylight, {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}}, adobeGamma);
    case XpColorSpaceWideGamut:
        return MakeProfile(*cmsD50_xyY(), wideGamut, adobeGamma);
    case XpColorSpaceWideGamutD65:
        return MakeProfile(daylight, wideGamut, adobeGamma);
    default:
        return cmsCreate_sRGBProfile();
    }
}

} // namespace

XpColorProfile::XpColorProfile(void* handle)
    : m_handle(handle, [](void* opened) {
          if (opened)
              cmsCloseProfile(opened);
      })
{
    for (const cmsTagSignature tag : endlessTags)
        if (handle && cmsIsTag(handle, tag))
            cmsWriteTag(handle, tag, nullptr); // removes it from memory
}

XpColorProfile::XpColorProfile(std::span<const char> bytes)
    : XpColorProfile(cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size())))
{
}

XpColorProfile::XpColorProfile(const XpString& path)
    : XpColorProfile(XpIsRegularFile(path) ? cmsOpenProfileFromFile(path, "r") : nullptr)
{
}

XpColorProfile::XpColorProfile(XpColorSpace colorSpace) : XpColorProfile(MakeProfile(colorSpace)) {}

XpColorSpace XpColorProfile::FindColorSpace() const
{
    if (!m_handle)
        return XpColorSpaceUnknown;
    if (cmsGetColorSpace(GetHandle()) != cmsSigRgbData)
        return XpColorSpaceSrgb;

    // Makers of profiles round the numbers of one colour space differently, by less than can be seen.
    constexpr int tolerance = 3 * 257;
    constexpr std::array<uint16_t, 3> levels = {64 * 257, 150 * 257, 65535};
    std::array<uint16_t, 81> colours;
    for (size_t i = 0; i < colours.size(); i += 3) {
        colours[i] = levels[i / 3 % 3];
        colours[i + 1] = levels[i / 9 % 3];
        colours[i + 2] = levels[i / 27];
    }
    for (const XpColorSpace space : {XpColorSpaceSrgb, XpColorSpaceAdobeRgb, XpColorSpaceWideGamut}) {
        const XpColorTransform transform(*this, XpPixels::RGB16, XpColorProfile(space), XpPixels::RGB16);
        std::array<uint16_t, 81> converted{}; // for a damaged profile, Convert does nothing
        transform.Convert(colours.data(), converted.data(), int(colours.size() / 3));
        if (std::ranges::equal(colours, converted, [](int a, int b) { return std::abs(a - b) <= tolerance; }))
            return space;
    }
    return XpColorSpaceUnknown;
}
