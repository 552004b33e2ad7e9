#pragma once

#include "XpColorTransform.h"

#include <cstdint>
#include <span>

// Makes sRGB of cyan, magenta, yellow and black: as the picture's profile says. Programs that write none mean
// the share of an ink in what the black leaves free.
class XpInkColors
{
public:
    explicit XpInkColors(std::span<const char> profile);
    // 65535 is full ink, and full light.
    void Convert(const uint16_t* inks, uint16_t* rgb, int count) const;

private:
    XpColorTransform m_transform;
};
