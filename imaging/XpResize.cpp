#include "XpResize.h"

#include <algorithm>
#include <numeric>
#include <vector>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

// What one output sample of an area average takes from its line: `head` units of sample `first`,
// `whole` samples with `unit` units each, and `tail` units of the sample after these.
struct AreaSpan
{
    xpint32 first;
    xpint32 whole;
    uint64_t head;
    uint64_t tail;
};

struct AreaTable
{
    std::vector<AreaSpan> spans;
    uint64_t unit;
    int64_t outUnits;    // of an output sample
    uint64_t reciprocal; // 2^32 / outUnits

    AreaTable(xpint32 in, xpint32 out) : spans(size_t(out))
    {
        const int64_t common = std::lcm(int64_t{in}, int64_t{out});
        const int64_t inUnits = common / in;
        outUnits = common / out;
        unit = uint64_t(inUnits);
        reciprocal = (uint64_t{1} << 32) / uint64_t(outUnits);
        for (int64_t k = 0; k < out; ++k) {
            const int64_t begin = k * outUnits;
            const int64_t end = begin + outUnits;
            const int64_t first = begin / inUnits;
            const int64_t firstWhole = first + 1;
            const int64_t endWhole = end / inUnits;
            spans[size_t(k)] = {xpint32(first), xpint32(endWhole - firstWhole),
                                uint64_t(firstWhole * inUnits - begin), uint64_t(end - endWhole * inUnits)};
        }
    }

    // Whether the units of an output sample times any sample value fit into 32 bits.
    bool HasNarrowSums(uint64_t largestSample) const
    {
        return uint64_t(outUnits) * largestSample <= std::numeric_limits<uint32_t>::max();
    }
};

// The cubic through the four samples around an output position, in units of 1/65536.
struct CubicTap
{
    xpint32 index;
    double edgeFraction;
    xpint32 weights[4];
};

xpint32 RoundWeight(double weight)
{
    return xpint32(weight + 0.5);
}

std::vector<CubicTap> MakeCubicTable(xpint32 in, xpint32 out)
{
    std::vector<CubicTap> taps(static_cast<size_t>(out));
    const double step = 1.0 / (out - 1);
    for (xpint32 k = 0; k < out; ++k) {
        const double position = double(int64_t{k} * (in - 1)) * step;
        CubicTap& tap = taps[size_t(k)];
        tap.index = xpint32(position);
        const double t = position - tap.index + 1;
        tap.weights[0] = RoundWeight((t - 1) * (t - 2) * (t - 3) * -10922.666666666666);
        tap.weights[1] = RoundWeight(t * (t - 2) * (t - 3) * 32768);
        tap.weights[2] = RoundWeight(t * (t - 1) * (t - 3) * -32768);
        tap.weights[3] = RoundWeight(t * (t - 1) * (t - 2) * 10922.666666666666);
        // Counted from the same index: a quotient that rounds the other way would repeat a sample.
        tap.edgeFraction = double(int64_t{k} * (in - 1)) / (out - 1) - tap.index;
    }
    return taps;
}

// One resampling step over `count` neighbouring components, whose taps lie `stride` components apart.
// The horizontal pass calls it for each pixel, the vertical one for each row.
template <class T>
void CubicSamples(const CubicTap& tap, xpint32 samples, const T* in, int64_t stride, T* out, int64_t count)
{
    const T* at = in + tap.index * stride;
    if (tap.index == samples - 1) {
        std::copy_n(at, count, out);
        return;
    }
    if (tap.index == 0 || tap.index == samples - 2) {
        const double right = tap.edgeFraction;
        for (int64_t i = 0; i < count; ++i)
            out[i] = T(at[i] * (1 - right) + at[stride + i] * right + 0.5);
        return;
    }
    using Sum = std::conditional_t<sizeof(T) == 1, int32_t, int64_t>;
    constexpr Sum largest = Sum{std::numeric_limits<T>::max()} * 65536;
    const Sum w0 = tap.weights[0], w1 = tap.weights[1], w2 = tap.weights[2], w3 = tap.weights[3];
    for (int64_t i = 0; i < count; ++i) {
        const Sum sum =
            at[i - stride] * w0 + at[i] * w1 + at[i + stride] * w2 + at[i + 2 * stride] * w3 + 32768;
        out[i] = T(std::clamp(sum, Sum{0}, largest) >> 16);
    }
}

template <class Pixmap>
constexpr bool hasAlpha = Pixmap::components == 4;

// Sums hold the units of one output sample times the largest sample value, which needs 64 bits only
// for 16-bit samples and odd pairs of sizes.
template <class Pixmap, class Sum>
void AverageRowAreas(const AreaTable& table, const typename Pixmap::Component* in,
                     typename Pixmap::Component* out)
{
    constexpr xpint32 n = Pixmap::components;
    const Sum unit = Sum(table.unit);
    for (const AreaSpan& span : table.spans) {
        const auto* sample = in + int64_t{span.first} * n;
        const Sum head = Sum(span.head);
        const Sum tail = Sum(span.tail);
        // All components together, which the compiler turns into one vector.
        Sum whole[n] = {};
        for (xpint32 i = 1; i <= span.whole; ++i) {
            for (xpint32 c = 0; c < n; ++c)
                whole[c] += sample[i * n + c];
        }
        // There may be no sample behind the last whole one.
        const auto* last = sample + int64_t{tail ? span.whole + 1 : 0} * n;
        for (xpint32 c = 0; c < n; ++c) {
            const Sum sum = head * sample[c] + unit * whole[c] + tail * last[c];
            out[c] = typename Pixmap::Component((sum * table.reciprocal + (uint64_t{1} << 31)) >> 32);
        }
        if constexpr (hasAlpha<Pixmap>)
            out[3] = 255;
        out += n;
    }
}

template <class Pixmap, class Sum>
void AverageColumnAreas(const AreaTable& table, const Pixmap& in, Pixmap& out)
{
    const size_t count = size_t(out.width) * Pixmap::components;
    std::vector<Sum> sums(count);
    const auto add = [&](xpint32 y, uint64_t units) {
        const auto* row = in.Row(y);
        const Sum weight = Sum(units);
        for (size_t i = 0; i < count; ++i)
            sums[i] += weight * row[i];
    };
    for (xpint32 y = 0; y < out.height; ++y) {
        const AreaSpan& span = table.spans[size_t(y)];
        std::ranges::fill(sums, Sum{0});
        add(span.first, span.head);
        for (xpint32 i = 1; i <= span.whole; ++i)
            add(span.first + i, table.unit);
        if (span.tail)
            add(span.first + span.whole + 1, span.tail);
        auto* row = out.Row(y);
        for (size_t i = 0; i < count; ++i)
            row[i] = typename Pixmap::Component((sums[i] * table.reciprocal + (uint64_t{1} << 31)) >> 32);
        if constexpr (hasAlpha<Pixmap>) {
            for (size_t i = 3; i < count; i += 4)
                row[i] = 255;
        }
    }
}

#ifdef __x86_64__

// The same averages for 8-bit samples, on processors that have AVX2. Samples are weighed in groups, the same
// number of them for each average, where what lies behind its area weighs nothing.
class GroupedAreas
{
public:
    GroupedAreas(const AreaTable& table, size_t groupSize) : m_reciprocal(int64_t(table.reciprocal))
    {
        for (const AreaSpan& span : table.spans)
            m_groups = std::max(m_groups, (size_t(span.whole) + 1 + groupSize) / groupSize);
        for (const AreaSpan& span : table.spans) {
            std::vector<uint64_t> samples(m_groups * groupSize);
            samples[0] = span.head;
            std::fill_n(samples.begin() + 1, span.whole, table.unit);
            if (span.tail)
                samples[size_t(span.whole) + 1] = span.tail;
            for (size_t i = 0; i < samples.size(); i += groupSize) {
                Weights& weights = m_weights.emplace_back();
                for (size_t lane = 0; lane < 16; ++lane)
                    weights.lanes[lane] = int16_t(samples[i + (lane / 8 * 2 + lane % 2) % groupSize]);
            }
            m_starts.push_back(span.first);
        }
        // Averages are made two at a time.
        m_starts.push_back(m_starts.back());
        m_weights.resize(m_weights.size() + m_groups);
    }

    static bool CanHold(const AreaTable& table)
    {
        return __builtin_cpu_supports("avx2") && table.HasNarrowSums(255) && table.unit <= 32767;
    }

    size_t GetGroups() const { return m_groups; }

    // Makes `count` pixels with n components of a row, from groups of four pixels. Reads 16 bytes from the
    // start of each group, and writes up to 8 behind the last pixel.
    template <xpint32 n>
    [[gnu::target("avx2")]] void AverageRow(const unsigned char* in, unsigned char* out, xpint32 count) const
    {
        // Two pixels side by side, component by component, and then the next two.
        const __m128i order = n == 3 ? _mm_setr_epi8(0, 3, 1, 4, 2, 5, -1, -1, 6, 9, 7, 10, 8, 11, -1, -1)
                                     : _mm_setr_epi8(0, 4, 1, 5, 2, 6, 3, 7, 8, 12, 9, 13, 10, 14, 11, 15);
        const __m256i reciprocal = _mm256_set1_epi64x(m_reciprocal);
        const size_t groups = m_groups;
        const Weights* weights = m_weights.data();
        const xpint32* start = m_starts.data();
        for (xpint32 x = 0; x < count; x += 2, start += 2, weights += 2 * groups, out += 2 * n) {
            const unsigned char* first = in + int64_t{start[0]} * n;
            const unsigned char* second = in + int64_t{start[1]} * n;
            __m256i firstSums = _mm256_setzero_si256(), secondSums = firstSums;
            for (size_t i = 0; i < groups; ++i, first += 4 * n, second += 4 * n) {
                firstSums =
                    _mm256_add_epi32(firstSums, Weigh(_mm_shuffle_epi8(Load16(first), order), weights[i]));
                secondSums = _mm256_add_epi32(
                    secondSums, Weigh(_mm_shuffle_epi8(Load16(second), order), weights[groups + i]));
            }
            const __m256i sums = _mm256_add_epi32(_mm256_permute2x128_si256(firstSums, secondSums, 0x20),
                                                  _mm256_permute2x128_si256(firstSums, secondSums, 0x31));
            const int64_t pixels = Average(sums, reciprocal);
            const int64_t next = pixels >> 32;
            std::memcpy(out, &pixels, 4);
            std::memcpy(out + n, &next, 4);
        }
    }

    // Makes row y with `count` components, at least eight, from groups of two rows.
    [[gnu::target("avx2")]] void AverageRows(const std::vector<const unsigned char*>& rows, xpint32 y,
                                             unsigned char* out, int64_t count) const
    {
        const __m256i reciprocal = _mm256_set1_epi64x(m_reciprocal);
        const Weights* weights = &m_weights[size_t(y) * m_groups];
        for (int64_t x = 0; x < count; x += 8) {
            // The last eight may be done in part already.
            const int64_t at = std::min(x, count - 8);
            __m256i sums = _mm256_setzero_si256();
            for (size_t i = 0; i < rows.size(); i += 2) {
                const __m128i pairs = _mm_unpacklo_epi8(Load8(rows[i] + at), Load8(rows[i + 1] + at));
                sums = _mm256_add_epi32(sums, Weigh(pairs, weights[i / 2]));
            }
            const int64_t averages = Average(sums, reciprocal);
            std::memcpy(out + at, &averages, 8);
        }
    }

private:
    struct Weights
    {
        alignas(32) int16_t lanes[16];
    };

    static __m128i Load8(const unsigned char* from)
    {
        return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(from));
    }
    static __m128i Load16(const unsigned char* from)
    {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
    }
    // The sums of eight pairs of samples.
    [[gnu::target("avx2")]] static __m256i Weigh(__m128i pairs, const Weights& weights)
    {
        return _mm256_madd_epi16(_mm256_cvtepu8_epi16(pairs),
                                 _mm256_load_si256(reinterpret_cast<const __m256i*>(weights.lanes)));
    }
    // Eight bytes from eight sums.
    [[gnu::target("avx2")]] static int64_t Average(__m256i sums, __m256i reciprocal)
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

    int64_t m_reciprocal;
    size_t m_groups = 0; // for each average
    std::vector<Weights> m_weights;
    std::vector<xpint32> m_starts; // the first sample of each average
};

// Averages areas in both directions, keeping only the narrowed rows that the next output row needs. False
// when the sizes or the processor are not for it.
template <class Pixmap>
bool ReduceInGroups(const Pixmap& in, Pixmap& out)
{
    constexpr xpint32 n = Pixmap::components;
    const int64_t count = int64_t{out.width} * n;
    const auto isArea = [](int64_t from, int64_t to) { return from > to && from != 2 * to; };
    if (count < 8 || !isArea(in.width, out.width) || !isArea(in.height, out.height))
        return false;
    const AreaTable across(in.width, out.width), down(in.height, out.height);
    if (!GroupedAreas::CanHold(across) || !GroupedAreas::CanHold(down))
        return false;
    const GroupedAreas columns(across, 4), rows(down, 2);
    const int64_t reach = (across.spans.back().first + 4 * (int64_t(columns.GetGroups()) - 1)) * n + 16;

    std::vector<const unsigned char*> reached(2 * rows.GetGroups());
    const size_t stride = size_t(count) + 8;
    std::vector<unsigned char> narrowed(stride * reached.size());
    const auto narrowedRow = [&](size_t y) { return &narrowed[stride * (y % reached.size())]; };
    xpint32 next = 0;
    for (xpint32 y = 0; y < out.height; ++y) {
        const AreaSpan& span = down.spans[size_t(y)];
        for (const xpint32 end = span.first + span.whole + (span.tail ? 2 : 1); next < end; ++next) {
            const unsigned char* row = in.Row(next);
            if (reach <= in.buffer + in.bytes - row)
                columns.AverageRow<n>(row, narrowedRow(size_t(next)), out.width);
            else
                AverageRowAreas<Pixmap, uint32_t>(across, row, narrowedRow(size_t(next)));
        }
        for (size_t i = 0; i < reached.size(); ++i)
            reached[i] = narrowedRow(size_t(span.first) + i);
        rows.AverageRows(reached, y, out.Row(y), count);
        for (int64_t i = 3; hasAlpha<Pixmap> && i < count; i += 4)
            out.Row(y)[i] = 255;
    }
    return true;
}

#endif

template <class Pixmap>
void ResizeRows(const Pixmap& in, Pixmap& out)
{
    constexpr xpint32 n = Pixmap::components;
    if (in.width == out.width) {
        std::memcpy(out.buffer, in.buffer, size_t(in.bytes));
    } else if (in.width == int64_t{2} * out.width) {
        for (xpint32 y = 0; y < out.height; ++y) {
            const auto* from = in.Row(y);
            auto* to = out.Row(y);
            for (xpint32 x = 0; x < out.width; ++x, from += 2 * n, to += n) {
                for (xpint32 c = 0; c < n; ++c)
                    to[c] = typename Pixmap::Component((from[c] + from[n + c]) >> 1);
            }
        }
    } else if (in.width > out.width) {
        const AreaTable table(in.width, out.width);
        const auto average = table.HasNarrowSums(std::numeric_limits<typename Pixmap::Component>::max())
                                 ? &AverageRowAreas<Pixmap, uint32_t>
                                 : &AverageRowAreas<Pixmap, uint64_t>;
        for (xpint32 y = 0; y < out.height; ++y)
            average(table, in.Row(y), out.Row(y));
    } else if (in.width == 1) {
        for (xpint32 y = 0; y < out.height; ++y) {
            for (xpint32 x = 0; x < out.width; ++x)
                std::copy_n(in.Row(y), n, out.Row(y) + int64_t{x} * n);
        }
    } else {
        const std::vector<CubicTap> taps = MakeCubicTable(in.width, out.width);
        for (xpint32 y = 0; y < out.height; ++y) {
            auto* to = out.Row(y);
            for (const CubicTap& tap : taps) {
                CubicSamples(tap, in.width, in.Row(y), n, to, n);
                to += n;
            }
        }
    }
}

template <class Pixmap>
void ResizeColumns(const Pixmap& in, Pixmap& out)
{
    const int64_t count = int64_t{out.width} * Pixmap::components;
    if (in.height == out.height) {
        std::memcpy(out.buffer, in.buffer, size_t(out.bytes));
    } else if (in.height == int64_t{2} * out.height) {
        for (xpint32 y = 0; y < out.height; ++y) {
            const auto* upper = in.Row(2 * y);
            const auto* lower = in.Row(2 * y + 1);
            auto* to = out.Row(y);
            for (int64_t i = 0; i < count; ++i)
                to[i] = typename Pixmap::Component((upper[i] + lower[i]) >> 1);
        }
    } else if (in.height > out.height) {
        const AreaTable table(in.height, out.height);
        if (table.HasNarrowSums(std::numeric_limits<typename Pixmap::Component>::max()))
            AverageColumnAreas<Pixmap, uint32_t>(table, in, out);
        else
            AverageColumnAreas<Pixmap, uint64_t>(table, in, out);
    } else if (in.height == 1) {
        for (xpint32 y = 0; y < out.height; ++y)
            std::copy_n(in.Row(0), count, out.Row(y));
    } else {
        const std::vector<CubicTap> taps = MakeCubicTable(in.height, out.height);
        for (xpint32 y = 0; y < out.height; ++y)
            CubicSamples(taps[size_t(y)], in.height, in.Row(0), count, out.Row(y), count);
    }
}

template <xpint32 factor, class Pixmap>
void AverageBoxes(const Pixmap& in, Pixmap& out)
{
    constexpr xpint32 n = Pixmap::components;
    for (xpint32 y = 0; y < out.height; ++y) {
        auto* to = out.Row(y);
        const typename Pixmap::Component* rows[factor];
        for (xpint32 i = 0; i < factor; ++i)
            rows[i] = in.Row(y * factor + i);
        for (xpint32 x = 0; x < out.width; ++x, to += n) {
            for (xpint32 c = 0; c < n; ++c) {
                uint32_t sum = 0;
                for (xpint32 i = 0; i < factor; ++i) {
                    for (xpint32 j = 0; j < factor; ++j)
                        sum += rows[i][(x * factor + j) * n + c];
                }
                to[c] = typename Pixmap::Component(sum / (factor * factor));
            }
        }
    }
}

template <class Pixmap>
XpResult Resize(Pixmap& dst, const Pixmap& src)
{
    if (!src.buffer || !dst.buffer)
        return XpErrGeneric;
    if (src.width == dst.width && src.height == dst.height) {
        std::memcpy(dst.buffer, src.buffer, size_t(dst.bytes));
        return XpOK;
    }
    if (dst.width < 1 || dst.height < 1 || src.width < 1 || src.height < 1)
        return XpErrGeneric;
    const auto isExact = [&](int64_t factor) {
        return src.width == factor * dst.width && src.height == factor * dst.height;
    };
    if (isExact(2)) {
        AverageBoxes<2>(src, dst);
        return XpOK;
    }
    if (isExact(3)) {
        AverageBoxes<3>(src, dst);
        return XpOK;
    }
    try {
#ifdef __x86_64__
        if constexpr (sizeof(typename Pixmap::Component) == 1) {
            if (ReduceInGroups(src, dst))
                return XpOK;
        }
#endif
        Pixmap narrowed;
        if (const XpResult result = narrowed.Create(dst.width, src.height))
            return result;
        ResizeRows(src, narrowed);
        ResizeColumns(narrowed, dst);
        return XpOK;
    } catch (const std::bad_alloc&) {
        return XpErrNoMemory;
    }
}

} // namespace

XpResult ResizePixmap(XpPixmapRGB16* dst, const XpPixmapRGB16* src)
{
    return Resize(*dst, *src);
}

XpResult ResizePixmap(XpPixmapRGB8* dst, const XpPixmapRGB8* src)
{
    return Resize(*dst, *src);
}

XpResult ResizePixmap(XpPixmapYCbCr8* dst, const XpPixmapYCbCr8* src)
{
    return Resize(*dst, *src);
}

XpResult ResizePixmap(XpPixmapNSImageRGBA8* dst, const XpPixmapNSImageRGBA8* src)
{
    return Resize(*dst, *src);
}

XpResult ResizePixmap(XpPixmapNSImageRGBA8* pixmap, xpint32 width, xpint32 height)
{
    if (!pixmap->buffer)
        return XpErrGeneric;
    if (width == pixmap->width && height == pixmap->height)
        return XpOK;
    if (width < 1 || height < 1)
        return XpErrGeneric;
    XpPixmapNSImageRGBA8 resized;
    if (const XpResult result = resized.Create(width, height))
        return result;
    if (const XpResult result = Resize(resized, *pixmap))
        return result;
    pixmap->Swap(resized);
    return XpOK;
}
