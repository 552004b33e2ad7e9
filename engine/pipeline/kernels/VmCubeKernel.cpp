#include "VmCubeKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// Pixels are taken a whole vector of 32-bit numbers at a time.
constexpr int lanePixels = VM_LANE_BYTES / 4;

typedef int16_t Half __attribute__((vector_size(VM_LANE_BYTES / 2), may_alias));
typedef uint16_t HalfUnsigned __attribute__((vector_size(VM_LANE_BYTES / 2), may_alias));
typedef int64_t Quads __attribute__((vector_size(VM_LANE_BYTES)));

// What becomes of a block of pixels on its way through the table: luminance and colour differences, and where
// in the table the lowest of the colours around them stands.
struct Block
{
    alignas(64) int16_t planes[3][blockPixels];
    alignas(64) int32_t places[blockPixels];
};

// Numbers of at most 15 bits.
Wide Multiply(Wide a, Wide b)
{
    return SumOfProducts((Samples)a, (Samples)b);
}

// Of the eight colours around a pixel, 512 = 1.0 for all together. Each vector has the weights of two
// neighbours along luminance: the lower one's in the lower half.
struct Weights
{
    // By the distances from the lowest of the eight.
    Weights(Wide luminance, Wide red, Wide blue)
    {
        const Wide f0 = luminance, f1 = red, f2 = blue;
        const Wide g0 = 512 - f0, g1 = 2048 - f1, g2 = 2048 - f2;
        const Wide a = Multiply(f0, g1) >> 3, b = Multiply(f0, f1) >> 3;
        const Wide c = Multiply(g0, f1) >> 3, d = Multiply(g0, g1) >> 3;
        const auto round = [](Wide share, Wide distance) { return (share * distance + (1 << 18)) >> 19; };
        const Wide w1 = round(a, g2), w2 = round(b, g2), w3 = round(c, g2);
        const Wide w4 = round(d, f2), w5 = round(a, f2), w6 = round(b, f2), w7 = round(c, f2);
        const Wide rest = 512 - (w1 + w2 + w3 + w4 + w5 + w6 + w7);
        lowest = (rest & 0xFFFF) | w1 << 16;
        alongRed = w3 | w2 << 16;
        alongBlue = w4 | w5 << 16;
        alongBoth = w7 | w6 << 16;
    }

    Wide lowest, alongRed, alongBlue, alongBoth;
};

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

// Two neighbours along luminance for every fourth pixel, in pairs: luminance, red, blue and two numbers
// without meaning.
Samples LoadNeighbours(const int16_t* nodes, const int32_t* places)
{
#if VM_LANE_BYTES > 16
    const auto load = [&](int pixel) {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(nodes + places[pixel]));
    };
    const __m128i order = _mm_setr_epi8(0, 1, 6, 7, 2, 3, 8, 9, 4, 5, 10, 11, 12, 13, 14, 15);
#if VM_LANE_BYTES == 64
    __m512i all = _mm512_castsi128_si512(load(0));
    all = _mm512_mask_broadcast_i32x4(all, 0x00F0, load(4));
    all = _mm512_mask_broadcast_i32x4(all, 0x0F00, load(8));
    all = _mm512_mask_broadcast_i32x4(all, 0xF000, load(12));
    return (Samples)_mm512_shuffle_epi8(all, _mm512_broadcast_i32x4(order));
#else
    const __m256i first = _mm256_set_m128i(load(4), load(0));
    return (Samples)_mm256_shuffle_epi8(first, _mm256_broadcastsi128_si256(order));
#endif
#elif defined(VM_LANES)
    const auto load = [&](int colour) {
        return (Samples)_mm_loadl_epi64(reinterpret_cast<const __m128i*>(nodes + places[0] + 3 * colour));
    };
    return FirstPairs(load(0), load(1));
#else
    const int16_t* node = nodes + places[0];
    return Samples{node[0], node[3], node[1], node[4], node[2], node[5]};
#endif
}

class Cube
{
public:
    explicit Cube(const VmColourCube& cube)
        : m_lowest(cube.nodes), m_alongRed(cube.nodes + cube.alongRed),
          m_alongBlue(cube.nodes + cube.alongBlue), m_alongBoth(cube.nodes + cube.alongRed + cube.alongBlue),
          m_redStep(Wide{} + cube.alongRed), m_blueStep(Wide{} + cube.alongBlue)
    {
    }

    void FindPlaces(Block& block, int i) const
    {
        const Colours colours(block, i);
        *reinterpret_cast<Wide*>(block.places + i) = (colours.luminance >> 9) * 3 +
                                                     Multiply(colours.red >> 11, m_redStep) +
                                                     Multiply(colours.blue >> 11, m_blueStep);
    }

    void LookUp(Block& block, int i) const
    {
        const Colours colours(block, i);
        const Weights weights(colours.luminance & 511, colours.red & 2047, colours.blue & 2047);
        const int32_t* places = block.places + i;

        // Each result has luminance, red, blue and nothing of every fourth pixel.
        const Samples even = Narrow(Mix<0>(places, weights), Mix<1>(places, weights));
        const Samples odd = Narrow(Mix<2>(places, weights), Mix<3>(places, weights));
        const Samples first = FirstPairs(even, odd), last = LastPairs(even, odd);
        const Quads luminanceAndRed = SortQuads((Quads)FirstPairs(first, last));
        const Quads blueAndNothing = SortQuads((Quads)LastPairs(first, last));
        Store(Place<Half>(block, 0, i), luminanceAndRed, 0);
        Store(Place<Half>(block, 1, i), luminanceAndRed, 1);
        Store(Place<Half>(block, 2, i), blueAndNothing, 0);
    }

private:
    // Distances along the grid, which begin at 0.
    struct Colours
    {
        Colours(Block& block, int i)
            : luminance(__builtin_convertvector(*Place<Half>(block, 0, i), Wide)),
              red(__builtin_convertvector(*Place<HalfUnsigned>(block, 1, i) ^ 0x8000, Wide)),
              blue(__builtin_convertvector(*Place<HalfUnsigned>(block, 2, i) ^ 0x8000, Wide))
        {
        }

        Wide luminance, red, blue;
    };

    template <class Vector>
    static Vector* Place(Block& block, int plane, int i)
    {
        return reinterpret_cast<Vector*>(block.planes[plane] + i);
    }

    template <int pixel>
    Wide Mix(const int32_t* places, const Weights& weights) const
    {
        const auto add = [&](const int16_t* nodes, Wide weight) {
            return SumOfProducts(LoadNeighbours(nodes, places + pixel), Spread<pixel>(weight));
        };
        return (add(m_lowest, weights.lowest) + add(m_alongRed, weights.alongRed) +
                (add(m_alongBlue, weights.alongBlue) + add(m_alongBoth, weights.alongBoth))) >>
               9;
    }

    // Groups of four samples: first all with an even index, then the others.
    static Quads SortQuads(Quads a)
    {
#if VM_LANE_BYTES == 64
        return __builtin_shufflevector(a, a, 0, 2, 4, 6, 1, 3, 5, 7);
#elif VM_LANE_BYTES == 32
        return __builtin_shufflevector(a, a, 0, 2, 1, 3);
#else
        return a;
#endif
    }

    static void Store(Half* to, Quads from, int half)
    {
        *to = reinterpret_cast<const Half*>(&from)[half];
    }

    const int16_t *m_lowest, *m_alongRed, *m_alongBlue, *m_alongBoth;
    Wide m_redStep, m_blueStep;
};

} // namespace

void VmLookUpColours(const VmPixelRow& row, const VmColourCube& table)
{
    const Cube cube(table);
    Block block{};
    ForBlocks(row, [&](const VmPixelRow& part, int) {
        for (int i = 0; i < part.count; i += laneCount)
            Store(block.planes[0] + i, Limit(Pixels(part, i).Get(0), 0, 0x3FFF));
        for (int plane = 1; plane < 3; ++plane)
            LookUp(part.planes[plane], block.planes[plane], part.count, table.spacing - 32768);
        for (int i = 0; i < part.count; i += lanePixels)
            cube.FindPlaces(block, i);
        for (int i = 0; i < part.count; i += lanePixels)
            cube.LookUp(block, i);
        for (int i = 0; i < part.count; i += laneCount) {
            const Pixels pixels(part, i);
            pixels.Set(0, Larger(Load(block.planes[0] + i), Samples{}));
            for (int plane = 1; plane < 3; ++plane)
                pixels.Set(plane, SwitchOffset(Load(block.planes[plane] + i)));
        }
    });
}

} // namespace VM_KERNEL_SET
