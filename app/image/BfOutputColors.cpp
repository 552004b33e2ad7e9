#include "BfOutputColors.h"

#include "BfPixmap.h"
#include "VmRows.h"
#include "XpColorSpace.h"

#include <algorithm>

namespace {

// Exactly what files are read with, backwards: cut off or rounded otherwise, pictures change with every save.
uint8_t ToByte(xpint32 sample)
{
    return uint8_t((sample * 255 + 32768) >> 16);
}

template <class Pixmap>
XpSharedPtr<XpPixmapBase> MakeZeroed(xpint32 width, xpint32 height)
{
    auto pixmap = std::make_shared<Pixmap>();
    return pixmap->CreateZeroed(width, height) == XpOK ? pixmap : nullptr;
}

} // namespace

BfOutputColors::BfOutputColors(int pixmapType, int colorSpace) : m_pixmapType(pixmapType)
{
    const bool isKnown = colorSpace == XpColorSpaceAdobeRgb || colorSpace == XpColorSpaceWideGamut;
    const int space = isKnown ? colorSpace : XpColorSpaceSrgb;
    std::copy_n(XpGetColorSteps(space).matrix, m_matrix.size(), m_matrix.begin());
    // Some rows miss 1 by a unit: enough to tint the greys of a JPEG file.
    for (size_t row = 0; row < 3; ++row) {
        xpint32* const factors = &m_matrix[3 * row];
        factors[row] += 8192 - (factors[0] + factors[1] + factors[2]);
    }
    m_encode = XpGetGammaTable(space == XpColorSpaceSrgb ? XpSrgbEncode : XpPowerEncode);
    const uint16_t* decode = XpGetGammaTable(XpPowerDecode);
    for (size_t i = 0; i < m_decode.size(); ++i)
        m_decode[i] = decode[4 * i];
}

XpSharedPtr<XpPixmapBase> BfOutputColors::MakePixmap(xpint32 width, xpint32 height) const
{
    switch (m_pixmapType) {
    case BF_PIXMAP_RGB8:
        return MakeZeroed<XpPixmapRGB8>(width, height);
    case BF_PIXMAP_RGB16:
        return MakeZeroed<XpPixmapRGB16>(width, height);
    case BF_PIXMAP_YCBCR8:
        return MakeZeroed<XpPixmapYCbCr8>(width, height);
    case BF_PIXMAP_DISPLAY:
        return MakeZeroed<XpPixmapNSImageRGBA8>(width, height);
    default:
        return {};
    }
}

// May lie outside 0 to 65535.
BfOutputColors::Rgb BfOutputColors::ToLinear(const uint16_t* pixel) const
{
    const xpint32 r = m_decode[pixel[0] & 0x3FFF];
    const xpint32 g = m_decode[pixel[1] & 0x3FFF];
    const xpint32 b = m_decode[pixel[2] & 0x3FFF];
    const auto channel = [&](const xpint32* row) { return (row[0] * r + row[1] * g + row[2] * b) >> 13; };
    return {channel(&m_matrix[0]), channel(&m_matrix[3]), channel(&m_matrix[6])};
}

BfOutputColors::Rgb BfOutputColors::Encode(const Rgb& linear) const
{
    const auto encode = [this](xpint32 value) { return m_encode[std::clamp(value, 0, 65535)]; };
    return {encode(linear[0]), encode(linear[1]), encode(linear[2])};
}

void BfOutputColors::ConvertPixels(const uint16_t* developed, int count, unsigned char* pixels) const
{
    // `write` puts one colour into a pixel of so many numbers.
    const auto convert = [&](auto* to, int numbers, const auto& write) {
        for (int i = 0; i < count; ++i, to += numbers)
            write(Encode(ToLinear(developed + ptrdiff_t{3} * i)), to);
    };
    switch (m_pixmapType) {
    case BF_PIXMAP_RGB8:
        return convert(pixels, 3,
                       [](const Rgb& rgb, uint8_t* pixel) { std::ranges::transform(rgb, pixel, ToByte); });
    case BF_PIXMAP_RGB16:
        return convert(reinterpret_cast<uint16_t*>(pixels), 3,
                       [](const Rgb& rgb, uint16_t* pixel) { std::ranges::copy(rgb, pixel); });
    case BF_PIXMAP_YCBCR8:
        return convert(pixels, 3, [](const Rgb& rgb, uint8_t* pixel) {
            const auto& [r, g, b] = rgb;
            pixel[0] = ToByte((2449 * r + 4809 * g + 934 * b) >> 13);
            pixel[1] = uint8_t(ToByte((-1382 * r - 2714 * g + 4096 * b) >> 13) + 128);
            pixel[2] = uint8_t(ToByte((4096 * r - 3430 * g - 666 * b) >> 13) + 128);
        });
    case BF_PIXMAP_DISPLAY:
        return convert(pixels, 4, [](const Rgb& rgb, uint8_t* pixel) {
            std::ranges::transform(rgb, pixel, ToByte);
            pixel[3] = 255;
        });
    }
}

XpSharedPtr<XpPixmapBase> BfOutputColors::Convert(const XpPixmapRGB16& developed) const
{
    const XpSharedPtr<XpPixmapBase> converted = MakePixmap(developed.width, developed.height);
    if (converted && converted->bytes > 0)
        quor_velmic::VmForRows(0, developed.height - 1, 32, [&](int top, int bottom) {
            const ptrdiff_t rowBytes = converted->bytes / converted->height;
            for (int y = top; y <= bottom; ++y)
                ConvertPixels(developed.Row(y), developed.width, converted->buffer + rowBytes * y);
        });
    return converted;
}
