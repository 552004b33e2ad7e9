#include "XpInkColors.h"

#include "XpColorProfile.h"

XpInkColors::XpInkColors(std::span<const char> profile)
    : m_transform(XpColorProfile(profile), XpPixels::CMYK16, XpColorProfile(XpColorSpaceSrgb),
                  XpPixels::RGB16)
{
}

void XpInkColors::Convert(const uint16_t* inks, uint16_t* rgb, int count) const
{
    if (m_transform) {
        m_transform.Convert(inks, rgb, count);
        return;
    }
    for (int x = 0; x < count; ++x, inks += 4, rgb += 3) {
        const uint32_t free = 65535U - inks[3];
        for (int i = 0; i < 3; ++i)
            rgb[i] = static_cast<uint16_t>(free - inks[i] * free / 65535);
    }
}
