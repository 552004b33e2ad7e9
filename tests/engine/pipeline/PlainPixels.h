#pragma once

#include "Property.h"
#include "StagePixels.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <cmath>

// The stages that work pixel by pixel.

// `exposure` is the factor for the camera's levels at which the sensor is saturated.
inline Pixel FadeSaturatedPlainly(const quor_velmic::Property& camera, double exposure, const Pixel& pixel)
{
    const auto [r, g, b] = pixel;
    const auto level = [&](int i) { return int(camera.m_nrParam[i] * exposure); };
    const int sat = level(8), thrR = level(9), thrG = level(10), thrB = level(11);
    const auto& weights = camera.m_dex78F7;
    const int wR = weights[1], wG = weights[0] + weights[3], wB = weights[2];
    if (r <= thrR || g <= thrG || b <= thrB || sat <= thrG)
        return pixel;
    const int d = b < r     ? b > sat ? 128 : 128 * (b - thrB) / (sat - thrB)
                      : r > sat ? 128
                            : 128 * (r - thrR) / (sat - thrR);
    const int e = std::min(128 * (g - thrG) / (sat - thrG), 128);
    const int k = 128 - ((d * e) >> 7);
    const int f = (r - g) * k, h = (b - g) * k;
    const int y = ((wG * g + wR * r + wB * b) * 128 - wR * f - wB * h) >> 14;
    return {(128 * y + f) >> 7, y, (128 * y + h) >> 7};
}

inline Pixel MultiplyPlainly(const quor_velmic::VmParameter& parameter, const Pixel& pixel)
{
    const bool isStandard = parameter.flagHueTurnBlock == 0;
    Pixel out{};
    for (int i = 0; i < 3; ++i) {
        const int16_t* m = &parameter.linearMatrix[3 * i];
        out[i] = std::clamp((m[0] * pixel[0] + m[1] * pixel[1] + m[2] * pixel[2]) >> 10,
                            isStandard ? -4096 : -32767, isStandard ? 8184 : 32767);
    }
    return out;
}

inline Pixel SplitPlainly(const std::array<int16_t, 3>& weights, const Pixel& pixel)
{
    int r = int16_t(pixel[0]), g = int16_t(pixel[1]), b = int16_t(pixel[2]);
    // Strong red or blue light has the other colours below 0.
    const int lowest = std::min(std::max(r, b) - 4096, 0);
    r = std::max(r, lowest), g = std::max(g, lowest);
    const int grey = (2449 * r + 4809 * g + 934 * b) >> 13;
    return {(weights[0] * r + weights[1] * g + weights[2] * b) >> 13, std::clamp(r - grey + 32768, 0, 65535),
            std::clamp(b - grey + 32768, 0, 65535)};
}

// Where shadows and lights begin to lose their colour, and how fast.
struct PlainFade
{
    int low, high;
    int lowSlope, highSlope;

    // `level` and `gain` are what the camera wants; `boost` is 1 at one stop darker.
    PlainFade(const quor_velmic::VmParameter& parameter, int level, int gain, double boost)
    {
        const double exposure = parameter.exposureGain / 64.0;
        const auto& encode = *parameter.mainGammaTable;
        const int encoded = (*parameter.inverseYGammaTable)[gain];
        const int exposed = std::min(int((*parameter.inverseMainGammaTable)[encoded] * exposure), 32767);
        high = (*parameter.yGammaTable)[encode[exposed]];
        if (parameter.exposure < 0) // whatever the contrast
            high = std::max<int>(high, encode[int((*parameter.inverseMainGammaTable)[gain] * exposure)]);
        low = parameter.property->m_chromaSuppress7881 * high / gain;
        high += int(-1200 * boost);
        lowSlope = int(parameter.property->m_chromaSuppress7880 / exposure);
        highSlope = int(150 * boost) + int(level / exposure);
    }
};

inline Pixel FadePlainly(const PlainFade& fade, const Pixel& pixel)
{
    const int y = int16_t(pixel[0]);
    int k = 255;
    if (y < fade.low)
        k -= ((fade.low - y) * fade.lowSlope) >> 12;
    else if (y > fade.high)
        k -= ((y - fade.high) * fade.highSlope) >> 12;
    k = std::clamp(k, 0, 255);
    return {std::max(y, 0), (pixel[1] - 32768) * k / 256 + 32768, (pixel[2] - 32768) * k / 256 + 32768};
}

inline Pixel LookUpPlainly(const quor_velmic::VmLut3D& table, const Pixel& pixel)
{
    const int x = std::clamp<int>(int16_t(pixel[0]), 0, 16383);
    const int y = quor_velmic::VmLut3D::GammaInv()[pixel[1] - 32768] + 32768;
    const int z = quor_velmic::VmLut3D::GammaInv()[pixel[2] - 32768] + 32768;
    const int f0 = x & 511, f1 = y & 2047, f2 = z & 2047;
    const int g0 = 512 - f0, g1 = 2048 - f1, g2 = 2048 - f2;
    const int a = (f0 * g1) >> 3, b = (f0 * f1) >> 3, c = (g0 * f1) >> 3, d = (g0 * g1) >> 3;
    const auto round = [](int product) { return (product + (1 << 18)) >> 19; };
    int w[8] = {512,           round(a * g2), round(b * g2), round(c * g2),
                round(d * f2), round(a * f2), round(b * f2), round(c * f2)};
    for (int k = 1; k < 8; ++k)
        w[0] -= w[k];
    constexpr int corners[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                   {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
    Pixel sum{};
    for (int k = 0; k < 8; ++k) {
        const auto& node =
            table.GetNode((x >> 9) + corners[k][0], (y >> 11) + corners[k][1], (z >> 11) + corners[k][2]);
        sum[0] += w[k] * node.luminance;
        sum[1] += w[k] * node.chroma.red;
        sum[2] += w[k] * node.chroma.blue;
    }
    return {std::clamp(sum[0] >> 9, 0, 32767), std::clamp((sum[1] >> 9) + 32768, 0, 65535),
            std::clamp((sum[2] >> 9) + 32768, 0, 65535)};
}

// `red` and `blue` are the colour differences in the middle tones.
inline Pixel TintPlainly(int red, int blue, const Pixel& pixel)
{
    const int y = pixel[0];
    const double u = y > 14912 ? (16320 - y) / 1408.0 : y < 1344 ? 1 - (1344 - y) / 1344.0 : 1;
    return {y, int(red * u) + 32768, int(blue * u) + 32768};
}

inline Pixel JoinPlainly(const Pixel& pixel)
{
    const int y = pixel[0], cr = pixel[1] - 32768, cb = pixel[2] - 32768;
    const auto limit = [](int value) { return std::clamp(value, 0, 16383); };
    return {limit(y + cr), limit(y - ((1590 * cb + 4172 * cr) >> 13)), limit(y + cb)};
}

inline int GetLuminance(const Pixel& pixel)
{
    return (2449 * pixel[0] + 4809 * pixel[1] + 934 * pixel[2]) >> 11;
}

// Gives a pixel another luminance, and keeps its colour differences. `y` and the result are four times as
// large as the samples.
inline Pixel RelightPlainly(const Pixel& pixel, int y)
{
    const auto [r, g, b] = pixel;
    const int cb = (4096 * b - 1383 * r - 2714 * g) >> 11;
    const int cr = (4096 * r - 3430 * g - 666 * b) >> 11;
    const auto limit = [](int value) { return std::clamp(value >> 13, 0, 65535); };
    y <<= 13;
    return {limit(y + 11485 * cr), limit(y - 2819 * cb - 5850 * cr), limit(y + 14516 * cb)};
}

inline Pixel BendPlainly(const quor_velmic::VmUserParameter& settings, const Pixel& pixel)
{
    if (settings.HasIdentityToneCurves())
        return pixel;
    Pixel out = RelightPlainly(pixel, settings.toneCurves[3].Lookup(GetLuminance(pixel)));
    for (int i = 0; i < 3; ++i)
        out[i] = settings.toneCurves[i].Lookup(out[i]) >> 2;
    return out;
}

// `factor`: how much darker the lens made this place.
inline Pixel LightenPlainly(double factor, const Pixel& pixel)
{
    if (factor == 1)
        return pixel;
    const double lit = GetLuminance(pixel) / factor;
    Pixel out = RelightPlainly(pixel, lit > 0 ? int(std::min(lit, 65535.0)) : 0);
    for (int& value : out)
        value >>= 2;
    return out;
}
