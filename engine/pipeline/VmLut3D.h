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

    // Luminance, red and blue difference of a node, each with that of its neighbour along blue: a loop over
    // pixels reads the eight corners of a cube with two loads, ready to be multiplied in pairs.
    struct Node
    {
        std::array<int16_t, 2> luminance;
        std::array<int16_t, 2> red;
        std::array<int16_t, 2> blue;
        std::array<int16_t, 2> unused;
    };

    // Nodes that follow each other along luminance are neighbours in memory.
    static constexpr int Index(int luminance, int red, int blue)
    {
        return luminance + size * (blue + size * red);
    }
    const Node* Nodes() const { return m_nodes.data(); }

    VmYcc GetNode(int luminance, int red, int blue) const { return GetNode(Index(luminance, red, blue)); }
    void SetNode(int luminance, int red, int blue, const VmYcc& node)
    {
        const int index = Index(luminance, red, blue);
        SetNode(m_nodes[index], 0, node);
        if (blue > 0)
            SetNode(m_nodes[index - Index(0, 0, 1)], 1, node);
    }

    // Only for making other tables. It rounds weights down, while VmTask3DLut, which looks up the pixels,
    // rounds them to the nearest: these results are up to about 1.4 % smaller.
    VmYcc Lookup(const VmYcc& colour) const;
    // The same for one pair of colour differences at the luminance of nodes first to last.
    void LookupNodes(VmChroma chroma, int first, int last, VmYcc* results) const;

private:
    VmYcc GetNode(int index) const
    {
        const Node& node = m_nodes[index];
        return {node.luminance[0], {node.red[0], node.blue[0]}};
    }
    static void SetNode(Node& node, int i, const VmYcc& colour)
    {
        node.luminance[i] = colour.luminance;
        node.red[i] = colour.chroma.red;
        node.blue[i] = colour.chroma.blue;
    }

    std::array<Node, nodeCount> m_nodes{};
};

} // namespace quor_velmic
