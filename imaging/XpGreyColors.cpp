#include "XpGreyColors.h"

#include "XpColorProfile.h"
#include "XpColorTransform.h"

XpGreyColors::XpGreyColors(std::span<const char> profile, int bits)
{
    if (profile.empty())
        return;
    const XpColorTransform transform(XpColorProfile(profile), XpPixels::GREY16,
                                     XpColorProfile(XpColorSpaceSrgb), XpPixels::RGB16);
    if (!transform)
        return;
    std::vector<uint16_t> levels(size_t{1} << bits), rgb(levels.size() * 3);
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = static_cast<uint16_t>(i * 65535 / (levels.size() - 1));
    transform.Convert(levels.data(), rgb.data(), int(levels.size()));
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = rgb[i * 3 + 1];
    m_levels = std::move(levels);
}
