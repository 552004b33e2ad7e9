#include "XpColorTransform.h"

#include "XpColorProfile.h"
#include "XpColorWay.h"
#include "XpLightTables.h"
#include "XpMeasuredColors.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <lcms2.h>

namespace {

cmsUInt32Number GetFormat(XpPixels pixels)
{
    switch (pixels) {
    case XpPixels::RGBA8:
        return TYPE_RGBA_8;
    case XpPixels::BGRA8:
        return TYPE_BGRA_8;
    case XpPixels::RGB16:
        return TYPE_RGB_16;
    case XpPixels::GREY16:
        return TYPE_GRAY_16;
    default:
        return TYPE_CMYK_16;
    }
}

void ConvertInPlanes(const XpMeasuredColors* measured, const XpColorWay& way, const uint16_t* source,
                     uint16_t* target, int count)
{
    constexpr int blockPixels = 512;
    std::array<std::array<uint16_t, blockPixels>, 3> colours;
    std::array<std::array<float, blockPixels>, 3> light;
    uint16_t* const planes[] = {colours[0].data(), colours[1].data(), colours[2].data()};
    float* const lightPlanes[] = {light[0].data(), light[1].data(), light[2].data()};
    for (; count > 0; count -= blockPixels) {
        const int blockCount = std::min(count, blockPixels);
        if (measured) {
            measured->FindLight(source, blockCount, lightPlanes);
            way.ConvertLight(lightPlanes, blockCount, planes);
        } else {
            for (int x = 0; x < blockCount; ++x)
                for (size_t i = 0; i < 3; ++i)
                    planes[i][x] = source[size_t(3 * x) + i];
            way.Convert(planes, blockCount, planes);
        }
        source += 3 * blockCount;
        for (int x = 0; x < blockCount; ++x)
            for (const uint16_t* const plane : planes)
                *target++ = plane[x];
    }
}

// Whether both give nearly the same colours. They don't where a profile has tables that differ from its
// curves, or a black that isn't quite black.
bool AreAlike(const XpColorTransform& a, const XpColorTransform& b)
{
    constexpr int tolerance = 64;
    std::array<uint16_t, 192> colours, ofA, ofB;
    for (size_t i = 0; i < colours.size(); ++i)
        colours[i] = uint16_t((i / 3 >> 2 * (i % 3) & 3) * 21845);
    a.Convert(colours.data(), ofA.data(), int(colours.size() / 3));
    b.Convert(colours.data(), ofB.data(), int(colours.size() / 3));
    return std::ranges::equal(ofA, ofB, [](int x, int y) { return std::abs(x - y) <= tolerance; });
}

} // namespace

XpColorTransform::XpColorTransform(const XpColorProfile& from, XpPixels fromPixels, const XpColorProfile& to,
                                   XpPixels toPixels)
{
    if (!from || !to)
        return;
    if (fromPixels == XpPixels::RGBA8 && (toPixels == XpPixels::RGBA8 || toPixels == XpPixels::BGRA8)) {
        m_redPlace = toPixels == XpPixels::BGRA8 ? 2 : 0;
        m_tables = XpLightTables::Make(from, to);
    }
    if (m_tables)
        return;
    // There is no cache, because threads share the transform. By default, Little CMS reduces it to a table of
    // 33 levels, too few for dark colours.
    const bool isExact = fromPixels == XpPixels::GREY16 || fromPixels == XpPixels::RGB16;
    const cmsUInt32Number precision = isExact ? cmsFLAGS_NOOPTIMIZE : 0;
    m_handle = {cmsCreateTransform(from.GetHandle(), GetFormat(fromPixels), to.GetHandle(),
                                   GetFormat(toPixels), INTENT_RELATIVE_COLORIMETRIC,
                                   cmsFLAGS_NOCACHE | cmsFLAGS_BLACKPOINTCOMPENSATION | precision),
                [](void* transform) {
                    if (transform)
                        cmsDeleteTransform(transform);
                }};
}

XpColorTransform::XpColorTransform(const XpColorProfile& from, XpColorSpace to)
{
    const XpColorTransform exact(from, XpPixels::RGB16, XpColorProfile(to), XpPixels::RGB16);
    if (!exact)
        return;
    m_way = XpColorWay::Make(from, to);
    if (m_way && AreAlike(*this, exact))
        return;
    m_way = XpColorWay::MakeFromLight(to);
    for (const int white : {65535, 65280}) {
        m_measured = XpMeasuredColors::Make(from, white);
        if (m_measured && m_way && AreAlike(*this, exact))
            return;
    }
    *this = exact;
}

void XpColorTransform::Convert(const void* source, void* target, int count) const
{
    if (m_tables)
        m_tables->Convert(static_cast<const uint8_t*>(source), static_cast<uint8_t*>(target), count,
                          m_redPlace);
    else if (m_way)
        ConvertInPlanes(m_measured.get(), *m_way, static_cast<const uint16_t*>(source),
                        static_cast<uint16_t*>(target), count);
    else if (m_handle)
        cmsDoTransform(m_handle.get(), source, target, cmsUInt32Number(count));
}
