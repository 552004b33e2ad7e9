#pragma once

#include "XpColorTransform.h"

#include <cstdint>
#include <span>

// Converts cyan, magenta, yellow and black to sRGB as the picture's profile says. Without a profile, each ink
// covers its share of what black leaves free: red is (1 - cyan) * (1 - black).
class XpInkColors
{
public:
    explicit XpInkColors(std::span<const char> profile);
    // 65535 is full ink in `inks`, and full light in `rgb`.
    void Convert(const uint16_t* inks, uint16_t* rgb, int count) const;

private:
    XpColorTransform m_transform;
};
