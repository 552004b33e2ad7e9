#include "VmShrinkKernel.h"

namespace VM_KERNEL_SET {

void VmAddUpRows(const uint8_t* rows, ptrdiff_t stride, const uint16_t* weights, int rowCount, int count,
                 uint16_t* sums)
{
    constexpr int blockLength = 1024; // stays in the nearest cache
    for (int start = 0; start < count; start += blockLength) {
        const int end = count - start < blockLength ? count : start + blockLength;
        for (int x = start; x < end; ++x)
            sums[x] = static_cast<uint16_t>(weights[0] * rows[x]);
        for (int row = 1; row < rowCount; ++row) {
            const uint8_t* const from = rows + row * stride;
            const uint16_t weight = weights[row];
            for (int x = start; x < end; ++x)
                sums[x] = static_cast<uint16_t>(sums[x] + weight * from[x]);
        }
    }
}

void VmAddUpColumns(const uint16_t* sums, const VmShrinkColumns& columns, uint8_t* pixels)
{
    constexpr uint32_t whole = VmWholeRowWeight * VmWholeColumnWeight;
    const uint16_t* weight = columns.weights;
    const int length = columns.length;
    for (int i = 0; i < columns.count; ++i) {
        const uint16_t* from = sums + ptrdiff_t{4} * columns.first[i];
        uint32_t colour[4] = {whole / 2, whole / 2, whole / 2, whole / 2};
        for (int k = 0; k < length; ++k, ++weight, from += 4)
            for (int sample = 0; sample < 4; ++sample)
                colour[sample] += uint32_t{*weight} * from[sample];
        for (const uint32_t sample : colour)
            *pixels++ = static_cast<uint8_t>(sample / whole);
    }
}

} // namespace VM_KERNEL_SET
