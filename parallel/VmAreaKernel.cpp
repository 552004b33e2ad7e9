#include "VmAreaKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {

#if defined(__AVX2__)

namespace {

__m128i Load8(const uint8_t* from)
{
    return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(from));
}

__m128i Load16(const uint8_t* from)
{
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
}

void Store4(uint8_t* to, int64_t bytes)
{
    const auto lower = static_cast<int32_t>(bytes);
    __builtin_memcpy(to, &lower, sizeof lower);
}

// The sums of eight pairs of samples.
__m256i Weigh(__m128i pairs, const VmAreaWeights& weights)
{
    return _mm256_madd_epi16(_mm256_cvtepu8_epi16(pairs),
                             _mm256_load_si256(reinterpret_cast<const __m256i*>(weights.lanes)));
}

// Eight bytes from eight sums.
int64_t Average(__m256i sums, __m256i reciprocal)
{
    const __m256i half = _mm256_set1_epi64x(int64_t{1} << 31);
    const __m256i even = _mm256_add_epi64(_mm256_mul_epu32(sums, reciprocal), half);
    const __m256i odd = _mm256_add_epi64(_mm256_mul_epu32(_mm256_srli_epi64(sums, 32), reciprocal), half);
    const __m256i longs = _mm256_blend_epi32(_mm256_srli_epi64(even, 32), odd, 0xAA);
    const __m256i shorts = _mm256_packs_epi32(longs, longs);
    const __m256i bytes = _mm256_packus_epi16(shorts, shorts);
    return _mm_cvtsi128_si64(
        _mm_unpacklo_epi32(_mm256_castsi256_si128(bytes), _mm256_extracti128_si256(bytes, 1)));
}

template <int n>
void AveragePixels(const uint8_t* in, const VmAreas& areas, int count, uint8_t* out)
{
    // Two pixels side by side, component by component, and then the next two.
    const __m128i order = n == 3 ? _mm_setr_epi8(0, 3, 1, 4, 2, 5, -1, -1, 6, 9, 7, 10, 8, 11, -1, -1)
                                 : _mm_setr_epi8(0, 4, 1, 5, 2, 6, 3, 7, 8, 12, 9, 13, 10, 14, 11, 15);
    const __m256i reciprocal = _mm256_set1_epi64x(static_cast<int64_t>(areas.reciprocal));
    const int groupCount = areas.groupCount;
    const VmAreaWeights* weights = areas.weights;
    const int32_t* start = areas.starts;
    for (int x = 0; x < count; x += 2, start += 2, weights += 2 * groupCount, out += 2 * n) {
        const uint8_t* first = in + int64_t{start[0]} * n;
        const uint8_t* second = in + int64_t{start[1]} * n;
        __m256i firstSums = _mm256_setzero_si256(), secondSums = firstSums;
        for (int i = 0; i < groupCount; ++i, first += 4 * n, second += 4 * n) {
            firstSums =
                _mm256_add_epi32(firstSums, Weigh(_mm_shuffle_epi8(Load16(first), order), weights[i]));
            secondSums = _mm256_add_epi32(
                secondSums, Weigh(_mm_shuffle_epi8(Load16(second), order), weights[groupCount + i]));
        }
        const __m256i sums = _mm256_add_epi32(_mm256_permute2x128_si256(firstSums, secondSums, 0x20),
                                              _mm256_permute2x128_si256(firstSums, secondSums, 0x31));
        const int64_t pixels = Average(sums, reciprocal);
        Store4(out, pixels);
        Store4(out + n, pixels >> 32);
    }
}

} // namespace

void VmAverageColumns(const uint8_t* in, int components, const VmAreas& areas, int count, uint8_t* out)
{
    components == 3 ? AveragePixels<3>(in, areas, count, out) : AveragePixels<4>(in, areas, count, out);
}

void VmAverageRows(const uint8_t* const* rows, const VmAreas& areas, int y, int64_t count, uint8_t* out)
{
    const __m256i reciprocal = _mm256_set1_epi64x(static_cast<int64_t>(areas.reciprocal));
    const VmAreaWeights* const weights = areas.weights + int64_t{y} * areas.groupCount;
    for (int64_t x = 0; x < count; x += 8) {
        // The last eight samples may overlap with those before.
        const int64_t at = x < count - 8 ? x : count - 8;
        __m256i sums = _mm256_setzero_si256();
        for (int i = 0; i < areas.groupCount; ++i) {
            const __m128i pairs = _mm_unpacklo_epi8(Load8(rows[2 * i] + at), Load8(rows[2 * i + 1] + at));
            sums = _mm256_add_epi32(sums, Weigh(pairs, weights[i]));
        }
        const int64_t averages = Average(sums, reciprocal);
        __builtin_memcpy(out + at, &averages, 8);
    }
}

#else

namespace {

// Eight samples from eight bytes.
Samples Widen(const uint8_t* from)
{
    typedef uint8_t Bytes __attribute__((vector_size(8), aligned(1), may_alias));
    return __builtin_convertvector(*reinterpret_cast<const Bytes*>(from), Samples);
}

uint8_t Average(int32_t sum, uint64_t reciprocal)
{
    return static_cast<uint8_t>((static_cast<uint32_t>(sum) * reciprocal + (uint64_t{1} << 31)) >> 32);
}

template <int n>
void AveragePixels(const uint8_t* in, const VmAreas& areas, int count, uint8_t* out)
{
    const VmAreaWeights* weights = areas.weights;
    for (int x = 0; x < count; ++x, out += n) {
        const uint8_t* pixels = in + int64_t{areas.starts[x]} * n;
        Wide sums{};
        for (int i = 0; i < areas.groupCount; ++i, ++weights, pixels += 4 * n) {
            for (int half = 0; half < 2; ++half) {
                const Samples two = Widen(pixels + 2 * half * n);
                const Samples next = TakeShifted<n>(two, two, LaneIndices{});
                sums += SumOfProducts(FirstPairs(two, next), Load(weights->lanes + 8 * half));
            }
        }
        for (int c = 0; c < n; ++c)
            out[c] = Average(sums[c], areas.reciprocal);
    }
}

} // namespace

void VmAverageColumns(const uint8_t* in, int components, const VmAreas& areas, int count, uint8_t* out)
{
    components == 3 ? AveragePixels<3>(in, areas, count, out) : AveragePixels<4>(in, areas, count, out);
}

void VmAverageRows(const uint8_t* const* rows, const VmAreas& areas, int y, int64_t count, uint8_t* out)
{
    const VmAreaWeights* const weights = areas.weights + int64_t{y} * areas.groupCount;
    for (int64_t x = 0; x < count; x += 8) {
        const int64_t at = x < count - 8 ? x : count - 8;
        Wide first{}, last{};
        for (int i = 0; i < areas.groupCount; ++i) {
            const Samples upper = Widen(rows[2 * i] + at), lower = Widen(rows[2 * i + 1] + at);
            const Samples weight = Load(weights[i].lanes);
            first += SumOfProducts(FirstPairs(upper, lower), weight);
            last += SumOfProducts(LastPairs(upper, lower), weight);
        }
        for (int k = 0; k < 4; ++k) {
            out[at + k] = Average(first[k], areas.reciprocal);
            out[at + 4 + k] = Average(last[k], areas.reciprocal);
        }
    }
}

#endif

} // namespace VM_KERNEL_SET
