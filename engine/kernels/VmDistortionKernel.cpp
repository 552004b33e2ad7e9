#include "VmDistortionKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

#if defined(__AVX2__)
// Pixels are taken a whole vector of 32-bit numbers at a time; doubles need two vectors for them.
constexpr int lanePixels = VM_LANE_BYTES / 4;
constexpr int halfPixels = lanePixels / 2;
typedef double Doubles __attribute__((vector_size(VM_LANE_BYTES)));
typedef double DoublesAnywhere __attribute__((vector_size(VM_LANE_BYTES), aligned(8), may_alias));

Doubles LoadDoubles(const double* from)
{
    return *reinterpret_cast<const DoublesAnywhere*>(from);
}
void StoreDoubles(double* to, Doubles value)
{
    *reinterpret_cast<DoublesAnywhere*>(to) = value;
}
// A number in every lane. Without the assembler line, the compiler would make it anew for each pixel.
Wide Hold(int value)
{
    Wide lanes = Wide{} + value;
    asm("" : "+v"(lanes));
    return lanes;
}

#if defined(__AVX512BW__)
Doubles Root(Doubles a)
{
    return (Doubles)_mm512_sqrt_pd((__m512d)a);
}
bool IsWithin(Doubles values, double above, double upTo)
{
    return (_mm512_cmp_pd_mask((__m512d)values, _mm512_set1_pd(above), _CMP_GT_OQ) &
            _mm512_cmp_pd_mask((__m512d)values, _mm512_set1_pd(upTo), _CMP_LE_OQ)) == 0xFF;
}
bool IsBelow(Wide values, int limit)
{
    return _mm512_cmplt_epu32_mask((__m512i)values, _mm512_set1_epi32(limit)) == 0xFFFF;
}
// The lower and the upper halves of all doubles.
Wide JoinLowerHalves(Doubles first, Doubles last)
{
    return __builtin_shufflevector((Wide)first, (Wide)last, 0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26,
                                   28, 30);
}
Wide JoinUpperHalves(Doubles first, Doubles last)
{
    return __builtin_shufflevector((Wide)first, (Wide)last, 1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27,
                                   29, 31);
}
// 2^32 = 1.0
Reals FractionToReals(Wide a)
{
    return (Reals)_mm512_cvtepu32_ps((__m512i)a) * 0x1p-32f;
}
Wide RoundDown(Reals a)
{
    return (Wide)_mm512_cvt_roundps_epi32((__m512)a, _MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC);
}
// The one that is farther from 0, without its sign.
Reals LargerSize(Reals a, Reals b)
{
    return (Reals)_mm512_range_ps((__m512)a, (__m512)b, 0b1011);
}
// A bit for each lane where `a` and `b` differ or `c` is 0.
unsigned FindUnsure(Wide a, Wide b, Reals c)
{
    return _mm512_cmpneq_epi32_mask((__m512i)a, (__m512i)b) |
           _mm512_cmp_ps_mask((__m512)c, _mm512_setzero_ps(), _CMP_EQ_OQ);
}
// Two neighbours for each pixel: the left one in the lower half.
Wide LoadPairs(const uint16_t* from, Wide offsets)
{
    return (Wide)_mm512_i32gather_epi32((__m512i)offsets, from, 2);
}
// Does the same as LoadPairs for neighbours that all lie in one stretch of a row: Picker turns their offsets
// into places in the stretch, and PickPairs takes them from there.
constexpr int stretchLength = 32;
struct Picker
{
    Wide m_limit = Hold(stretchLength - 1);
    Wide m_two = Hold(2);
    Wide m_step = Hold(0x10000);

    // Whether the offsets along the row stay in the stretch and those down in two rows.
    bool Reaches(Wide along, Wide down) const
    {
        const __mmask16 isNear = _mm512_cmplt_epu32_mask((__m512i)along, (__m512i)m_limit);
        return _mm512_mask_cmplt_epu32_mask(isNear, (__m512i)down, (__m512i)m_two) == 0xFFFF;
    }
    Wide ToPlaces(Wide along) const { return (along | along << 16) + m_step; }
};
Wide PickPairs(const uint16_t* from, Wide places)
{
    return (Wide)_mm512_permutexvar_epi16((__m512i)places, _mm512_loadu_si512(from));
}
void StorePixels(uint16_t* to, Wide values)
{
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), _mm512_cvtepi32_epi16((__m512i)values));
}
#else
Doubles Root(Doubles a)
{
    return (Doubles)_mm256_sqrt_pd((__m256d)a);
}
bool IsWithin(Doubles values, double above, double upTo)
{
    return _mm256_movemask_pd(
               _mm256_and_pd(_mm256_cmp_pd((__m256d)values, _mm256_set1_pd(above), _CMP_GT_OQ),
                             _mm256_cmp_pd((__m256d)values, _mm256_set1_pd(upTo), _CMP_LE_OQ))) == 0xF;
}
bool IsBelow(Wide values, int limit)
{
    const __m256i last = _mm256_set1_epi32(limit - 1);
    return _mm256_movemask_epi8(_mm256_cmpeq_epi32(_mm256_max_epu32((__m256i)values, last), last)) == -1;
}
Wide JoinLowerHalves(Doubles first, Doubles last)
{
    const __m256 halves = _mm256_shuffle_ps((__m256)first, (__m256)last, 0x88);
    return (Wide)_mm256_permute4x64_epi64((__m256i)halves, 0xD8);
}
Wide JoinUpperHalves(Doubles first, Doubles last)
{
    const __m256 halves = _mm256_shuffle_ps((__m256)first, (__m256)last, 0xDD);
    return (Wide)_mm256_permute4x64_epi64((__m256i)halves, 0xD8);
}
Reals FractionToReals(Wide a)
{
    // Keeps the lowest bit, so that only 0 becomes 0.
    return ToReals((Wide)((WideUnsigned)a >> 1 | ((WideUnsigned)a & 1))) * 0x1p-31f;
}
Wide RoundDown(Reals a)
{
    return Truncate((Reals)_mm256_floor_ps((__m256)a));
}
Reals LargerSize(Reals a, Reals b)
{
    return Larger((Reals)((Wide)a & 0x7FFFFFFF), (Reals)((Wide)b & 0x7FFFFFFF));
}
unsigned FindUnsure(Wide a, Wide b, Reals c)
{
    return _mm256_movemask_ps((__m256)((a != b) | (c == 0)));
}
Wide LoadPairs(const uint16_t* from, Wide offsets)
{
    return (Wide)_mm256_i32gather_epi32(reinterpret_cast<const int*>(from), (__m256i)offsets, 2);
}
// Bytes can't cross the middle of a vector, so its second half has a stretch of its own, which begins a
// little later.
constexpr int stretchLength = 11;
struct Picker
{
    Wide m_start = Hold(0) + Wide{0, 0, 0, 0, 3, 3, 3, 3};
    Wide m_last = Hold(6);
    Wide m_one = Hold(1);
    Wide m_spread = Hold(0x02020202);
    Wide m_bytes = Hold(0x03020100);

    bool Reaches(Wide along, Wide down) const
    {
        const __m256i offsets = (__m256i)(along - m_start);
        const __m256i isNear = _mm256_cmpeq_epi32(_mm256_min_epu32(offsets, (__m256i)m_last), offsets);
        const __m256i isClose =
            _mm256_cmpeq_epi32(_mm256_min_epu32((__m256i)down, (__m256i)m_one), (__m256i)down);
        return _mm256_movemask_epi8(_mm256_and_si256(isNear, isClose)) == -1;
    }
    Wide ToPlaces(Wide along) const { return (along - m_start) * m_spread + m_bytes; }
};
Wide PickPairs(const uint16_t* from, Wide places)
{
    const __m256i stretches = _mm256_loadu2_m128i(reinterpret_cast<const __m128i*>(from + 3),
                                                  reinterpret_cast<const __m128i*>(from));
    return (Wide)_mm256_shuffle_epi8(stretches, (__m256i)places);
}
void StorePixels(uint16_t* to, Wide values)
{
    const __m256i samples = (__m256i)(values & 0xFFFF);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to),
                     _mm_packus_epi32(_mm256_castsi256_si128(samples), _mm256_extracti128_si256(samples, 1)));
}
#endif

// a * b + c, rounded only once.
Doubles MultiplyAdd(Doubles a, Doubles b, Doubles c)
{
#if defined(__AVX512BW__)
    return (Doubles)_mm512_fmadd_pd((__m512d)a, (__m512d)b, (__m512d)c);
#else
    return (Doubles)_mm256_fmadd_pd((__m256d)a, (__m256d)b, (__m256d)c);
#endif
}
Reals MultiplyAdd(Reals a, Reals b, Reals c)
{
    return (Reals)VM_LANES(fmadd_ps)((WholeReals)a, (WholeReals)b, (WholeReals)c);
}
#endif

// FindFactor, FindPlace and Sample calculate a single pixel; the loops over vectors give the same results.
class Correction
{
public:
    explicit Correction(const VmDistortionJob& job)
        : m_job(job),
          m_step(__builtin_sqrt(job.centreX * job.centreX + job.centreY * job.centreY) / (job.count - 1)),
          m_perStep(1 / m_step), m_originX(job.centreX - job.sourceLeft),
          m_originY(job.centreY - job.sourceTop)
    {
    }

    void Run() const
    {
        const bool stays[] = {Stays(0), Stays(1), Stays(2)};
        for (int i = 0; i < m_job.height; ++i) {
            if (!stays[0] || !stays[1] || !stays[2])
                FindFactors(i);
            for (int colour = 0; colour < 3; ++colour)
                stays[colour] ? CopyRow(colour, i) : SampleRow(colour, i);
        }
    }

    VmDistortionPlace FindPlace(int colour, int x, int y) const
    {
        const double dx = x - m_job.centreX, dy = y - m_job.centreY;
        const double radius = __builtin_sqrt(dy * dy + dx * dx);
        return FindPlace(dx, dy, FindFactor(colour, FindSegment(radius), radius));
    }

private:
    // Whether the lens moves no pixel of this colour.
    bool Stays(int colour) const
    {
        const int left = m_job.left - m_job.sourceLeft, top = m_job.top - m_job.sourceTop;
        if (left < 0 || top < 0 || left + m_job.width > m_job.sourceWidth ||
            top + m_job.height > m_job.sourceHeight || m_job.fillScale != 1)
            return false;
        for (int i = 0; i < m_job.count; ++i) {
            if (m_job.factors[colour][i] != 1)
                return false;
        }
        return true;
    }

    void CopyRow(int colour, int i) const
    {
        const uint16_t* source = m_job.source[colour] +
                                 (m_job.top + i - m_job.sourceTop) * m_job.sourceStride + m_job.left -
                                 m_job.sourceLeft;
        __builtin_memcpy(m_job.target[colour] + i * m_job.targetStride, source, 2 * m_job.width);
    }

    // Rows of the job's own memory: the factors of red, green and blue, then what belongs to one colour.
    // Each begins with a cache line, as vectors that touch two take twice as long.
    double* GetRow(int number) const
    {
        const uintptr_t first = (reinterpret_cast<uintptr_t>(m_job.row) + 63) / 64 * 64;
        return reinterpret_cast<double*>(first) +
               number * static_cast<ptrdiff_t>((m_job.width + 15) / 16 * 16);
    }
    double* GetFactors(int colour) const { return GetRow(colour); }

    // The last segment also holds for everything beyond it.
    int FindSegment(double radius) const
    {
        const int last = m_job.count - 2;
        const double estimate = radius * m_perStep;
        int segment = estimate < last ? static_cast<int>(estimate) : last;
        while (segment > 0 && radius <= segment * m_step)
            --segment;
        while (segment < last && radius > (segment + 1) * m_step)
            ++segment;
        return segment;
    }

    void FindFactors(int i) const
    {
        const double dy = m_job.centreY - (m_job.top + i);
        int x = 0;
#if defined(__AVX2__)
        Doubles dx{};
        for (int lane = 0; lane < halfPixels; ++lane)
            dx[lane] = m_job.centreX - (m_job.left + lane);
        // Copies, as the compiler must expect that the factors are stored over the originals.
        const double step = m_step, perStep = m_perStep, fillScale = m_job.fillScale;
        double* const rows[] = {GetFactors(0), GetFactors(1), GetFactors(2)};
        double starts[3]{}, rises[3]{};
        int segment = 0;
        double above = 1, upTo = 0;
        // Whole vectors of pixels, also at the end.
        for (const int end = (m_job.width + lanePixels - 1) / lanePixels * lanePixels; x < end;
             x += halfPixels, dx -= halfPixels) {
            const Doubles radius = Root(dy * dy + dx * dx);
            if (!IsWithin(radius, above, upTo)) {
                segment = FindSegment(radius[0]);
                above = segment * step;
                upTo = segment == m_job.count - 2 ? __builtin_huge_val() : (segment + 1) * step;
                for (int colour = 0; colour < 3; ++colour) {
                    starts[colour] = m_job.factors[colour][segment];
                    rises[colour] = m_job.factors[colour][segment + 1] - starts[colour];
                }
                if (!IsWithin(radius, above, upTo)) {
                    for (int lane = 0; lane < halfPixels; ++lane)
                        SetFactors(x + lane, radius[lane]);
                    continue;
                }
            }
            const Doubles t = (radius - segment * step) * perStep;
            for (int colour = 0; colour < 3; ++colour)
                StoreDoubles(rows[colour] + x, (starts[colour] + rises[colour] * t) * fillScale);
        }
#endif
        for (; x < m_job.width; ++x) {
            const double dx = m_job.centreX - (m_job.left + x);
            SetFactors(x, __builtin_sqrt(dy * dy + dx * dx));
        }
    }

    void SetFactors(int x, double radius) const
    {
        const int segment = FindSegment(radius);
        for (int colour = 0; colour < 3; ++colour)
            GetFactors(colour)[x] = FindFactor(colour, segment, radius);
    }

    double FindFactor(int colour, int segment, double radius) const
    {
        const double* factors = m_job.factors[colour] + segment;
        const double t = (radius - segment * m_step) * m_perStep;
        // The centre takes its factor without the scale.
        return radius == 0 ? factors[0] : (factors[0] + (factors[1] - factors[0]) * t) * m_job.fillScale;
    }

    VmDistortionPlace FindPlace(double dx, double dy, double factor) const
    {
        return {dx * factor + m_originX, dy * factor + m_originY};
    }

#if defined(__AVX2__)
    // Finding the places of a whole row before looking them up keeps the chains of dependent steps short.
    struct Places
    {
        int32_t* columns;
        int32_t* rows;
        int32_t* right; // fractions of a pixel, as Reals
        int32_t* below;
    };

    void SampleRow(int colour, int i) const
    {
        if (m_job.width < lanePixels || m_job.sourceWidth < 3 || m_job.sourceHeight < 3) {
            SampleSingly(colour, i, 0, m_job.width);
            return;
        }
        int32_t* first = reinterpret_cast<int32_t*>(GetRow(3));
        const ptrdiff_t length = (m_job.width + 15) / 16 * 16;
        const Places places{first, first + length, first + 2 * length, first + 3 * length};
        FindPlaces(colour, i, places);
        LookUpPlaces(colour, i, places);
    }

    void FindPlaces(int colour, int i, const Places& to) const
    {
        const Places places = to;
        const double* factors = GetFactors(colour);
        // Added to a place, this leaves the whole pixels in the upper half of the double, above `zero`, and
        // the fraction in the lower half.
        constexpr double splitter = 0x1.8p20;
        constexpr int zero = 0x41380000;
        const Doubles originX = m_originX + splitter + Doubles{};
        const Doubles originY = m_originY + splitter + Doubles{};
        const Doubles dy = m_job.top + i - m_job.centreY + Doubles{};
        Doubles dx1{};
        for (int lane = 0; lane < halfPixels; ++lane)
            dx1[lane] = m_job.left + lane - m_job.centreX;
        Doubles dx2 = dx1 + halfPixels;
        for (int x = 0, width = m_job.width; x < width;
             x += lanePixels, dx1 += lanePixels, dx2 += lanePixels) {
            const Doubles factor1 = LoadDoubles(factors + x);
            const Doubles factor2 = LoadDoubles(factors + x + halfPixels);
            const Doubles x1 = MultiplyAdd(dx1, factor1, originX);
            const Doubles x2 = MultiplyAdd(dx2, factor2, originX);
            const Doubles y1 = MultiplyAdd(dy, factor1, originY);
            const Doubles y2 = MultiplyAdd(dy, factor2, originY);
            StoreWide(places.columns + x, JoinUpperHalves(x1, x2) - zero);
            StoreWide(places.rows + x, JoinUpperHalves(y1, y2) - zero);
            StoreWide(places.right + x, (Wide)FractionToReals(JoinLowerHalves(x1, x2)));
            StoreWide(places.below + x, (Wide)FractionToReals(JoinLowerHalves(y1, y2)));
        }
    }

    void LookUpPlaces(int colour, int i, const Places& from) const
    {
        const Places places = from;
        const double* factors = GetFactors(colour);
        const uint16_t* source = m_job.source[colour];
        uint16_t* target = m_job.target[colour] + i * m_job.targetStride;
        const int width = m_job.width;
        const ptrdiff_t stride = m_job.sourceStride;
        const int lastRow = m_job.sourceHeight - 3;
        const int lastColumn = m_job.sourceWidth - stretchLength;
        const Picker picker;
        const Wide lowerHalf = Hold(0xFFFF);
        const Samples sign = (Samples)Hold(INT32_C(-0x7FFF8000));
        for (int next = 0; next < width; next += lanePixels) {
            // The last vector also takes pixels of the one before.
            const int x = next + lanePixels <= width ? next : width - lanePixels;
            const Wide column = LoadWide(places.columns + x);
            const Wide row = LoadWide(places.rows + x);
            const int firstColumn = places.columns[x];
            int rowAtEnd = places.rows[x + lanePixels - 1];
            asm("" : "+r"(rowAtEnd)); // or the compiler compares in vectors, which delays the address
            const int firstRow = places.rows[x] < rowAtEnd ? places.rows[x] : rowAtEnd;
            const Wide along = (Wide)((WideUnsigned)column - firstColumn);
            const Wide down = (Wide)((WideUnsigned)row - firstRow);
            Wide upper, lower;
            // Neighbouring pixels come from neighbouring places, mostly in one row, sometimes in two.
            if (firstRow > 0 && firstRow <= lastRow && firstColumn > 0 && firstColumn <= lastColumn &&
                picker.Reaches(along, down)) {
                const uint16_t* stretch = source + firstRow * stride + firstColumn;
                const Wide picks = picker.ToPlaces(along);
                const Wide first = PickPairs(stretch, picks);
                const Wide second = PickPairs(stretch + stride, picks);
                const Wide third = PickPairs(stretch + 2 * stride, picks);
                const auto isNext = down != 0;
                upper = isNext ? second : first;
                lower = isNext ? third : second;
            } else if (IsBelow(column - 1, m_job.sourceWidth - 2) &&
                       IsBelow(row - 1, m_job.sourceHeight - 2)) {
                const Wide offsets = row * static_cast<int>(stride) + column;
                upper = LoadPairs(source, offsets);
                lower = LoadPairs(source + stride, offsets);
            } else {
                SampleSingly(colour, i, x, x + lanePixels);
                continue;
            }

            // Single precision is enough for nearly all pixels: it is off by less than 2^-20 of the largest
            // difference between neighbours, and equal ones give their own value in either precision.
            const Reals right = (Reals)LoadWide(places.right + x);
            const Reals below = (Reals)LoadWide(places.below + x);
            const Reals alongUpper = ToReals(SumOfProducts((Samples)upper ^ sign, PairWeights(-1, 1)));
            const Reals alongLower = ToReals(SumOfProducts((Samples)lower ^ sign, PairWeights(-1, 1)));
            const Reals downLeft = ToReals((lower & lowerHalf) - (upper & lowerHalf));
            const Reals change =
                MultiplyAdd(below, MultiplyAdd(right, alongLower - alongUpper, downLeft), right * alongUpper);
            const Reals range = LargerSize(LargerSize(alongUpper, alongLower), downLeft);
            const Wide least = RoundDown(MultiplyAdd(range, Reals{} - 0x1p-20f, change));
            const Wide most = RoundDown(MultiplyAdd(range, Reals{} + 0x1p-20f, change));
            StorePixels(target + x, upper + least);
            // A place on a whole pixel may really lie just before it, among other neighbours.
            for (unsigned unsure = FindUnsure(least, most, right * below); unsure != 0;
                 unsure &= unsure - 1) {
                const int at = x + __builtin_ctz(unsure);
                target[at] = Sample(colour, m_job.left + at - m_job.centreX, m_job.top + i - m_job.centreY,
                                    factors[at]);
            }
        }
    }
#else
    void SampleRow(int colour, int i) const
    {
        SampleSingly(colour, i, 0, m_job.width);
    }
#endif

    __attribute__((noinline)) void SampleSingly(int colour, int i, int from, int end) const
    {
        const double* factors = GetFactors(colour);
        uint16_t* target = m_job.target[colour] + i * m_job.targetStride;
        const double dy = m_job.top + i - m_job.centreY;
        for (int x = from; x < end; ++x)
            target[x] = Sample(colour, m_job.left + x - m_job.centreX, dy, factors[x]);
    }

    uint16_t Sample(int colour, double dx, double dy, double factor) const
    {
        const uint16_t* source = m_job.source[colour];
        const auto [fromX, fromY] = FindPlace(dx, dy, factor);
        const int lastX = m_job.sourceWidth - 1;
        const int lastY = m_job.sourceHeight - 1;
        if (!(fromX >= 0 && fromX < lastX && fromY >= 0 && fromY < lastY)) {
            // Outside the planes, pixels are black. Where the lens moves nothing, they repeat the edge.
            if (factor != 1.0)
                return 0;
            const int x = fromX < 0 ? 0 : fromX > lastX ? lastX : static_cast<int>(fromX);
            const int y = fromY < 0 ? 0 : fromY > lastY ? lastY : static_cast<int>(fromY);
            return source[y * m_job.sourceStride + x];
        }
        const int column = static_cast<int>(fromX);
        const int row = static_cast<int>(fromY);
        const uint16_t* upper = source + row * m_job.sourceStride + column;
        const uint16_t* lower = upper + m_job.sourceStride;
        const double right = fromX - column, left = 1 - right;
        const double below = fromY - row, above = 1 - below;
        // Added in another order, the result could be rounded differently.
        return static_cast<uint16_t>(static_cast<int>(below * (left * lower[0] + right * lower[1]) +
                                                      above * (right * upper[1] + left * upper[0])));
    }

    const VmDistortionJob& m_job;
    const double m_step;
    const double m_perStep;
    const double m_originX;
    const double m_originY;
};

} // namespace

void VmCorrectDistortion(const VmDistortionJob& job)
{
    if (job.count >= 2 && job.sourceWidth > 0 && job.sourceHeight > 0)
        Correction(job).Run();
}

VmDistortionPlace VmFindDistorted(const VmDistortionJob& job, int colour, int x, int y)
{
    return Correction(job).FindPlace(colour, x, y);
}

} // namespace VM_KERNEL_SET
