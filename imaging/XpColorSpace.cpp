#include "XpColorSpace.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

namespace {

using GammaCurve = std::array<uint16_t, 65536>;

constexpr double powerGamma = 2.19921875;

std::unique_ptr<std::array<GammaCurve, 4>> MakeGammaCurves()
{
    auto curves = std::make_unique<std::array<GammaCurve, 4>>();
    for (int i = 0; i < 65536; ++i) {
        const double x = i / 65535.0;
        const size_t at = size_t(i);
        (*curves)[XpPowerDecode][at] = uint16_t(std::pow(x, powerGamma) * 65535);
        (*curves)[XpPowerEncode][at] = uint16_t(std::pow(x, 0.4547069271758437) * 65535);
        (*curves)[XpSrgbDecode][at] =
            i <= 2650 ? uint16_t(i / 12.92) : uint16_t(std::pow((x + 0.055) / 1.055, 2.4) * 65535);
        (*curves)[XpSrgbEncode][at] =
            i <= 205 ? uint16_t(12.92 * i) : uint16_t((1.055 * std::pow(x, 1 / 2.4) - 0.055) * 65535);
    }
    return curves;
}

// Linear light in units of 1/16384, and the high bytes of the encoded results.
struct ConverterTables
{
    std::array<int16_t, 32768> decode;
    std::array<uint8_t, 65536> powerEncode;
    std::array<uint8_t, 65536> srgbEncode;

    ConverterTables()
    {
        for (size_t i = 0; i < decode.size(); ++i)
            decode[i] = int16_t(std::min(std::pow(float(i) / 16384, float(powerGamma)) * 16384, 32767.0f));
        const auto highByte = [](float value) {
            return uint8_t(int(std::clamp(value, 0.0f, 65535.0f)) >> 8);
        };
        for (size_t u = 0; u < 65536; ++u) {
            const float w = float(u) * 1.5259021893143654e-05f;
            powerEncode[u] = highByte(std::pow(w, 0.45470694f) * 65535);
            const float srgb = w > 0.0031308f ? std::pow(w, 0.41666666f) * 1.055f - 0.055f : w * 12.92f;
            srgbEncode[u] = highByte(srgb * 65535);
        }
    }
};

const ConverterTables& Tables()
{
    static const std::unique_ptr<ConverterTables> tables = std::make_unique<ConverterTables>();
    return *tables;
}

// Units of 1/8192; one row for each output channel.
constexpr xpint32 matrices[3][9] = {
    {14308, -6822, 706, -1555, 10613, -867, -96, -740, 9028},
    {9790, -1855, 258, -1555, 10613, -866, -157, -272, 8620},
    {7548, 47, 597, -41, 8385, -152, 3, -134, 8323},
};

struct Converter
{
    const ConverterTables& tables = Tables();
    const xpint32* matrix;
    const uint8_t* encode;

    explicit Converter(xpint32 colorSpace)
        : matrix(matrices[std::clamp(colorSpace, 1, 3) - 1]),
          encode(colorSpace == XpColorSpaceSrgb ? tables.srgbEncode.data() : tables.powerEncode.data())
    {
    }

    template <class Out>
    void Convert(unsigned r, unsigned g, unsigned b, Out* outR, Out* outG, Out* outB) const
    {
        const xpint32 linearR = tables.decode[std::min(r, 32767u)];
        const xpint32 linearG = tables.decode[std::min(g, 32767u)];
        const xpint32 linearB = tables.decode[std::min(b, 32767u)];
        const auto channel = [&](const xpint32* row) {
            const xpint32 sum = row[0] * linearR + row[1] * linearG + row[2] * linearB;
            return encode[std::clamp(sum >> 11, 0, 65535)];
        };
        *outR = Out(channel(matrix));
        *outG = Out(channel(matrix + 3));
        *outB = Out(channel(matrix + 6));
    }
};

} // namespace

const uint16_t* XpGetGammaTable(XpGammaCurve curve)
{
    static const std::unique_ptr<std::array<GammaCurve, 4>> curves = MakeGammaCurves();
    return (*curves)[curve].data();
}

void BuildColorSpaceTables()
{
    Tables();
}

void ConvertRGB8ForColorSpace(xpint32 colorSpace, unsigned r, unsigned g, unsigned b, unsigned char* outR,
                              unsigned char* outG, unsigned char* outB)
{
    Converter(colorSpace).Convert((r & 255) * 64, (g & 255) * 64, (b & 255) * 64, outR, outG, outB);
}

void ConvertRGB16ForColorSpace(xpint32 colorSpace, unsigned r, unsigned g, unsigned b, int16_t* outR,
                               int16_t* outG, int16_t* outB)
{
    Converter(colorSpace).Convert(r & 65535, g & 65535, b & 65535, outR, outG, outB);
}

void ConvertRGB16RowForColorSpace(xpint32 colorSpace, const int16_t* r, const int16_t* g, const int16_t* b,
                                  xpint32 count, unsigned char* out, xpint32 step)
{
    const Converter converter(colorSpace);
    const auto light = [](int16_t sample) { return unsigned(std::max<int16_t>(sample, 0)); };
    for (xpint32 i = 0; i < count; ++i, out += step)
        converter.Convert(light(r[i]), light(g[i]), light(b[i]), out, out + 1, out + 2);
}
