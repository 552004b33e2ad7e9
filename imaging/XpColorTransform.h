#pragma once

#include "XpColorSpace.h"

#include <memory>

class XpColorProfile;
class XpColorWay;
class XpLightTables;
class XpMeasuredColors;

// The samples of a pixel, in their order in memory, with 8 or 16 bits each. Full ink is the largest number.
enum class XpPixels
{
    RGBA8,
    BGRA8,
    RGB16,
    CMYK16,
    GREY16,
};

// Converts pixels from one colour profile to another, with nearly the results of Little CMS. Any thread may
// use it.
class XpColorTransform
{
public:
    XpColorTransform() = default;
    // Empty when a profile is empty, or isn't one for such pixels.
    XpColorTransform(const XpColorProfile& from, XpPixels fromPixels, const XpColorProfile& to,
                     XpPixels toPixels);
    // For RGB16 on both sides. Takes some milliseconds to make, but mostly converts many times as fast.
    XpColorTransform(const XpColorProfile& from, XpColorSpace to);

    explicit operator bool() const { return m_handle || m_tables || m_way; }
    // The target's alpha stays as it is. An empty transform does nothing. The target may be the source when
    // both have the same kind of pixels.
    void Convert(const void* source, void* target, int count) const;

private:
    // One of m_tables, m_way and m_handle (of Little CMS) does the conversion; the others are null.
    std::shared_ptr<const XpLightTables> m_tables; // for 8-bit pixels
    int m_redPlace = 0;
    std::shared_ptr<const XpColorWay> m_way;            // for 16-bit pixels
    std::shared_ptr<const XpMeasuredColors> m_measured; // finds the light for m_way if the profile is a table
    std::shared_ptr<void> m_handle;
};
