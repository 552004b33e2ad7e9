#include "XpResize.h"

#include "VmAreaKernel.h"

#include <algorithm>
#include <numeric>
#include <type_traits>
#include <vector>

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
        // Uses tap.index: an index of its own could be rounded the other way, and repeat a sample.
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
// for very long sides: with 16-bit samples, for more than 65,537 pixels.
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

// The areas of one direction for the loops that weigh 8-bit samples in groups.
class GroupedAreas
{
public:
    GroupedAreas(const AreaTable& table, size_t groupSize) : m_reciprocal(table.reciprocal)
    {
        for (const AreaSpan& span : table.spans)
            m_groupCount = std::max(m_groupCount, (size_t(span.whole) + 1 + groupSize) / groupSize);
        for (const AreaSpan& span : table.spans) {
            std::vector<uint64_t> samples(m_groupCount * groupSize);
            samples[0] = span.head;
            std::fill_n(samples.begin() + 1, span.whole, table.unit);
            if (span.tail)
                samples[size_t(span.whole) + 1] = span.tail;
            for (size_t i = 0; i < samples.size(); i += groupSize) {
                VmAreaWeights& weights = m_weights.emplace_back();
                for (size_t lane = 0; lane < 16; ++lane)
                    weights.lanes[lane] = int16_t(samples[i + (lane / 8 * 2 + lane % 2) % groupSize]);
            }
            m_starts.push_back(span.first);
        }
        // Averages are made two at a time.
        m_starts.push_back(m_starts.back());
        m_weights.resize(m_weights.size() + m_groupCount);
    }

    static bool CanHold(const AreaTable& table) { return table.HasNarrowSums(255) && table.unit <= 32767; }

    // The result refers to this object, and is valid as long as that exists.
    VmAreas Get() const { return {m_starts.data(), m_weights.data(), int(m_groupCount), m_reciprocal}; }

private:
    uint64_t m_reciprocal;
    size_t m_groupCount = 0;
    std::vector<int32_t> m_starts;
    std::vector<VmAreaWeights> m_weights;
};

// Averages areas in both directions, keeping only the narrowed rows that the next output row needs. Returns
// false, and changes nothing, for sizes that it can't do.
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
    const GroupedAreas groupedAcross(across, 4), groupedDown(down, 2);
    const VmAreas columns = groupedAcross.Get(), rows = groupedDown.Get();
    const int64_t reach = (across.spans.back().first + 4 * (int64_t{columns.groupCount} - 1)) * n + 16;
    const auto averageColumns = VM_KERNEL(VmAverageColumns);
    const auto averageRows = VM_KERNEL(VmAverageRows);

    std::vector<const unsigned char*> reached(2 * size_t(rows.groupCount));
    const size_t stride = size_t(count) + 8;
    std::vector<unsigned char> narrowed(stride * reached.size());
    const auto narrowedRow = [&](size_t y) { return &narrowed[stride * (y % reached.size())]; };
    xpint32 next = 0;
    for (xpint32 y = 0; y < out.height; ++y) {
        const AreaSpan& span = down.spans[size_t(y)];
        for (const xpint32 end = span.first + span.whole + (span.tail ? 2 : 1); next < end; ++next) {
            const unsigned char* row = in.Row(next);
            if (reach <= in.buffer + in.bytes - row)
                averageColumns(row, n, columns, out.width, narrowedRow(size_t(next)));
            else
                AverageRowAreas<Pixmap, uint32_t>(across, row, narrowedRow(size_t(next)));
        }
        for (size_t i = 0; i < reached.size(); ++i)
            reached[i] = narrowedRow(size_t(span.first) + i);
        averageRows(reached.data(), rows, y, count, out.Row(y));
        for (int64_t i = 3; hasAlpha<Pixmap> && i < count; i += 4)
            out.Row(y)[i] = 255;
    }
    return true;
}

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
        if constexpr (sizeof(typename Pixmap::Component) == 1) {
            if (ReduceInGroups(src, dst))
                return XpOK;
        }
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
