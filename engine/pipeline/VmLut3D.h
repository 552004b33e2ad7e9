#pragma once

#include "VmGammaTable.h"
#include "VmLut2D.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

// Luminance (0..16383) with the two colour differences.
struct VmYcc
{
    int16_t luminance;
    VmChroma chroma;

    bool operator==(const VmYcc&) const = default;
};

// Maps a colour to a new one, by trilinear interpolation between 33 x 33 x 33 nodes. Along the two
// colour differences the nodes are spaced evenly after GammaInv, so they lie close together near grey.
class VmLut3D
{
public:
    static constexpr int size = 33;
    static constexpr int nodeCount = size * size * size;

    // A colour's place on the grid, in units of 1/512 node along luminance and 1/2048 node along the
    // colour differences, is (luminance, GammaInv[red] + 32768, GammaInv[blue] + 32768).
    static const VmGammaTable& GammaInv();
    static const VmGammaTable& GammaFwd();

    // The colour that a node stands for.
    static VmYcc NodeColour(int luminance, int red, int blue);

    // Nodes that follow each other along luminance are neighbours in memory: a loop over pixels reads
    // the eight corners of a cube with four loads of 12 bytes (or 16, there is room after the last).
    static constexpr int Index(int luminance, int red, int blue)
    {
        return luminance + size * (blue + size * red);
    }
    const VmYcc* Nodes() const { return m_nodes.data(); }

    const VmYcc& GetNode(int luminance, int red, int blue) const
    {
        return m_nodes[Index(luminance, red, blue)];
    }
    void SetNode(int luminance, int red, int blue, const VmYcc& node)
    {
        m_nodes[Index(luminance, red, blue)] = node;
    }

    // For the makers of tables. Its weights are rounded down; those of the pixels are rounded to the
    // nearest (see VmTask3DLut), so the two differ by a few units.
    VmYcc Lookup(const VmYcc& colour) const;
    // The same for one pair of colour differences at the luminance of nodes first to last.
    void LookupNodes(VmChroma chroma, int first, int last, VmYcc* results) const;

private:
    std::array<VmYcc, nodeCount + 1> m_nodes{};
};

} // namespace quor_velmic
