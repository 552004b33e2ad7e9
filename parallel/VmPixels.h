#pragma once

// Rows of pixels in vectors: some of their samples at once, and weighted sums of the three planes.

#include "VmLanes.h"
#include "VmPixelRow.h"

namespace VM_KERNEL_SET {

// As many pixels of a row as there are lanes, from x on.
class Pixels
{
public:
    Pixels(const VmPixelRow& row, int x) : m_row(row), m_x(x) {}

    Samples Get(int plane) const { return LoadFirst(Place(plane), m_row.count - m_x); }
    void Set(int plane, Samples value) const { StoreFirst(Place(plane), value, m_row.count - m_x); }

private:
    int16_t* Place(int plane) const { return reinterpret_cast<int16_t*>(m_row.planes[plane]) + m_x; }

    const VmPixelRow& m_row;
    int m_x;
};

// Numbers of 32 bits for all lanes, in the order that FirstPairs and LastPairs give them.
struct Both
{
    Wide first, last;

    Both operator>>(int bits) const { return {first >> bits, last >> bits}; }
    Samples Limited() const { return Narrow(first, last); }
    // Limited to 0..65535.
    Unsigned LimitedUnsigned() const { return (Unsigned)Narrow(first - 32768, last - 32768) ^ 0x8000; }
};

// Weighted sums of three samples. They wrap where a damaged file has enormous weights.
class Mixer
{
public:
    Mixer(int a, int b, int c) : m_ab(PairWeights(a, b)), m_c(PairWeights(c, 0)) {}

    Both operator()(Samples a, Samples b, Samples c) const
    {
        return {Sum(FirstPairs(a, b), FirstPairs(c, Samples{})),
                Sum(LastPairs(a, b), LastPairs(c, Samples{}))};
    }

private:
    Wide Sum(Samples ab, Samples c) const
    {
        return (Wide)((WideUnsigned)SumOfProducts(ab, m_ab) + (WideUnsigned)SumOfProducts(c, m_c));
    }

    Samples m_ab, m_c;
};

inline Samples Limit(Samples value, int lowest, int highest)
{
    return Smaller(Larger(value, All(lowest)), All(highest));
}

// Colour differences are stored with an offset: this takes it away, or adds it.
inline Samples SwitchOffset(Samples difference)
{
    return difference ^ All(-32768);
}

// Calls `block` for one piece of a row after the other, with the index of its first pixel. Pieces are short
// enough to keep something about each pixel on the stack.
constexpr int blockPixels = 128;
template <class Block>
void ForBlocks(const VmPixelRow& row, Block&& block)
{
    for (int x = 0; x < row.count; x += blockPixels) {
        const int count = row.count - x < blockPixels ? row.count - x : blockPixels;
        block(VmPixelRow{{row.planes[0] + x, row.planes[1] + x, row.planes[2] + x}, count}, x);
    }
}

// Replaces samples by their entries in a table; `zero` points to the one for 0. Collecting eight results for
// one store takes half the time of storing each.
template <class Sample>
void LookUp(const Sample* from, int16_t* to, int count, const int16_t* zero)
{
    typedef int16_t Eight __attribute__((vector_size(16)));
    typedef int16_t EightAnywhere __attribute__((vector_size(16), aligned(2), may_alias));
    int x = 0;
    for (; x + 8 <= count; x += 8) {
        const Sample* i = from + x;
        *reinterpret_cast<EightAnywhere*>(to + x) = Eight{zero[i[0]], zero[i[1]], zero[i[2]], zero[i[3]],
                                                          zero[i[4]], zero[i[5]], zero[i[6]], zero[i[7]]};
    }
    for (; x < count; ++x)
        to[x] = zero[from[x]];
}

} // namespace VM_KERNEL_SET
