#include "BfOutputColors.h"

#include "VmRows.h"
#include "XpColorSpace.h"

#include <array>

namespace {

using Rgb = std::array<xpint32, 3>;

// Curves and matrix on the way from the working space to a colour space.
class Converter
{
public:
    explicit Converter(int colorSpace)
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

    // In linear light; may lie outside 0 to 65535.
    Rgb Convert(const uint16_t* pixel) const
    {
        const xpint32 r = m_decode[pixel[0] & 0x3FFF];
        const xpint32 g = m_decode[pixel[1] & 0x3FFF];
        const xpint32 b = m_decode[pixel[2] & 0x3FFF];
        const auto channel = [&](const xpint32* row) { return (row[0] * r + row[1] * g + row[2] * b) >> 13; };
        return {channel(&m_matrix[0]), channel(&m_matrix[3]), channel(&m_matrix[6])};
    }

    xpint32 Encode(xpint32 value) const { return m_encode[std::clamp(value, 0, 65535)]; }

private:
    std::array<uint16_t, 0x4000> m_decode; // of 14-bit samples
    std::array<xpint32, 9> m_matrix;       // in units of 1/8192
    const uint16_t* m_encode;
};

// Exactly what files are read with, backwards: cut off or rounded otherwise, pictures change with every save.
uint8_t ToByte(xpint32 sample)
{
    return uint8_t((sample * 255 + 32768) >> 16);
}

// `write` makes one pixel from its linear colour.
template <class Pixmap, class Write>
XpSharedPtr<Pixmap> Convert(const XpPixmapRGB16& developed, int colorSpace, Write write)
{
    auto converted = std::make_shared<Pixmap>();
    if (converted->CreateZeroed(developed.width, developed.height) != XpOK)
        return {};
    const Converter converter(colorSpace);
    quor_velmic::VmForRows(0, developed.height - 1, 32, [&](int top, int bottom) {
        for (int y = top; y <= bottom; ++y) {
            const uint16_t* from = developed.Row(y);
            auto* to = converted->Row(y);
            for (int x = 0; x < developed.width; ++x, from += 3, to += Pixmap::components)
                write(converter, converter.Convert(from), to);
        }
    });
    return converted;
}

} // namespace

XpSharedPtr<XpPixmapRGB8> ConvertToRGB8(const XpPixmapRGB16& developed, int colorSpace)
{
    return Convert<XpPixmapRGB8>(developed, colorSpace,
                                 [](const Converter& converter, const Rgb& linear, uint8_t* pixel) {
                                     for (int i = 0; i < 3; ++i)
                                         pixel[i] = ToByte(converter.Encode(linear[i]));
                                 });
}

XpSharedPtr<XpPixmapNSImageRGBA8> ConvertToRGBA8(const XpPixmapRGB16& developed, int colorSpace)
{
    return Convert<XpPixmapNSImageRGBA8>(developed, colorSpace,
                                         [](const Converter& converter, const Rgb& linear, uint8_t* pixel) {
                                             for (int i = 0; i < 3; ++i)
                                                 pixel[i] = ToByte(converter.Encode(linear[i]));
                                             pixel[3] = 255;
                                         });
}

XpSharedPtr<XpPixmapRGB16> ConvertToRGB16(const XpPixmapRGB16& developed, int colorSpace)
{
    return Convert<XpPixmapRGB16>(developed, colorSpace,
                                  [](const Converter& converter, const Rgb& linear, uint16_t* pixel) {
                                      for (int i = 0; i < 3; ++i)
                                          pixel[i] = uint16_t(converter.Encode(linear[i]));
                                  });
}

XpSharedPtr<XpPixmapYCbCr8> ConvertToYCbCr8(const XpPixmapRGB16& developed, int colorSpace)
{
    return Convert<XpPixmapYCbCr8>(
        developed, colorSpace, [](const Converter& converter, const Rgb& linear, uint8_t* pixel) {
            const xpint32 r = converter.Encode(linear[0]);
            const xpint32 g = converter.Encode(linear[1]);
            const xpint32 b = converter.Encode(linear[2]);
            pixel[0] = ToByte((2449 * r + 4809 * g + 934 * b) >> 13);
            pixel[1] = uint8_t(ToByte((-1382 * r - 2714 * g + 4096 * b) >> 13) + 128);
            pixel[2] = uint8_t(ToByte((4096 * r - 3430 * g - 666 * b) >> 13) + 128);
        });
}
