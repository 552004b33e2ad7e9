#include "VmUnpackKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

// A packed block of 16 samples: the largest and the smallest, with their places, and the others as steps
// above the smallest.
struct Block
{
    int max;
    int min;
    int maxIndex;
    int minIndex;
    int shift;
    uint64_t steps[2]; // one in each byte
};

uint64_t Load64(const uint8_t* from)
{
    uint64_t value;
    __builtin_memcpy(&value, from, sizeof value);
    return value;
}

// Moves eight fields of 7 bits into a byte each.
uint64_t Spread(uint64_t bits)
{
    bits = (bits & 0x000000000FFFFFFF) | (bits & 0x00FFFFFFF0000000) << 4;
    bits = (bits & 0x00003FFF00003FFF) | (bits & 0x0FFFC0000FFFC000) << 2;
    return (bits & 0x007F007F007F007F) | (bits & 0x3F803F803F803F80) << 1;
}

Block ReadBlock(const uint8_t* packed)
{
    const uint64_t first = Load64(packed);
    const uint64_t last = Load64(packed + 8);
    Block block;
    block.max = first & 0x7FF;
    block.min = first >> 11 & 0x7FF;
    block.maxIndex = first >> 22 & 15;
    block.minIndex = first >> 26 & 15;
    const int spread = block.max - block.min;
    block.shift = (spread >= 128) + (spread >= 256) + (spread >= 512) + (spread >= 1024);
    block.steps[0] = Spread(first >> 30 | last << 34);
    block.steps[1] = Spread(last >> 22);
    if (block.maxIndex == block.minIndex)
        block.max = block.min;
    return block;
}

#if defined(__AVX2__)

// For each pair of places of the largest and the smallest sample: which step belongs to each of the 16
// samples. 0x80 stands for no step.
struct StepOrder
{
    constexpr StepOrder()
    {
        for (int places = 0; places < 256; ++places) {
            int step = 0;
            for (int i = 0; i < 16; ++i)
                index[places][i] = i == places % 16 || i == places / 16 || step == 14 ? 0x80 : step++;
        }
    }
    alignas(16) uint8_t index[256][16]{};
};
constexpr StepOrder stepOrder;

__m128i Steps(const Block& block)
{
    const __m128i steps = _mm_set_epi64x((int64_t)block.steps[1], (int64_t)block.steps[0]);
    const uint8_t* order = stepOrder.index[block.minIndex * 16 + block.maxIndex];
    return _mm_shuffle_epi8(steps, _mm_load_si128((const __m128i*)order));
}

__m256i Alternate(int even, int odd)
{
    return _mm256_set1_epi32(even | odd << 16);
}

__m256i Expand(__m256i codes, const VmKnee& knee)
{
    const __m256i b = _mm256_slli_epi16(codes, 3);
    const auto above = [&](int i) { return _mm256_subs_epu16(b, _mm256_set1_epi16(knee.offset[i])); };
    const auto choose = [&](int i, __m256i upTo, __m256i beyond) {
        return _mm256_blendv_epi8(upTo, beyond, _mm256_cmpgt_epi16(b, _mm256_set1_epi16(knee.threshold[i])));
    };
    __m256i value = _mm256_slli_epi16(above(3), 2);
    value = choose(3, _mm256_slli_epi16(above(2), 1), value);
    value = choose(2, above(1), value);
    value = choose(1, _mm256_srli_epi16(above(0), 1), value);
    value = choose(0, _mm256_slli_epi16(codes, 1), value);
    return _mm256_min_epu16(value, _mm256_set1_epi16(16383));
}

void UnpackGroup(const uint8_t* packed, const VmKnee& knee, uint16_t* samples)
{
    const Block even = ReadBlock(packed);
    const Block odd = ReadBlock(packed + 16);
    const __m128i evenSteps = Steps(even);
    const __m128i oddSteps = Steps(odd);
    const __m256i scale = Alternate(1 << even.shift, 1 << odd.shift);
    const __m256i min = Alternate(even.min, odd.min);
    const __m256i max = Alternate(even.max, odd.max);
    const __m256i maxIndex = Alternate(even.maxIndex, odd.maxIndex);
    const auto unpack = [&](__m128i steps, __m256i index) {
        __m256i codes = _mm256_add_epi16(_mm256_mullo_epi16(_mm256_cvtepu8_epi16(steps), scale), min);
        codes = _mm256_min_epi16(codes, _mm256_set1_epi16(2047));
        return Expand(_mm256_blendv_epi8(codes, max, _mm256_cmpeq_epi16(index, maxIndex)), knee);
    };
    const __m256i index = _mm256_setr_epi16(0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7);
    const __m256i first = unpack(_mm_unpacklo_epi8(evenSteps, oddSteps), index);
    const __m256i last =
        unpack(_mm_unpackhi_epi8(evenSteps, oddSteps), _mm256_add_epi16(index, _mm256_set1_epi16(8)));
    _mm256_storeu_si256((__m256i*)samples, first);
    _mm256_storeu_si256((__m256i*)(samples + 16), last);
}

#else

int Expand(int code, const VmKnee& knee)
{
    const int b = 8 * code;
    const auto above = [&](int i) { return b < knee.offset[i] ? 0 : b - knee.offset[i]; };
    const int value = b <= knee.threshold[0]   ? 2 * code
                      : b <= knee.threshold[1] ? above(0) / 2
                      : b <= knee.threshold[2] ? above(1)
                      : b <= knee.threshold[3] ? 2 * above(2)
                                               : 4 * above(3);
    return value < 16383 ? value : 16383;
}

void UnpackGroup(const uint8_t* packed, const VmKnee& knee, uint16_t* samples)
{
    for (int parity = 0; parity < 2; ++parity) {
        const Block block = ReadBlock(packed + 16 * parity);
        int step = 0;
        for (int i = 0; i < 16; ++i) {
            int code = block.min;
            if (i == block.maxIndex) {
                code = block.max;
            } else if (i != block.minIndex && step < 14) {
                code += static_cast<int>(block.steps[step / 8] >> (step % 8 * 8) & 0x7F) << block.shift;
                ++step;
            }
            samples[2 * i + parity] = static_cast<uint16_t>(Expand(code < 2047 ? code : 2047, knee));
        }
    }
}

#endif

} // namespace

void VmUnpackPairs(const uint8_t* packed, int pairCount, uint16_t* samples)
{
    for (int i = 0; i < pairCount; ++i) {
        const int low = packed[3 * i];
        const int middle = packed[3 * i + 1];
        const int high = packed[3 * i + 2];
        samples[2 * i] = static_cast<uint16_t>((low | (middle & 15) << 8) << 2);
        samples[2 * i + 1] = static_cast<uint16_t>((middle >> 4 | high << 4) << 2);
    }
}

void VmUnpackBlocks(const uint8_t* packed, int groupCount, const VmKnee& knee, uint16_t* samples)
{
    for (int i = 0; i < groupCount; ++i)
        UnpackGroup(packed + 32 * (int64_t)i, knee, samples + 32 * (int64_t)i);
}

} // namespace VM_KERNEL_SET
