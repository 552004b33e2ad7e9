#include "VmYcCompLut.h"

#include "Property.h"
#include "VmRows.h"
#include "VmSaturate.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace quor_velmic {
namespace {

// A full turn of the hue is 512, from blue minus luminance towards red minus luminance. Luminance and
// colour differences are those of 8-bit pictures times 64.
constexpr int fullTurn = 512;
constexpr int maxLuma = 255 * 64;
constexpr int maxChroma = 8160;

// The knee of each hue, 16 apart. Luminance, then the colour that the gamut holds there in both variants.
constexpr std::array<int, 33> kneeLuma = {2653,  3513,  4330,  5168, 6102,  6567,  6189,  5846,  5507,
                                          5145,  5608,  7472,  9111, 10676, 12291, 14100, 13666, 12806,
                                          11989, 11151, 10217, 9752, 10130, 10473, 10812, 11174, 10711,
                                          8847,  7208,  5643,  4028, 2219,  2653};
constexpr std::array<int, 33> kneeChroma[2] = {
    {7737, 7248, 6783, 6306, 5782, 7158, 7534, 7786, 8036, 8305, 7970, 6621, 5482, 6406, 7396, 8469, 8200,
     7682, 7190, 6685, 6132, 7655, 8584, 8897, 9186, 9494, 8937, 7063, 5611, 6346, 7130, 8001, 7737},
    {7745, 7508, 7148, 6685, 6190, 7627, 7858, 8091, 8340, 8504, 7907, 6525, 5358, 6230, 7177, 8232, 8055,
     7556, 7078, 6583, 6039, 7432, 7895, 8159, 8405, 8647, 8085, 6563, 5315, 6090, 6904, 7925, 7745}};
constexpr std::array<int, 7> sectorGain[2] = {{160, 160, 160, 160, 160, 192, 160},
                                              {160, 160, 160, 160, 160, 179, 160}};

// Arctangent of k / 32.
constexpr std::array<int, 33> atanTable = {0,  2,  5,  7,  10, 12, 15, 17, 19, 22, 24, 26, 29, 31, 33, 35, 37,
                                           39, 41, 43, 45, 47, 49, 50, 52, 54, 55, 57, 58, 59, 61, 62, 64};

// Curves of the file hold any 16-bit values, so products need 64 bits.
using Int = int64_t;

// Interpolates a table of n steps over 0..range; what lies beyond gets the last entry.
template <class Value>
Int InterpTable(Int v, const Value* table, int n, int range)
{
    const Int q = ((v * 2048) / range * n * 256) >> 11;
    const Int i = q >> 8;
    if (i >= n)
        return table[n];
    const Int fraction = q & 255;
    return (fraction * table[i + 1] + (256 - fraction) * table[i]) >> 8;
}

// A curve over 0..2048 that is finer near 0.
Int InterpSegments(Int v, const std::array<uint16_t, 29>& curve)
{
    if (v <= 256)
        return InterpTable(v, &curve[0], 16, 256);
    if (v <= 512)
        return InterpTable(v - 256, &curve[16], 4, 256);
    if (v <= 1024)
        return InterpTable(v - 512, &curve[20], 4, 512);
    return InterpTable(v - 1024, &curve[24], 4, 1024);
}

struct YCbCr
{
    Int y, cb, cr;
};

Int Hue(Int cb, Int cr)
{
    const auto angle = [](Int r) {
        const Int a = InterpTable(std::abs(r), atanTable.data(), 32, 512);
        return r < 0 ? -a : a;
    };
    if (std::abs(cb) >= std::abs(cr)) {
        const Int a = cb == 0 ? 0 : angle((cr * 512) / cb);
        return cb < 0 ? a + fullTurn / 2 : cr < 0 ? a + fullTurn : a;
    }
    const Int a = angle((cb * 512) / cr);
    return cr >= 0 ? fullTurn / 4 - a : 3 * fullTurn / 4 - a;
}

class Compensation
{
public:
    explicit Compensation(const VmYcCompLut::Input& input)
        : m_input(input), m_sectorGain(sectorGain[input.variant])
    {
        for (size_t k = 0; k < m_kneeChroma.size(); k++)
            m_kneeChroma[k] = (Int(std::max(input.strength, 0)) * kneeChroma[input.variant][k]) >> 7;
    }

    // Some curves leave no room between the gamut and the colours to be pulled into it.
    bool IsPossible() const
    {
        return m_input.limitCurve[7] < 128 && Share(*std::ranges::max_element(m_sectorGain)) >= 1;
    }

    YCbCr Apply(YCbCr colour) const
    {
        const Int mag = std::max(std::abs(colour.cb), std::abs(colour.cr));
        const Int hue = Hue(colour.cb, colour.cr);
        const Int gain = InterpTable(hue, m_sectorGain.data(), 6, fullTurn);
        const Int share = Share(gain);
        const Int kneeY = InterpTable(hue, kneeLuma.data(), 32, fullTurn);
        const Int kneeC = (share * InterpTable(hue, m_kneeChroma.data(), 32, fullTurn)) >> 7;
        Compress(colour, mag, kneeY, kneeC, gain, share);

        const Int largest = std::max(std::abs(colour.cb), std::abs(colour.cr));
        if (largest > maxChroma) {
            const Int scale = maxChroma * 128 / largest;
            colour.cb = (colour.cb * scale) >> 7;
            colour.cr = (colour.cr * scale) >> 7;
        }
        return colour;
    }

private:
    // How much of the knee's colour stays free of compression, 128 = all.
    Int Share(Int gain) const
    {
        const Int e = m_input.limitCurve[7];
        return 128 - ((((e * 512) / (128 - e)) * (gain - 128)) >> 9);
    }

    // Moves a colour from outside the gamut to the side of a larger triangle: the farther out, the larger.
    void Compress(YCbCr& colour, Int mag, Int kneeY, Int kneeC, Int gain, Int share) const
    {
        // Below the knee everything is mirrored, so that the gamut always narrows towards maxLuma.
        const bool isUpper = colour.y >= kneeY;
        const Int y = isUpper ? colour.y : maxLuma - colour.y;
        const Int knee = isUpper ? kneeY : maxLuma - kneeY;
        const Int depth = maxLuma - knee;
        const Int limit = ((((maxLuma - y) * 512) / depth) * kneeC) >> 9;
        if (limit >= mag)
            return;

        const Int k = (gain * 512) / share;
        const Int reach = (limit * k) >> 9;
        const Int excess = limit == 0 || reach == limit ? 0 : ((mag - limit) * 512) / (reach - limit);
        const Int compressed = InterpTable(excess, m_input.limitCurve.data(), 7, 512);
        const Int top = (((((k - 512) * compressed) >> 9) + 128) * kneeC) >> 7;

        Int target = knee;
        if ((((y * 512) / knee) * top) >> 9 >= mag)
            target = int32_t(((((top * y) * 512) / (depth * mag + top * y)) * maxLuma) >> 9);
        const Int weight = InterpSegments(((maxLuma - y) * 2048) / depth,
                                          isUpper ? m_input.upperBlendCurve : m_input.lowerBlendCurve);
        const Int newY = (target * weight + y * (128 - weight)) >> 7;
        const Int scale = ((top * (maxLuma - newY)) * 512) / (depth * mag);
        colour.cb = (scale * colour.cb) >> 9;
        colour.cr = (scale * colour.cr) >> 9;
        colour.y = isUpper ? newY : maxLuma - newY;
    }

    const VmYcCompLut::Input& m_input;
    const std::array<int, 7>& m_sectorGain;
    std::array<Int, 33> m_kneeChroma;
};

YCbCr ToYCbCr(const VmYcc& colour)
{
    const double y = colour.luminance / 16384.0;
    const double r = colour.chroma.red / 16384.0 + y;
    const double b = colour.chroma.blue / 16384.0 + y;
    const double g = (y - 0.298988373 * r - 0.113991389 * b) * 1.7035187805569318;
    return {Int(16320 * y), Int(((0.5 * b + 0.5 - 0.1687 * r - 0.3313 * g) * 255 - 128) * 64),
            Int(((-0.0813 * b + 0.5 + 0.5 * r - 0.4187 * g) * 255 - 128) * 64)};
}

VmYcc FromYCbCr(const YCbCr& colour)
{
    // Whole 8-bit steps.
    const Int luma = colour.y / 64;
    const Int cbCode = colour.cb / 64 + 128;
    const Int crCode = colour.cr / 64 + 128;
    const double cb = double(cbCode) / 255 - 0.5;
    const double cr = double(crCode) / 255 - 0.5;
    return {Saturate16(double(luma) * 64.25098039215686 - 1),
            {Saturate16((cb * 0.000037 + cr * 1.401988) * 16384 - 1),
             Saturate16((cb * 1.771978 + cr * 0.000135) * 16384 - 1)}};
}

} // namespace

VmYcCompLut::Input VmYcCompLut::Select(const Property& property)
{
    return {property.m_styleValue == -1 || property.m_styleValue == 0 ? 0 : 1, property.m_nrParam[15],
            property.m_nrCurve788A, property.m_nrCurve788B, property.m_nrCurve788C};
}

void VmYcCompLut::Make(const Input& input, VmLut3D& table)
{
    const Compensation compensation(input);
    const bool isPossible = compensation.IsPossible();
    VmForRows(0, VmLut3D::size - 1, 2, [&](int from, int to) {
        for (int red = from; red <= to; red++) {
            for (int blue = 0; blue < VmLut3D::size; blue++) {
                for (int luminance = 0; luminance < VmLut3D::size; luminance++) {
                    const YCbCr colour = ToYCbCr(VmLut3D::NodeColour(luminance, red, blue));
                    table.SetNode(luminance, red, blue,
                                  FromYCbCr(isPossible ? compensation.Apply(colour) : colour));
                }
            }
        }
    });
}

} // namespace quor_velmic
