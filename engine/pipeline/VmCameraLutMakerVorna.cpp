#include "VmCameraLutMakerVorna.h"

#include "Property.h"
#include "VmSaturate.h"

#include <algorithm>
#include <cmath>

namespace quor_velmic {
namespace {

using Gains = std::array<int16_t, 8>;

// The sums wrap at 16 bits, as the cameras' values expect.
Gains Blend(const Property& p, const std::array<int16_t, 4>& weights)
{
    Gains gains;
    for (int i = 0; i < 8; i++) {
        const int64_t sum = int64_t(weights[0]) * p.m_lut7843[i] + int64_t(weights[1]) * p.m_lut7844[i] +
                            int64_t(weights[2]) * p.m_lut7845[i] + int64_t(weights[3]) * p.m_lut7846[i];
        gains[i] = int16_t(p.m_lut7842[i] + int(int32_t(sum) >> 10));
    }
    return gains;
}

Gains Add(const Gains& a, const Gains& b)
{
    Gains sum;
    for (int i = 0; i < 8; i++)
        sum[i] = int16_t(a[i] + b[i]);
    return sum;
}

Gains SelectGains(const Property& p, int whiteBalanceMode)
{
    switch (whiteBalanceMode) {
    case 1:
        return p.m_isDefaultRecord ? p.m_lut7841 : Blend(p, p.m_lut7848);
    case 7:
    case 8:
    case 9:
    case 10:
        return Add(p.m_lut7842, p.m_lut7845);
    case 11:
        return Add(p.m_lut7842, p.m_lut7843);
    case 12:
        return Add(p.m_lut7842, p.m_lut7846);
    case 13:
        return Blend(p, p.m_lut7847);
    default:
        return Add(p.m_lut7842, p.m_lut7844);
    }
}

// The corrections work on two axes of their own; this takes a result back to colour differences.
VmChroma ToChroma(double x, double y)
{
    return {Saturate16(64 * (1.401988 * x + 0.000037 * y)), Saturate16(64 * (0.000135 * x + 1.771978 * y))};
}

VmChroma ApplyGains(const VmCameraLutMakerVorna::Input& input, VmChroma chroma)
{
    const Gains& gains = input.gains;
    const double a = chroma.red * 0.015625;
    const double b = chroma.blue * 0.015625;
    const double p = 1.509332 * a + 0.194186 * b;
    const double q = 0.509332 * a + 1.194186 * b;
    const double p2 = p + q * gains[q >= 0 ? 0 : 2] * 0.0009765625;
    const double q2 = q + p * gains[p >= 0 ? 1 : 3] * 0.0009765625;
    double x = p2 * gains[p2 >= 0 ? 5 : 7] * 0.0009765625;
    double y = q2 * gains[q2 >= 0 ? 4 : 6] * 0.0009765625;
    if (input.isLimited) {
        x = std::clamp(x, -128.0, 127.0);
        y = std::clamp(y, -128.0, 127.0);
    }
    return ToChroma(x, y);
}

VmChroma PullToCentre(const VmCameraLutMakerVorna::Input& input, VmChroma chroma)
{
    const double a = chroma.red * 0.015625;
    const double b = chroma.blue * 0.015625;
    const double u = 0.564341 * b - 0.000054 * a;
    const double v = 0.713273 * a - 0.000015 * b;
    const int quadrant =
        (u < input.pullThresholds[0] * 0.015625 ? 1 : 0) + (v < input.pullThresholds[1] * 0.015625 ? 2 : 0);
    const double centreU = input.pullCentres[2 * quadrant] * 0.015625;
    const double centreV = input.pullCentres[2 * quadrant + 1] * 0.015625;
    const double du = u - centreU;
    const double dv = v - centreV;

    const double distance = std::sqrt(du * du + dv * dv) * 0.0009765625 * input.pullScale[quadrant];
    const double at0 = input.pullLevels[0] * 0.0009765625;
    const double at16 = input.pullLevels[1] * 0.0009765625;
    const double at32 = input.pullLevels[2] * 0.0009765625;
    const double level = distance < 16   ? (at0 - at16) * 0.0625 * (16 - distance) + at16
                         : distance < 32 ? (at16 - at32) * 0.0625 * (32 - distance) + at32
                         : distance < 64 ? at32 * 0.03125 * (64 - distance)
                                         : 0;
    const double pull = std::clamp(input.pullStrength[quadrant] * 0.0009765625 * level, 0.0, 1.0);
    return ToChroma((1 - pull) * dv + centreV, (1 - pull) * du + centreU);
}

} // namespace

VmCameraLutMakerVorna::Input VmCameraLutMakerVorna::Select(const Property& property, int whiteBalanceMode,
                                                           int flagHueTurnBlock)
{
    Input input;
    input.isIdentity = property.m_cameraClass > 255;
    input.gains = SelectGains(property, whiteBalanceMode);
    input.isLimited = flagHueTurnBlock == 0;
    input.isPulled = property.m_lutMode == 0;
    if (input.isPulled) {
        input.pullThresholds = property.m_lut76C3;
        input.pullCentres = property.m_lut784E;
        input.pullLevels = {property.m_lut784B, property.m_lut784A, property.m_lut7849};
        input.pullStrength = property.m_lut784C;
        input.pullScale = property.m_lut784D;
    }
    return input;
}

void VmCameraLutMakerVorna::Make(const Input& input, VmLut2D& table)
{
    table.InitIdentity();
    if (input.isIdentity)
        return;
    for (int row = 0; row < VmLut2D::size; row++) {
        for (int column = 0; column < VmLut2D::size; column++) {
            const VmChroma chroma = ApplyGains(input, table.Get(row, column));
            table.Set(row, column, input.isPulled ? PullToCentre(input, chroma) : chroma);
        }
    }
}

} // namespace quor_velmic
