#pragma once

#include "XpColorTransform.h"

#include <cstdint>
#include <span>

// Makes sRGB of cyan, magenta, yellow and black: as the picture's profile says, or in a simple way when it
// has none.
class XpInkColors
{
public:
    explicit XpInkColors(std::span<const char> profile);
    bool HasProfile() const { return bool(m_transform); }
    // 65535 is full ink, and full light.
    void Convert(const uint16_t* inks, uint16_t* rgb, int count) const;

private:
    XpColorTransform m_transform;
};
