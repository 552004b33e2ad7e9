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

// The four columns of nodes around a pair of colour differences: steps along red, then blue.
constexpr int columns[4] = {0, VmLut3D::Index(0, 1, 0), VmLut3D::Index(0, 0, 1), VmLut3D::Index(0, 1, 1)};

struct Cell
{
    explicit Cell(VmChroma chroma)
    {
        const VmGammaTable& gamma = VmLut3D::GammaInv();
        const int red = gamma[chroma.red] + 32768;
        const int blue = gamma[chroma.blue] + 32768;
        column = VmLut3D::Index(0, red >> 11, blue >> 11);
        alongRed = red & 2047;
        alongBlue = blue & 2047;
    }

    // The weight of a node in column k whose share along luminance is given in 1/512. Rounded down twice.
    int Weight(int k, int share) const
    {
        const int red = k % 2 == 0 ? 2048 - alongRed : alongRed;
        const int blue = k < 2 ? 2048 - alongBlue : alongBlue;
        return (((share * red) >> 3) * blue) >> 19;
    }

    int column;
    int alongRed;
    int alongBlue;
};

struct Sum
{
    void Add(int weight, const VmYcc& node)
    {
        luminance += weight * node.luminance;
        red += weight * node.chroma.red;
        blue += weight * node.chroma.blue;
    }
    VmYcc Get() const { return {int16_t(luminance >> 9), {int16_t(red >> 9), int16_t(blue >> 9)}}; }

    int luminance = 0;
    int red = 0;
    int blue = 0;
};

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
    const Cell cell(colour.chroma);
    const int x = colour.luminance;
    const int fx = x & 511;
    const int corner = cell.column + (x >> 9);
    Sum sum;
    for (int k = 0; k < 4; k++) {
        sum.Add(cell.Weight(k, 512 - fx), GetNode(corner + columns[k]));
        sum.Add(cell.Weight(k, fx), GetNode(corner + columns[k] + 1));
    }
    return sum.Get();
}

void VmLut3D::LookupNodes(VmChroma chroma, int first, int last, VmYcc* results) const
{
    const Cell cell(chroma);
    const int weights[4] = {cell.Weight(0, 512), cell.Weight(1, 512), cell.Weight(2, 512),
                            cell.Weight(3, 512)};
    for (int i = first; i <= std::min(last, size - 2); i++) {
        Sum sum;
        for (int k = 0; k < 4; k++)
            sum.Add(weights[k], GetNode(cell.column + columns[k] + i));
        results[i - first] = sum.Get();
    }
    if (last == size - 1) // stands for 16383, which lies just below it
        results[last - first] = Lookup({16383, chroma});
}

} // namespace quor_velmic
