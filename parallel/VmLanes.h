#pragma once

// Vectors of 16-bit samples, of the width of the instruction set that a kernel is compiled for, and the few
// operations on them that the compiler does not find by itself. Everything stands in the set's own namespace,
// so that the linker can't exchange one set's function for another's.

#include <cstddef>
#include <cstdint>

#if defined(__AVX512BW__)
// GCC warns of an uninitialized vector in its own header.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop
#define VM_LANE_BYTES 64
#define VM_LANES(operation) _mm512_##operation
#elif defined(__AVX2__)
#include <immintrin.h>
#define VM_LANE_BYTES 32
#define VM_LANES(operation) _mm256_##operation
#else
#define VM_LANE_BYTES 16
#if defined(__SSE2__)
#include <emmintrin.h>
#define VM_LANES(operation) _mm_##operation
#endif
#endif

namespace VM_KERNEL_SET {

constexpr int laneCount = VM_LANE_BYTES / 2;

typedef int16_t Samples __attribute__((vector_size(VM_LANE_BYTES)));
typedef uint16_t Unsigned __attribute__((vector_size(VM_LANE_BYTES)));
typedef int32_t Wide __attribute__((vector_size(VM_LANE_BYTES)));
typedef uint32_t WideUnsigned __attribute__((vector_size(VM_LANE_BYTES)));
typedef float Reals __attribute__((vector_size(VM_LANE_BYTES)));
// The alignment comes last, or g++ 14 for arm64 crashes where what was loaded is handed to a function.
typedef int16_t SamplesAnywhere __attribute__((vector_size(VM_LANE_BYTES), may_alias, aligned(2)));
typedef int32_t WideAnywhere __attribute__((vector_size(VM_LANE_BYTES), may_alias, aligned(4)));

inline Samples Load(const int16_t* from)
{
    return *reinterpret_cast<const SamplesAnywhere*>(from);
}

inline void Store(int16_t* to, Samples value)
{
    *reinterpret_cast<SamplesAnywhere*>(to) = value;
}

inline Wide LoadWide(const int32_t* from)
{
    return *reinterpret_cast<const WideAnywhere*>(from);
}

inline void StoreWide(int32_t* to, Wide value)
{
    *reinterpret_cast<WideAnywhere*>(to) = value;
}

// LoadFirst and StoreFirst leave out the lanes from `count` on: at the end of a row, the memory behind it
// belongs to others.
inline Samples LoadFirst(const int16_t* from, int count)
{
    if (count >= laneCount)
        return Load(from);
#if defined(__AVX512BW__)
    return (Samples)_mm512_maskz_loadu_epi16((1u << count) - 1, from);
#else
    Samples value{};
    for (int i = 0; i < count; ++i)
        value[i] = from[i];
    return value;
#endif
}

inline void StoreFirst(int16_t* to, Samples value, int count)
{
    if (count >= laneCount) {
        Store(to, value);
        return;
    }
#if defined(__AVX512BW__)
    _mm512_mask_storeu_epi16(to, (1u << count) - 1, (__m512i)value);
#else
    for (int i = 0; i < count; ++i)
        to[i] = value[i];
#endif
}

inline Samples All(int value)
{
    return Samples{} + static_cast<int16_t>(value);
}

// Two values in turn, for samples in pairs.
inline Samples PairWeights(int first, int second)
{
    return (Samples)(WideUnsigned{} + (static_cast<uint16_t>(first) | static_cast<uint32_t>(second) << 16));
}

#if defined(VM_LANES)

#if VM_LANE_BYTES == 64
typedef __m512i Whole;
typedef __m512 WholeReals;
#elif VM_LANE_BYTES == 32
typedef __m256i Whole;
typedef __m256 WholeReals;
#else
typedef __m128i Whole;
typedef __m128 WholeReals;
#endif

inline Samples Smaller(Samples a, Samples b)
{
    return (Samples)VM_LANES(min_epi16)((Whole)a, (Whole)b);
}
inline Samples Larger(Samples a, Samples b)
{
    return (Samples)VM_LANES(max_epi16)((Whole)a, (Whole)b);
}
inline Samples AddLimited(Samples a, Samples b)
{
    return (Samples)VM_LANES(adds_epi16)((Whole)a, (Whole)b);
}
inline Samples SubtractLimited(Samples a, Samples b)
{
    return (Samples)VM_LANES(subs_epi16)((Whole)a, (Whole)b);
}
// The upper 16 bits of the 32-bit product.
inline Samples UpperProduct(Samples a, Samples b)
{
    return (Samples)VM_LANES(mulhi_epi16)((Whole)a, (Whole)b);
}
inline Unsigned UpperProduct(Unsigned a, Unsigned b)
{
    return (Unsigned)VM_LANES(mulhi_epu16)((Whole)a, (Whole)b);
}
inline Unsigned AverageUp(Unsigned a, Unsigned b)
{
    return (Unsigned)VM_LANES(avg_epu16)((Whole)a, (Whole)b);
}
inline Unsigned AddLimited(Unsigned a, Unsigned b)
{
    return (Unsigned)VM_LANES(adds_epu16)((Whole)a, (Whole)b);
}
inline Unsigned SubtractLimited(Unsigned a, Unsigned b)
{
    return (Unsigned)VM_LANES(subs_epu16)((Whole)a, (Whole)b);
}
// FirstPairs and LastPairs join two vectors lane by lane, a0 b0 a1 b1 ... Which of the two returns which
// lanes depends on the instruction set; Narrow restores the order.
inline Samples FirstPairs(Samples a, Samples b)
{
    return (Samples)VM_LANES(unpacklo_epi16)((Whole)a, (Whole)b);
}
inline Samples LastPairs(Samples a, Samples b)
{
    return (Samples)VM_LANES(unpackhi_epi16)((Whole)a, (Whole)b);
}
// a0 * b0 + a1 * b1 for each pair.
inline Wide SumOfProducts(Samples a, Samples b)
{
    return (Wide)VM_LANES(madd_epi16)((Whole)a, (Whole)b);
}
// Limits to 16 bits and joins what FirstPairs and LastPairs took apart.
inline Samples Narrow(Wide first, Wide last)
{
    return (Samples)VM_LANES(packs_epi32)((Whole)first, (Whole)last);
}
inline Reals ToReals(Wide a)
{
    return (Reals)VM_LANES(cvtepi32_ps)((Whole)a);
}
inline Wide Truncate(Reals a)
{
    return (Wide)VM_LANES(cvttps_epi32)((WholeReals)a);
}
inline Reals Smaller(Reals a, Reals b)
{
    return (Reals)VM_LANES(min_ps)((WholeReals)a, (WholeReals)b);
}
inline Reals Larger(Reals a, Reals b)
{
    return (Reals)VM_LANES(max_ps)((WholeReals)a, (WholeReals)b);
}

#else

inline int16_t Limited(int32_t value)
{
    return static_cast<int16_t>(value < -32768 ? -32768 : value > 32767 ? 32767 : value);
}
inline Samples Smaller(Samples a, Samples b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = a[i] < b[i] ? a[i] : b[i];
    return a;
}
inline Samples Larger(Samples a, Samples b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = a[i] > b[i] ? a[i] : b[i];
    return a;
}
inline Samples AddLimited(Samples a, Samples b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = Limited(a[i] + b[i]);
    return a;
}
inline Samples SubtractLimited(Samples a, Samples b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = Limited(a[i] - b[i]);
    return a;
}
inline Samples UpperProduct(Samples a, Samples b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = static_cast<int16_t>((a[i] * b[i]) >> 16);
    return a;
}
inline Unsigned UpperProduct(Unsigned a, Unsigned b)
{
    for (int i = 0; i < laneCount; ++i)
        a[i] = static_cast<uint16_t>((static_cast<uint32_t>(a[i]) * b[i]) >> 16);
    return a;
}
inline Unsigned AverageUp(Unsigned a, Unsigned b)
{
    return (a | b) - ((a ^ b) >> 1);
}
inline Unsigned AddLimited(Unsigned a, Unsigned b)
{
    const Unsigned sum = a + b;
    return sum | (Unsigned)(sum < a);
}
inline Unsigned SubtractLimited(Unsigned a, Unsigned b)
{
    return (a - b) & (Unsigned)(a > b);
}
inline Samples FirstPairs(Samples a, Samples b)
{
    Samples pairs;
    for (int i = 0; i < laneCount; ++i)
        pairs[i] = i % 2 ? b[i / 2] : a[i / 2];
    return pairs;
}
inline Samples LastPairs(Samples a, Samples b)
{
    Samples pairs;
    for (int i = 0; i < laneCount; ++i)
        pairs[i] = i % 2 ? b[(i + laneCount) / 2] : a[(i + laneCount) / 2];
    return pairs;
}
inline Wide SumOfProducts(Samples a, Samples b)
{
    Wide sums;
    for (int i = 0; i < laneCount / 2; ++i)
        sums[i] = a[2 * i] * b[2 * i] + a[2 * i + 1] * b[2 * i + 1];
    return sums;
}
inline Samples Narrow(Wide first, Wide last)
{
    Samples joined;
    for (int i = 0; i < laneCount / 2; ++i) {
        joined[i] = Limited(first[i]);
        joined[i + laneCount / 2] = Limited(last[i]);
    }
    return joined;
}
inline Reals ToReals(Wide a)
{
    return __builtin_convertvector(a, Reals);
}
inline Wide Truncate(Reals a)
{
    return __builtin_convertvector(a, Wide);
}
inline Reals Smaller(Reals a, Reals b)
{
    for (int i = 0; i < laneCount / 2; ++i)
        a[i] = a[i] < b[i] ? a[i] : b[i];
    return a;
}
inline Reals Larger(Reals a, Reals b)
{
    for (int i = 0; i < laneCount / 2; ++i)
        a[i] = a[i] > b[i] ? a[i] : b[i];
    return a;
}

#endif

// Whether a comparison holds for any lane.
template <class Lanes>
bool IsAny(Lanes comparison)
{
#if VM_LANE_BYTES == 64
    return _mm512_movepi16_mask((Whole)comparison) != 0;
#elif defined(VM_LANES)
    return VM_LANES(movemask_epi8)((Whole)comparison) != 0;
#else
    for (int i = 0; i < laneCount; ++i) {
        if (((Samples)comparison)[i])
            return true;
    }
    return false;
#endif
}

// The average of two samples, rounded down, without a sum that could leave 16 bits.
inline Samples Average(Samples a, Samples b)
{
    return (a & b) + ((a ^ b) >> 1);
}

inline Unsigned Smaller(Unsigned a, Unsigned b)
{
#if VM_LANE_BYTES > 16
    return (Unsigned)VM_LANES(min_epu16)((Whole)a, (Whole)b);
#else
    return a - SubtractLimited(a, b);
#endif
}

inline Unsigned Larger(Unsigned a, Unsigned b)
{
#if VM_LANE_BYTES > 16
    return (Unsigned)VM_LANES(max_epu16)((Whole)a, (Whole)b);
#else
    return b + SubtractLimited(a, b);
#endif
}

inline Wide Smaller(Wide a, Wide b)
{
#if VM_LANE_BYTES > 16
    return (Wide)VM_LANES(min_epi32)((Whole)a, (Whole)b);
#else
    return a < b ? a : b;
#endif
}

inline Wide Larger(Wide a, Wide b)
{
#if VM_LANE_BYTES > 16
    return (Wide)VM_LANES(max_epi32)((Whole)a, (Whole)b);
#else
    return a > b ? a : b;
#endif
}

template <int... i>
struct Indices
{
};

template <int count, int... i>
struct IndicesBelow : IndicesBelow<count - 1, count - 1, i...>
{
};

template <int... i>
struct IndicesBelow<0, i...>
{
    using Type = Indices<i...>;
};

using LaneIndices = IndicesBelow<laneCount>::Type;

// Every second sample of two vectors that follow each other, from sample 0 or 1.
template <int first, int... i>
Samples TakeEverySecond(Samples a, Samples b, Indices<i...>)
{
    return __builtin_shufflevector(a, b, (2 * i + first)...);
}

// The first or the last half of a0 b0 a1 b1 ..., in this order.
template <int half, int... i>
Samples Interleave(Samples a, Samples b, Indices<i...>)
{
    return __builtin_shufflevector(a, b, ((half * laneCount + i) / 2 + (i % 2) * laneCount)...);
}

// The samples that stand `distance` places behind those of `a`, where `b` follows `a`.
template <int distance, class Lanes, int... i>
Lanes TakeShifted(Lanes a, Lanes b, Indices<i...>)
{
#if VM_LANE_BYTES == 16 && defined(VM_LANES)
    // The compiler would move the lanes one by one.
    return (Lanes)(_mm_srli_si128((Whole)a, 2 * distance) | _mm_slli_si128((Whole)b, 16 - 2 * distance));
#else
    return __builtin_shufflevector(a, b, (distance + i)...);
#endif
}

// The last rows that a kernel's filters need while it goes down the picture. Their number is a power of 2.
struct Ring
{
    int16_t* first;
    ptrdiff_t length;
    int mask;

    int16_t* operator[](int y) const { return first + (y & mask) * length; }
};

} // namespace VM_KERNEL_SET
