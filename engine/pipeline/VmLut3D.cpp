#include "VmLut3D.h"

#include "VmSaturate.h"

#include <algorithm>
#include <cmath>

namespace quor_velmic {
namespace {

VmGammaTable MakeOddPower(double exponent)
{
    VmGammaTable table;
    for (int i = 1; i <= 32767; i++) {
        table[i] = Saturate16(std::pow(i / 32768.0, exponent) * 32768);
        table[-i] = int16_t(-table[i]);
    }
    table[-32768] = -32767;
    return table;
}

} // namespace

const VmGammaTable& VmLut3D::GammaInv()
{
    static const VmGammaTable table = MakeOddPower(1 / 1.5);
    return table;
}

const VmGammaTable& VmLut3D::GammaFwd()
{
    static const VmGammaTable table = MakeOddPower(1.5);
    return table;
}

VmYcc VmLut3D::NodeColour(int luminance, int red, int blue)
{
    const VmGammaTable& gamma = GammaFwd();
    const auto chroma = [&gamma](int i) { return gamma[std::min(2048 * i - 32768, 32767)]; };
    return {int16_t(std::min(512 * luminance, 16383)), {chroma(red), chroma(blue)}};
}

VmYcc VmLut3D::Lookup(const VmYcc& colour) const
{
    const VmGammaTable& gamma = GammaInv();
    const int x = colour.luminance;
    const int y = gamma[colour.chroma.red] + 32768;
    const int z = gamma[colour.chroma.blue] + 32768;
    const int fx = x & 511;
    const int fy = y & 2047;
    const int fz = z & 2047;
    const int gx = 512 - fx;
    const int gy = 2048 - fy;
    const int gz = 2048 - fz;

    // Along luminance, then red, then blue.
    const int p00 = (gx * gy) >> 3;
    const int p10 = (fx * gy) >> 3;
    const int p01 = (gx * fy) >> 3;
    const int p11 = (fx * fy) >> 3;
    const int weights[4][2] = {{p00, p10}, {p01, p11}, {p00, p10}, {p01, p11}};

    const VmYcc* corner = &m_nodes[Index(x >> 9, y >> 11, z >> 11)];
    constexpr int steps[4] = {0, Index(0, 1, 0), Index(0, 0, 1), Index(0, 1, 1)};
    int luminance = 0;
    int red = 0;
    int blue = 0;
    for (int k = 0; k < 4; k++) {
        const int along = k < 2 ? gz : fz;
        for (int d = 0; d < 2; d++) {
            const int weight = (weights[k][d] * along) >> 19;
            const VmYcc& node = corner[steps[k] + d];
            luminance += weight * node.luminance;
            red += weight * node.chroma.red;
            blue += weight * node.chroma.blue;
        }
    }
    return {int16_t(luminance >> 9), {int16_t(red >> 9), int16_t(blue >> 9)}};
}

} // namespace quor_velmic
