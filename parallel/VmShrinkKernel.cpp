#include "VmShrinkKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {

void VmAddUpRows(const uint8_t* rows, ptrdiff_t stride, const int16_t* weights, int rowCount, int count,
                 int16_t* sums)
{
    constexpr int blockLength = 1024; // stays in the nearest cache
    for (int start = 0; start < count; start += blockLength) {
        const int end = count - start < blockLength ? count : start + blockLength;
        for (int x = start; x < end; ++x)
            sums[x] = static_cast<int16_t>(weights[0] * rows[x] - VmSumOffset);
        for (int row = 1; row < rowCount; ++row) {
            const uint8_t* const from = rows + row * stride;
            const int16_t weight = weights[row];
            for (int x = start; x < end; ++x)
                sums[x] = static_cast<int16_t>(sums[x] + weight * from[x]);
        }
    }
}

void VmAddUpColumns(const int16_t* sums, const VmShrinkColumns& columns, uint8_t* pixels)
{
    constexpr int bits = 20; // 8 of the rows' weights and 12 of the columns'
    constexpr int start = VmSumOffset * VmWholeColumnWeight + (1 << (bits - 1));
    const int16_t* weight = columns.weights;
    const int length = columns.length;
    for (int i = 0; i < columns.count; ++i, pixels += 4) {
        const int16_t* from = sums + ptrdiff_t{4} * columns.first[i];
#if defined(__SSE2__)
        __m128i colour = _mm_set1_epi32(start);
        for (int k = 0; k < length; k += 2, weight += 2, from += 8) {
            const __m128i two = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
            const __m128i pairs = _mm_unpacklo_epi16(two, _mm_srli_si128(two, 8));
            int weights;
            __builtin_memcpy(&weights, weight, sizeof(weights));
            colour = _mm_add_epi32(colour, _mm_madd_epi16(pairs, _mm_set1_epi32(weights)));
        }
        colour = _mm_srli_epi32(colour, bits);
        const __m128i samples = _mm_packs_epi32(colour, colour);
        const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(samples, samples));
        __builtin_memcpy(pixels, &pixel, sizeof(pixel));
#else
        int colour[4] = {start, start, start, start};
        for (int k = 0; k < length; ++k, ++weight, from += 4)
            for (int sample = 0; sample < 4; ++sample)
                colour[sample] += *weight * from[sample];
        for (int sample = 0; sample < 4; ++sample)
            pixels[sample] = static_cast<uint8_t>(colour[sample] >> bits);
#endif
    }
}

} // namespace VM_KERNEL_SET
