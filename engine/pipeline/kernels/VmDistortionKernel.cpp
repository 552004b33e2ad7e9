#include "VmDistortionKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

#if defined(__AVX2__)
constexpr int kPixels = VM_LANE_BYTES / 8;
typedef double Doubles __attribute__((vector_size(VM_LANE_BYTES)));
typedef double DoublesAnywhere __attribute__((vector_size(VM_LANE_BYTES), aligned(8), may_alias));
typedef int32_t Ints __attribute__((vector_size(VM_LANE_BYTES / 2)));
typedef uint32_t UnsignedInts __attribute__((vector_size(VM_LANE_BYTES / 2)));

#if defined(__AVX512BW__)
Doubles Root(Doubles a)
{
    return (Doubles)_mm512_sqrt_pd((__m512d)a);
}
Ints RoundDown(Doubles a)
{
    return (Ints)_mm512_cvt_roundpd_epi32((__m512d)a, _MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC);
}
Ints Truncate(Doubles a)
{
    return (Ints)_mm512_cvttpd_epi32((__m512d)a);
}
Doubles ToDoubles(Ints a)
{
    return (Doubles)_mm512_cvtepi32_pd((__m256i)a);
}
// Two neighbours in one: the left one in the lower half.
Ints LoadPairs(const uint16_t* from, Ints offsets)
{
    return (Ints)_mm256_i32gather_epi32(reinterpret_cast<const int*>(from), (__m256i)offsets, 2);
}
void StorePixels(uint16_t* to, Ints values)
{
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm256_cvtepi32_epi16((__m256i)values));
}
bool IsWithin(Doubles values, double above, double upTo)
{
    return (_mm512_cmp_pd_mask((__m512d)values, _mm512_set1_pd(above), _CMP_GT_OQ) &
            _mm512_cmp_pd_mask((__m512d)values, _mm512_set1_pd(upTo), _CMP_LE_OQ)) == 0xFF;
}
bool IsBelow(Ints values, int limit)
{
    return _mm256_cmplt_epu32_mask((__m256i)values, _mm256_set1_epi32(limit)) == 0xFF;
}
#else
Doubles Root(Doubles a)
{
    return (Doubles)_mm256_sqrt_pd((__m256d)a);
}
Ints RoundDown(Doubles a)
{
    return (Ints)_mm256_cvttpd_epi32(_mm256_floor_pd((__m256d)a));
}
Ints Truncate(Doubles a)
{
    return (Ints)_mm256_cvttpd_epi32((__m256d)a);
}
Doubles ToDoubles(Ints a)
{
    return (Doubles)_mm256_cvtepi32_pd((__m128i)a);
}
Ints LoadPairs(const uint16_t* from, Ints offsets)
{
    return (Ints)_mm_i32gather_epi32(reinterpret_cast<const int*>(from), (__m128i)offsets, 2);
}
void StorePixels(uint16_t* to, Ints values)
{
    const __m128i places = _mm_setr_epi8(0, 1, 4, 5, 8, 9, 12, 13, -1, -1, -1, -1, -1, -1, -1, -1);
    _mm_storel_epi64(reinterpret_cast<__m128i*>(to), _mm_shuffle_epi8((__m128i)values, places));
}
bool IsWithin(Doubles values, double above, double upTo)
{
    return _mm256_movemask_pd(
               _mm256_and_pd(_mm256_cmp_pd((__m256d)values, _mm256_set1_pd(above), _CMP_GT_OQ),
                             _mm256_cmp_pd((__m256d)values, _mm256_set1_pd(upTo), _CMP_LE_OQ))) == 0xF;
}
bool IsBelow(Ints values, int limit)
{
    const __m128i last = _mm_set1_epi32(limit - 1);
    return _mm_movemask_epi8(_mm_cmpeq_epi32(_mm_max_epu32((__m128i)values, last), last)) == 0xFFFF;
}
#endif

Doubles LoadDoubles(const double* from)
{
    return *reinterpret_cast<const DoublesAnywhere*>(from);
}
void StoreDoubles(double* to, Doubles value)
{
    *reinterpret_cast<DoublesAnywhere*>(to) = value;
}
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
        for (int i = 0; i < m_job.height; ++i) {
            FindFactors(i);
            for (int colour = 0; colour < 3; ++colour)
                SampleRow(colour, i);
        }
    }

private:
    double* GetFactors(int colour) const
    {
        return m_job.row + static_cast<ptrdiff_t>(colour) * (m_job.width + 8);
    }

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
        for (int lane = 0; lane < kPixels; ++lane)
            dx[lane] = m_job.centreX - (m_job.left + lane);
        int segment = 0;
        double above = 1, upTo = 0;
        for (; x + kPixels <= m_job.width; x += kPixels, dx -= kPixels) {
            const Doubles radius = Root(dy * dy + dx * dx);
            if (!IsWithin(radius, above, upTo)) {
                segment = FindSegment(radius[0]);
                above = segment * m_step;
                upTo = segment == m_job.count - 2 ? __builtin_huge_val() : (segment + 1) * m_step;
                if (!IsWithin(radius, above, upTo)) {
                    for (int lane = 0; lane < kPixels; ++lane)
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

    void SampleRow(int colour, int i) const
    {
        const double* factors = GetFactors(colour);
        uint16_t* target = m_job.target[colour] + i * m_job.targetStride;
        const double dy = m_job.top + i - m_job.centreY;
        int x = 0;
#if defined(__AVX2__)
        const uint16_t* source = m_job.source[colour];
        const int stride = static_cast<int>(m_job.sourceStride);
        Doubles dx{};
        for (int lane = 0; lane < kPixels; ++lane)
            dx[lane] = m_job.left + lane - m_job.centreX;
        for (; x + kPixels <= m_job.width; x += kPixels, dx += kPixels) {
            const Doubles factor = LoadDoubles(factors + x);
            const Doubles fromX = dx * factor + m_originX;
            const Doubles fromY = dy * factor + m_originY;
            const Ints column = RoundDown(fromX);
            const Ints row = RoundDown(fromY);
            if (!IsBelow(column, m_job.sourceWidth - 1) || !IsBelow(row, m_job.sourceHeight - 1)) {
                for (int lane = 0; lane < kPixels; ++lane)
                    target[x + lane] = Sample(colour, dx[lane], dy, factor[lane]);
                continue;
            }
            const Ints offsets = row * stride + column;
            const Ints upper = LoadPairs(source, offsets);
            const Ints lower = LoadPairs(source + stride, offsets);
            const Doubles right = fromX - ToDoubles(column);
            const Doubles left = 1 - right;
            const Doubles below = fromY - ToDoubles(row);
            const Doubles above = 1 - below;
            const auto leftOf = [](Ints pairs) { return ToDoubles(pairs & 0xFFFF); };
            const auto rightOf = [](Ints pairs) { return ToDoubles((Ints)((UnsignedInts)pairs >> 16)); };
            StorePixels(target + x, Truncate(below * (left * leftOf(lower) + right * rightOf(lower)) +
                                             above * (right * rightOf(upper) + left * leftOf(upper))));
        }
#endif
        for (; x < m_job.width; ++x)
            target[x] = Sample(colour, m_job.left + x - m_job.centreX, dy, factors[x]);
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
        const double right = fromX - column;
        const double left = 1 - right;
        const double below = fromY - row;
        const double above = 1 - below;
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

} // namespace VM_KERNEL_SET
