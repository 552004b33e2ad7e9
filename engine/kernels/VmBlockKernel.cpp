#include "VmBlockKernel.h"

namespace VM_KERNEL_SET {
namespace {

// Eight samples in pairs: each number holds an even column and the odd one after it. The even one is in the
// lower half on little-endian machines, and in the upper half on others.
typedef uint32_t Pairs __attribute__((vector_size(16)));
typedef uint32_t PairsAnywhere __attribute__((vector_size(16), aligned(2), may_alias));

uint16_t Average(Pairs sums)
{
    return static_cast<uint16_t>((sums[0] + sums[1] + sums[2] + sums[3]) >> 4);
}

} // namespace

void VmAverageBlocks(const uint16_t* samples, ptrdiff_t stride, int count, uint16_t* even, uint16_t* odd)
{
    for (int i = 0; i < count; ++i) {
        Pairs evens{}, odds{};
        for (int y = 0; y < 8; y += 2) {
            const Pairs row = *reinterpret_cast<const PairsAnywhere*>(samples + y * stride + 8 * i);
#if __BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__
            evens += row & 0xFFFF;
            odds += row >> 16;
#else
            odds += row & 0xFFFF;
            evens += row >> 16;
#endif
        }
        even[i] = Average(evens);
        odd[i] = Average(odds);
    }
}

} // namespace VM_KERNEL_SET
