#include "VmPrivateColorGamma.h"

#include "VmSaturate.h"
#include "XpColorWay.h"

#include <algorithm>
#include <cmath>

namespace quor_velmic {
namespace {

// From linear R, G, B to the engine's primaries, 8192 = 1.0.
struct Matrix
{
    int m[9];
};

constexpr Matrix adobeMatrix{{7049, 1230, -87, 1046, 6522, 624, 161, 228, 7803}};
constexpr Matrix srgbMatrix{{5042, 3234, -84, 748, 6845, 599, 115, 595, 7481}};

struct Rgb
{
    int r, g, b;
};

Rgb Multiply(const Matrix& matrix, const Rgb& c)
{
    const int* m = matrix.m;
    return {(m[0] * c.r + m[1] * c.g + m[2] * c.b) >> 13, (m[3] * c.r + m[4] * c.g + m[5] * c.b) >> 13,
            (m[6] * c.r + m[7] * c.g + m[8] * c.b) >> 13};
}

// Single precision throughout.
template <class Curve>
VmGammaTable MakeTable(Curve curve)
{
    VmGammaTable table;
    for (int i = 1; i <= 32767; i++)
        table[i] = Saturate16(double(curve(float(i) / 16384) * 16384));
    return table;
}

VmGammaTable MakeSrgbTable()
{
    VmGammaTable table = MakeTable([](float x) {
        return x > 0.04045F ? std::pow((x + 0.055F) * 0.94786733F, 2.4F) // 1 / 1.055
                            : x * 0.07739938F;                           // 1 / 12.92
    });
    for (int i = 1; i <= 32767; i++)
        table[-i] = table[i] == 32767 ? -32768 : int16_t(-table[i]);
    table[-32768] = -32768;
    return table;
}

int EncodeOdd(const VmGammaTable& encode, int c)
{
    return c < 0 ? -encode[std::min(-c, 32767)] : encode[std::min(c, 32767)];
}

} // namespace

const VmGammaTable& VmPrivateColorGamma::AdobeToLinear()
{
    static const VmGammaTable table = MakeTable([](float x) { return std::pow(x, 2.19921875F); });
    return table;
}

const VmGammaTable& VmPrivateColorGamma::LinearToAdobe()
{
    static const VmGammaTable table = MakeTable([](float x) { return std::pow(x, 0.45470694F); });
    return table;
}

const VmGammaTable& VmPrivateColorGamma::SrgbToLinear()
{
    static const VmGammaTable table = MakeSrgbTable();
    return table;
}

void VmPrivateColorGamma::ConvertYcc(XpColorSpace colorSpace, VmYcc* colours, int count)
{
    const bool isAdobe = colorSpace == XpColorSpaceAdobeRgb;
    const VmGammaTable& decode = isAdobe ? AdobeToLinear() : SrgbToLinear();
    const VmGammaTable& encode = LinearToAdobe();
    const Matrix matrix = isAdobe ? adobeMatrix : srgbMatrix;

    for (VmYcc* colour = colours; colour != colours + count; colour++) {
        const int y = colour->luminance;
        const int ry = colour->chroma.red;
        const int by = colour->chroma.blue;
        const int gy = -((4172 * ry + 1591 * by) >> 13);
        const Rgb own = Multiply(
            matrix, {decode[Saturate16(y + ry)], decode[Saturate16(y + gy)], decode[Saturate16(y + by)]});
        const int r = EncodeOdd(encode, own.r);
        const int g = EncodeOdd(encode, own.g);
        const int b = EncodeOdd(encode, own.b);
        const int y2 = (2449 * r + 4809 * g + 934 * b) >> 13;
        *colour = {Saturate16(y2), {Saturate16(r - y2), Saturate16(b - y2)}};
    }
}

void VmPrivateColorGamma::ConvertRgb16ToPlanes(XpColorSpace colorSpace, const uint16_t* rgb, uint16_t* red,
                                               uint16_t* green, uint16_t* blue, int count)
{
    uint16_t* const planes[] = {red, green, blue};
    for (int i = 0; i < count; i++)
        for (uint16_t* const plane : planes)
            plane[i] = *rgb++;
    XpColorWay::ToWorkingSpace(colorSpace).Convert(planes, count, planes);
    for (uint16_t* const plane : planes)
        for (int i = 0; i < count; i++)
            plane[i] = static_cast<uint16_t>(std::min((plane[i] + 2) >> 2, 16383));
}

} // namespace quor_velmic
