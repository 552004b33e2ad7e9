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

// The way from the colours of one profile to the same ones in another, as Little CMS prepares it. Any thread
// may use it.
class XpColorTransform
{
public:
    XpColorTransform() = default;
    // Empty when a profile is, or is none of such pixels.
    XpColorTransform(const XpColorProfile& from, XpPixels fromPixels, const XpColorProfile& to,
                     XpPixels toPixels);
    // For RGB16 on both sides. Takes some milliseconds to make, and is then many times as fast.
    XpColorTransform(const XpColorProfile& from, XpColorSpace to);

    explicit operator bool() const { return m_handle || m_tables || m_way; }
    // Alpha stays as it is in the target. An empty one does nothing. The target may be the source when their
    // pixels are alike.
    void Convert(const void* source, void* target, int count) const;

private:
    std::shared_ptr<const XpLightTables> m_tables; // where they do
    int m_redPlace = 0;
    std::shared_ptr<const XpColorWay> m_way;            // where it does, for whole pictures
    std::shared_ptr<const XpMeasuredColors> m_measured; // before that way, where the profile is a table
    std::shared_ptr<void> m_handle;
};
