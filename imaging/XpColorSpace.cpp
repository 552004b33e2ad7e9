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

// Linear light in units of 1/16384 for samples from -32768 on, and the high bytes of the encoded results.
struct ConverterTables
{
    std::array<int16_t, 65536> decode{};
    std::array<uint8_t, 65536> powerEncode;
    std::array<uint8_t, 65536> srgbEncode;

    ConverterTables()
    {
        for (size_t i = 0; i < 32768; ++i)
            decode[32768 + i] =
                int16_t(std::min(std::pow(float(i) / 16384, float(powerGamma)) * 16384, 32767.0f));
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
    {7853, 246, 93, 44, 8255, -107, -29, -20, 8241},
};

template <class Out>
void Convert(const XpColorSteps& steps, unsigned r, unsigned g, unsigned b, Out* outR, Out* outG, Out* outB)
{
    const xpint32 linearR = steps.decode[std::min(r, 32767u)];
    const xpint32 linearG = steps.decode[std::min(g, 32767u)];
    const xpint32 linearB = steps.decode[std::min(b, 32767u)];
    const auto channel = [&](const xpint32* row) {
        const xpint32 sum = row[0] * linearR + row[1] * linearG + row[2] * linearB;
        return steps.encode[std::clamp(sum >> 11, 0, 65535)];
    };
    *outR = Out(channel(steps.matrix));
    *outG = Out(channel(steps.matrix + 3));
    *outB = Out(channel(steps.matrix + 6));
}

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

XpColorSteps XpGetColorSteps(XpColorSpace colorSpace)
{
    const ConverterTables& tables = Tables();
    return {tables.decode.data() + 32768,
            matrices[std::clamp<xpint32>(colorSpace, XpColorSpaceSrgb, XpColorSpaceWideGamut) - 1],
            colorSpace == XpColorSpaceSrgb ? tables.srgbEncode.data() : tables.powerEncode.data()};
}

void ConvertRGB8ForColorSpace(XpColorSpace colorSpace, unsigned r, unsigned g, unsigned b,
                              unsigned char* outR, unsigned char* outG, unsigned char* outB)
{
    Convert(XpGetColorSteps(colorSpace), (r & 255) * 64, (g & 255) * 64, (b & 255) * 64, outR, outG, outB);
}

void ConvertRGB16ForColorSpace(XpColorSpace colorSpace, unsigned r, unsigned g, unsigned b, int16_t* outR,
                               int16_t* outG, int16_t* outB)
{
    Convert(XpGetColorSteps(colorSpace), r & 65535, g & 65535, b & 65535, outR, outG, outB);
}
