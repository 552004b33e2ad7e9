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
// A number in every lane that the compiler leaves in its register: it would make it anew for each pixel.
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
// The whole numbers below, and what is left.
Wide RoundDown(Doubles first, Doubles last)
{
    constexpr int down = _MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC;
    return (Wide)_mm512_inserti64x4(_mm512_castsi256_si512(_mm512_cvt_roundpd_epi32((__m512d)first, down)),
                                    _mm512_cvt_roundpd_epi32((__m512d)last, down), 1);
}
Doubles GetFraction(Doubles a)
{
    return (Doubles)_mm512_reduce_pd((__m512d)a, _MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC);
}
Doubles FirstToDoubles(Wide a)
{
    return (Doubles)_mm512_cvtepi32_pd(_mm512_castsi512_si256((__m512i)a));
}
Doubles LastToDoubles(Wide a)
{
    return (Doubles)_mm512_cvtepi32_pd(_mm512_extracti64x4_epi64((__m512i)a, 1));
}
// Two neighbours for each pixel: the left one in the lower half.
Wide LoadPairs(const uint16_t* from, Wide offsets)
{
    return (Wide)_mm512_i32gather_epi32((__m512i)offsets, from, 2);
}
// The same for neighbours from one stretch of a row, which begins at `from`.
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
void StorePixels(uint16_t* to, Doubles first, Doubles last)
{
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to),
                     _mm256_cvtepi32_epi16(_mm512_cvttpd_epi32((__m512d)first)));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to + halfPixels),
                     _mm256_cvtepi32_epi16(_mm512_cvttpd_epi32((__m512d)last)));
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
Wide RoundDown(Doubles first, Doubles last)
{
    return (Wide)_mm256_set_m128i(_mm256_cvttpd_epi32(_mm256_floor_pd((__m256d)last)),
                                  _mm256_cvttpd_epi32(_mm256_floor_pd((__m256d)first)));
}
Doubles GetFraction(Doubles a)
{
    return a - (Doubles)_mm256_floor_pd((__m256d)a);
}
Doubles FirstToDoubles(Wide a)
{
    return (Doubles)_mm256_cvtepi32_pd(_mm256_castsi256_si128((__m256i)a));
}
Doubles LastToDoubles(Wide a)
{
    return (Doubles)_mm256_cvtepi32_pd(_mm256_extracti128_si256((__m256i)a, 1));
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
void StorePixels(uint16_t* to, Doubles first, Doubles last)
{
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm_packus_epi32(_mm256_cvttpd_epi32((__m256d)first),
                                                                      _mm256_cvttpd_epi32((__m256d)last)));
}
#endif
#endif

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
        int segment = 0;
        double above = 1, upTo = 0;
        // Whole vectors of pixels, also at the end.
        for (; x < (m_job.width + lanePixels - 1) / lanePixels * lanePixels;
             x += halfPixels, dx -= halfPixels) {
            const Doubles radius = Root(dy * dy + dx * dx);
            if (!IsWithin(radius, above, upTo)) {
                segment = FindSegment(radius[0]);
                above = segment * m_step;
                upTo = segment == m_job.count - 2 ? __builtin_huge_val() : (segment + 1) * m_step;
                if (!IsWithin(radius, above, upTo)) {
                    for (int lane = 0; lane < halfPixels; ++lane)
                        SetFactors(x + lane, radius[lane]);
                    continue;
                }
            }
            const Doubles t = (radius - segment * m_step) * m_perStep;
            for (int colour = 0; colour < 3; ++colour) {
                const double* factors = m_job.factors[colour] + segment;
                StoreDoubles(GetFactors(colour) + x,
                             (factors[0] + (factors[1] - factors[0]) * t) * m_job.fillScale);
            }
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
        const double t = (radius - segment * m_step) * m_perStep;
        for (int colour = 0; colour < 3; ++colour) {
            const double* factors = m_job.factors[colour] + segment;
            // The centre takes its factor without the scale.
            GetFactors(colour)[x] =
                radius == 0 ? factors[0] : (factors[0] + (factors[1] - factors[0]) * t) * m_job.fillScale;
        }
    }

#if defined(__AVX2__)
    // Finding the places of a whole row before looking them up keeps the chains of dependent steps short.
    struct Places
    {
        double* right; // fractions of a pixel
        double* below;
        int32_t* columns;
        int32_t* rows;
    };

    void SampleRow(int colour, int i) const
    {
        int32_t* columns = reinterpret_cast<int32_t*>(GetRow(5));
        const Places places{GetRow(3), GetRow(4), columns, columns + (m_job.width + 15) / 16 * 16};
        FindPlaces(colour, i, places);
        LookUpPlaces(colour, i, places);
    }

    void FindPlaces(int colour, int i, const Places& to) const
    {
        const double* factors = GetFactors(colour);
        const Doubles originX = m_originX + Doubles{};
        const Doubles originY = m_originY + Doubles{};
        const Doubles dy = m_job.top + i - m_job.centreY + Doubles{};
        Doubles dx1{};
        for (int lane = 0; lane < halfPixels; ++lane)
            dx1[lane] = m_job.left + lane - m_job.centreX;
        Doubles dx2 = dx1 + halfPixels;
        const Places places = to;
        for (int x = 0, width = m_job.width; x < width;
             x += lanePixels, dx1 += lanePixels, dx2 += lanePixels) {
            const Doubles factor1 = LoadDoubles(factors + x);
            const Doubles factor2 = LoadDoubles(factors + x + halfPixels);
            const Doubles x1 = dx1 * factor1 + originX;
            const Doubles x2 = dx2 * factor2 + originX;
            const Doubles y1 = dy * factor1 + originY;
            const Doubles y2 = dy * factor2 + originY;
            StoreWide(places.columns + x, RoundDown(x1, x2));
            StoreWide(places.rows + x, RoundDown(y1, y2));
            StoreDoubles(places.right + x, GetFraction(x1));
            StoreDoubles(places.right + x + halfPixels, GetFraction(x2));
            StoreDoubles(places.below + x, GetFraction(y1));
            StoreDoubles(places.below + x + halfPixels, GetFraction(y2));
        }
    }

    void LookUpPlaces(int colour, int i, const Places& from) const
    {
        const Places places = from;
        const uint16_t* source = m_job.source[colour];
        uint16_t* target = m_job.target[colour] + i * m_job.targetStride;
        uint16_t end[lanePixels];
        const int width = m_job.width;
        const ptrdiff_t stride = m_job.sourceStride;
        const int lastRow = m_job.sourceHeight - 3;
        const int lastColumn = m_job.sourceWidth - stretchLength;
        const Picker picker;
        const Wide lowerHalf = Hold(0xFFFF);
        for (int x = 0; x < width; x += lanePixels) {
            const Wide column = LoadWide(places.columns + x);
            const Wide row = LoadWide(places.rows + x);
            const int firstColumn = places.columns[x];
            const int rowAtEnd = places.rows[x + lanePixels - 1];
            const int firstRow = places.rows[x] < rowAtEnd ? places.rows[x] : rowAtEnd;
            const Wide along = (Wide)((WideUnsigned)column - firstColumn);
            const Wide down = (Wide)((WideUnsigned)row - firstRow);
            Wide upper, lower;
            // Neighbours come from neighbours, mostly in one row, sometimes in two.
            if (firstRow >= 0 && firstRow <= lastRow && firstColumn >= 0 && firstColumn <= lastColumn &&
                picker.Reaches(along, down)) {
                const uint16_t* stretch = source + firstRow * stride + firstColumn;
                const Wide picks = picker.ToPlaces(along);
                const Wide first = PickPairs(stretch, picks);
                const Wide second = PickPairs(stretch + stride, picks);
                const Wide third = PickPairs(stretch + 2 * stride, picks);
                const auto isNext = down != 0;
                upper = isNext ? second : first;
                lower = isNext ? third : second;
            } else if (IsBelow(column, m_job.sourceWidth - 1) && IsBelow(row, m_job.sourceHeight - 1)) {
                const Wide offsets = row * static_cast<int>(stride) + column;
                upper = LoadPairs(source, offsets);
                lower = LoadPairs(source + stride, offsets);
            } else {
                SampleSingly(colour, i, x);
                continue;
            }

            const Wide left1 = upper & lowerHalf, left2 = lower & lowerHalf;
            const Wide right1 = (Wide)((WideUnsigned)upper >> 16), right2 = (Wide)((WideUnsigned)lower >> 16);
            StorePixels(x + lanePixels <= width ? target + x : end,
                        Mix(LoadDoubles(places.right + x), LoadDoubles(places.below + x),
                            FirstToDoubles(left1), FirstToDoubles(right1), FirstToDoubles(left2),
                            FirstToDoubles(right2)),
                        Mix(LoadDoubles(places.right + x + halfPixels),
                            LoadDoubles(places.below + x + halfPixels), LastToDoubles(left1),
                            LastToDoubles(right1), LastToDoubles(left2), LastToDoubles(right2)));
            for (int lane = x + lanePixels <= width ? lanePixels : 0; x + lane < width && lane < lanePixels;
                 ++lane)
                target[x + lane] = end[lane];
        }
    }
#else
    static constexpr int lanePixels = 16;

    void SampleRow(int colour, int i) const
    {
        for (int x = 0; x < m_job.width; x += lanePixels)
            SampleSingly(colour, i, x);
    }
#endif

    __attribute__((noinline)) void SampleSingly(int colour, int i, int from) const
    {
        const double* factors = GetFactors(colour);
        uint16_t* target = m_job.target[colour] + i * m_job.targetStride;
        const double dy = m_job.top + i - m_job.centreY;
        for (int x = from; x < from + lanePixels && x < m_job.width; ++x)
            target[x] = Sample(colour, m_job.left + x - m_job.centreX, dy, factors[x]);
    }

    // The order of the sums is part of the result.
    template <class Value>
    static Value Mix(Value right, Value below, Value upperLeft, Value upperRight, Value lowerLeft,
                     Value lowerRight)
    {
        const Value left = 1 - right;
        const Value above = 1 - below;
        return below * (left * lowerLeft + right * lowerRight) +
               above * (right * upperRight + left * upperLeft);
    }

    uint16_t Sample(int colour, double dx, double dy, double factor) const
    {
        const uint16_t* source = m_job.source[colour];
        const double fromX = dx * factor + m_originX;
        const double fromY = dy * factor + m_originY;
        const int lastX = m_job.sourceWidth - 1;
        const int lastY = m_job.sourceHeight - 1;
        if (!(fromX >= 0 && fromX < lastX && fromY >= 0 && fromY < lastY)) {
            // Off the planes there is nothing to find, save where nothing is to be moved.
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
        return static_cast<uint16_t>(static_cast<int>(
            Mix<double>(fromX - column, fromY - row, upper[0], upper[1], lower[0], lower[1])));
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

} // namespace VM_KERNEL_SET
