#include "VmCubeKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// Distances, places and weights have 32 bits: half as many pixels fit into a vector.
constexpr int lanePixels = laneCount / 2;

// Each colour fills 16 bytes. FirstColours and LastColours interleave two vectors colour by colour, and
// AddNeighbours adds up neighbouring colours of such vectors.
#if VM_LANE_BYTES == 64
typedef int64_t Quads __attribute__((vector_size(64)));
Wide FirstColours(Wide a, Wide b)
{
    return (Wide)__builtin_shufflevector((Quads)a, (Quads)b, 0, 1, 8, 9, 2, 3, 10, 11);
}
Wide LastColours(Wide a, Wide b)
{
    return (Wide)__builtin_shufflevector((Quads)a, (Quads)b, 4, 5, 12, 13, 6, 7, 14, 15);
}
Wide AddNeighbours(Wide first, Wide last)
{
    return (Wide)__builtin_shufflevector((Quads)first, (Quads)last, 0, 1, 4, 5, 8, 9, 12, 13) +
           (Wide)__builtin_shufflevector((Quads)first, (Quads)last, 2, 3, 6, 7, 10, 11, 14, 15);
}
#elif VM_LANE_BYTES == 32
Wide FirstColours(Wide a, Wide b)
{
    return __builtin_shufflevector(a, b, 0, 1, 2, 3, 8, 9, 10, 11);
}
Wide LastColours(Wide a, Wide b)
{
    return __builtin_shufflevector(a, b, 4, 5, 6, 7, 12, 13, 14, 15);
}
Wide AddNeighbours(Wide first, Wide last)
{
    return FirstColours(first, last) + LastColours(first, last);
}
#else
Wide FirstColours(Wide a, Wide)
{
    return a;
}
Wide LastColours(Wide, Wide b)
{
    return b;
}
Wide AddNeighbours(Wide first, Wide last)
{
    return first + last;
}
#endif

// Loads half of the colours for every fourth pixel, which are two neighbours along luminance for each.
Samples LoadColours(const int16_t* nodes, const int32_t* places, int half)
{
#if VM_LANE_BYTES == 64
    const auto load = [&](int pixel) {
        return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(nodes + places[pixel]));
    };
    return (Samples)_mm512_inserti64x4(_mm512_castsi256_si512(load(8 * half)), load(8 * half + 4), 1);
#elif VM_LANE_BYTES == 32
    return Load(nodes + places[4 * half]);
#else
    return Load(nodes + places[0] + 8 * half);
#endif
}

// Repeats one of every four numbers.
template <int number>
Samples Spread(Wide numbers)
{
#if VM_LANE_BYTES == 64
    return (Samples)_mm512_shuffle_epi32((__m512i)numbers, static_cast<_MM_PERM_ENUM>(number * 0x55));
#elif VM_LANE_BYTES == 32
    return (Samples)_mm256_shuffle_epi32((__m256i)numbers, number * 0x55);
#else
    return (Samples)__builtin_shufflevector(numbers, numbers, number, number, number, number);
#endif
}

// The weights of the eight colours around each pixel, together 512. They stand in pairs of neighbours along
// blue, the lower one first, and in the order of LoadColours.
struct Weights
{
    Weights() = default;

    // Takes the pixel's distances from the lowest of the eight.
    Weights(Wide luminance, Wide red, Wide blue)
    {
        // Numbers of at most 15 bits.
        const auto multiply = [](Wide a, Wide b) { return SumOfProducts((Samples)a, (Samples)b); };
        const auto getUpper = [&](Wide share) { return (share * blue + (1 << 18)) >> 3 & ~0xFFFF; };
        const auto getPair = [&](Wide share) {
            return (share * (2048 - blue) + (1 << 18)) >> 19 | getUpper(share);
        };
        const Wide alongLuminance = getPair(multiply(luminance, 2048 - red) >> 3);
        const Wide alongBoth = getPair(multiply(luminance, red) >> 3);
        const Wide alongRed = getPair(multiply(512 - luminance, red) >> 3);
        const Wide alongBlue = getUpper(multiply(512 - luminance, 2048 - red) >> 3);
        const Wide others = alongLuminance + alongBoth + alongRed + alongBlue;
        const Wide lowest = ((512 - SumOfProducts((Samples)others, All(1))) & 0xFFFF) | alongBlue;

        lowerRed[0] = FirstColours(lowest, alongLuminance);
        lowerRed[1] = LastColours(lowest, alongLuminance);
        upperRed[0] = FirstColours(alongRed, alongBoth);
        upperRed[1] = LastColours(alongRed, alongBoth);
    }

    Wide lowerRed[2], upperRed[2];
};

// What is known about a block of pixels before it gets its new colours. Places and weights are in the order
// of FirstPairs and LastPairs.
struct Block
{
    alignas(64) int16_t differences[2][blockPixels]{}; // places on the grid
    alignas(64) int32_t places[blockPixels];           // of the lowest of the eight colours
    Weights weights[blockPixels / lanePixels];
};

// Locate finds the eight colours of the table around each pixel and their weights, LookUp mixes them.
class Cube
{
public:
    explicit Cube(const VmColourCube& cube)
        : m_lowerRed(cube.nodes), m_upperRed(cube.nodes + cube.alongRed),
          m_steps(PairWeights(cube.alongRed, cube.alongBlue))
    {
    }

    void Locate(Samples luminance, Block& block, int i) const
    {
        const Samples red = SwitchOffset(Load(block.differences[0] + i));
        const Samples blue = SwitchOffset(Load(block.differences[1] + i));
        const auto locate = [&](int pixel, auto pairs) {
            const auto widen = [&](Samples a) { return (Wide)pairs(a, Samples{}); };
            const Samples cells = pairs((Samples)((Unsigned)red >> 11), (Samples)((Unsigned)blue >> 11));
            StoreWide(block.places + pixel, widen(luminance >> 9 << 3) + SumOfProducts(cells, m_steps));
            block.weights[pixel / lanePixels] = {widen(luminance & 511), widen(red & 2047),
                                                 widen(blue & 2047)};
        };
        locate(i, [](Samples a, Samples b) { return FirstPairs(a, b); });
        locate(i + lanePixels, [](Samples a, Samples b) { return LastPairs(a, b); });
    }

    void LookUp(const Block& block, int i, const Pixels& pixels) const
    {
        const int32_t* places = block.places + i;
        const Weights* weights = block.weights + i / lanePixels;
        const Samples a = MixTwo<0>(places, weights[0]), b = MixTwo<2>(places, weights[0]);
        const Samples c = MixTwo<0>(places + lanePixels, weights[1]);
        const Samples d = MixTwo<2>(places + lanePixels, weights[1]);

        // Sorts them into luminance, red and blue.
        const Samples ac = FirstPairs(a, c), bd = FirstPairs(b, d);
        const Samples ca = LastPairs(a, c), db = LastPairs(b, d);
        const Samples even = FirstPairs(ac, bd), odd = FirstPairs(ca, db);
        pixels.Set(0, Larger(FirstPairs(even, odd), Samples{}));
        pixels.Set(1, SwitchOffset(LastPairs(even, odd)));
        pixels.Set(2, SwitchOffset(FirstPairs(LastPairs(ac, bd), LastPairs(ca, db))));
    }

private:
    // Returns luminance, red, blue and an unused sample for two of every four pixels.
    template <int pixel>
    Samples MixTwo(const int32_t* places, const Weights& weights) const
    {
        return Narrow(Mix<pixel>(places + pixel, weights), Mix<pixel + 1>(places + pixel + 1, weights));
    }

    template <int pixel>
    Wide Mix(const int32_t* places, const Weights& weights) const
    {
        const auto mix = [&](int half) {
            return SumOfProducts(LoadColours(m_lowerRed, places, half),
                                 Spread<pixel>(weights.lowerRed[half])) +
                   SumOfProducts(LoadColours(m_upperRed, places, half),
                                 Spread<pixel>(weights.upperRed[half]));
        };
        return AddNeighbours(mix(0), mix(1)) >> 9;
    }

    const int16_t *m_lowerRed, *m_upperRed;
    Samples m_steps;
};

} // namespace

void VmLookUpColours(const VmPixelRow& row, const VmColourCube& table)
{
    const Cube cube(table);
    Block block;
    ForBlocks(row, [&](const VmPixelRow& part, int) {
        for (int i = 0; i < 2; ++i)
            LookUp(part.planes[i + 1], block.differences[i], part.count, table.spacing - 32768);
        for (int i = 0; i < part.count; i += laneCount)
            cube.Locate(Limit(Pixels(part, i).Get(0), 0, 0x3FFF), block, i);
        for (int i = 0; i < part.count; i += laneCount)
            cube.LookUp(block, i, Pixels(part, i));
    });
}

} // namespace VM_KERNEL_SET
