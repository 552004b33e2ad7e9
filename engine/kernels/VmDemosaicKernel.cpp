#include "VmDemosaicKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

// (a + 2 * centre + b) / 4, rounded down.
Samples Smooth(Samples a, Samples centre, Samples b)
{
    return Average(Average(a, b), centre);
}

// A quarter of the second difference, without its sign.
Samples Bend(Samples a, Samples centre, Samples b)
{
    const Samples bend = SubtractLimited(centre, Average(a, b)) >> 1;
    return Larger(bend, -bend);
}

// (a * weightA + b * weightB) / 4096, the weights being 4096 together.
Samples Blend(Samples a, Samples weightA, Samples b, Samples weightB)
{
    return Narrow(SumOfProducts(FirstPairs(a, b), FirstPairs(weightA, weightB)) >> 12,
                  SumOfProducts(LastPairs(a, b), LastPairs(weightA, weightB)) >> 12);
}

// How much of the vertical estimate green takes, 0 to 4096.
struct Direction
{
    Samples m_contrast; // in pairs whose sum is the contrast
    Wide m_floor;

    explicit Direction(const VmDemosaicJob& job)
    {
        const int half = job.contrast / 2;
        m_contrast = FirstPairs(All(half), All(job.contrast - half > 32767 ? 32767 : job.contrast - half));
        m_floor = Wide{} + (job.floor > 1 ? job.floor : 1);
    }

    Wide Half(Samples means, Samples horizontals, Samples verticals) const
    {
        const Wide base = (Wide)means + m_floor;
        const Wide vertical = base + (SumOfProducts(horizontals, m_contrast) >> 8);
        const Wide both = vertical + base + (SumOfProducts(verticals, m_contrast) >> 8);
        const Reals divisor = ToReals(both);
        const Reals share = Smaller(Larger(ToReals(vertical), Reals{}), divisor);
        // The quotient may have been rounded up to the next whole number: the remainder tells.
        const Wide weight = Truncate(share * 4096.0f / divisor);
        return weight + (((Truncate(share) << 12) - weight * both) >> 31);
    }

    Samples operator()(Samples vertical, Samples horizontal) const
    {
        const Samples mean = Average(vertical, horizontal);
        const Samples h = horizontal - mean;
        const Samples v = vertical - mean;
        return Narrow(Half(FirstPairs(mean, Samples{}), FirstPairs(h, h), FirstPairs(v, v)),
                      Half(LastPairs(mean, Samples{}), LastPairs(h, h), LastPairs(v, v)));
    }
};

// Subtracts a share of green (256 = all) from a red or blue sample, or adds it when the sign is 1.
template <int sign>
Samples WithGreen(Samples value, Samples green, int share)
{
    if (share == 256)
        return sign > 0 ? AddLimited(value, green) : SubtractLimited(value, green);
    for (int i = 0; i < laneCount; ++i) {
        const int sum = value[i] + sign * (green[i] * share / 256);
        value[i] = static_cast<int16_t>(sum < -32768 ? -32768 : sum > 32767 ? 32767 : sum);
    }
    return value;
}

// Green is blended from a horizontal and a vertical estimate; the smoother direction counts more (MakeGreen).
// Red and blue become differences from green (TakeDifference), which are spread to all pixels and smoothed
// before green is added again (Refine). Each step is some rows behind the one before.
class Demosaic
{
public:
    explicit Demosaic(const VmDemosaicJob& job)
        : m_job(job), m_width(job.width), m_last(job.height - 1), m_length(VmDemosaicRowLength(job.width)),
          m_direction(job), m_lastColour(job.passes[0] > job.passes[1] ? 0 : 1)
    {
        int16_t* next = job.rows + 32;
        const auto take = [&](Ring& ring, int rows) {
            ring = {next, m_length, rows - 1};
            for (int i = 0; i < rows; ++i)
                Clear(next + i * m_length);
            next += rows * m_length;
        };
        take(m_mosaic, 8);
        take(m_horizontal, 8);
        take(m_vertical, 4);
        take(m_texture, 4);
        take(m_weight, 4);
        take(m_smoothed, 4);
        take(m_scratch, 1);
        take(m_nothing, 1);
        for (int colour = 0; colour < 2; ++colour) {
            m_differences[colour] = {next, m_length, 3};
            for (int i = 0; i < 4 * (job.passes[colour] + 1); ++i)
                Clear(next + i * m_length);
            next += 4 * (job.passes[colour] + 1) * m_length;
        }
        for (int position = 0; position < 4; ++position) {
            const int column = position & 1;
            for (int lane = 0; lane < laneCount; ++lane) {
                const bool here = (lane & 1) == column;
                const int colour = job.colours[position];
                if (here)
                    m_green[position >> 1][lane] = colour == 1 ? -1 : 0;
                if (here)
                    for (int c = 0; c < 2; ++c) {
                        m_site[c][position >> 1][lane] = colour == 2 * c ? -1 : 0;
                        m_compared[c][position >> 1][lane] = position == job.position[c] ? -1 : 0;
                    }
            }
        }
    }

    void Run()
    {
        const int passes[2] = {m_job.passes[0], m_job.passes[1]};
        for (int y = 0; y <= m_last + 5 + passes[m_lastColour]; ++y) {
            if (y <= m_last)
                EstimateHorizontally(y);
            if (Has(y - 1))
                EstimateVertically(y - 1);
            if (Has(y - 2))
                Weigh(y - 2);
            if (m_job.smoothWeights && Has(y - 3))
                SmoothWeights(y - 3);
            if (Has(y - 4)) {
                MakeGreen(y - 4);
                TakeDifference(0, y - 4);
                TakeDifference(1, y - 4);
            }
            for (int colour = 0; colour < 2; ++colour) {
                for (int pass = 0; pass <= passes[colour]; ++pass)
                    if (Has(y - 5 - pass))
                        Refine(colour, pass, y - 5 - pass);
            }
        }
    }

private:
    bool Has(int y) const { return y >= 0 && y <= m_last; }
    bool IsInside(int y, int border) const { return y >= border && y <= m_last - border; }

    void Clear(int16_t* row) const
    {
        for (int x = -32; x < m_length - 32; x += laneCount)
            Store(row + x, Samples{});
    }

    // Clears the two pixels beyond the end of the row, which count as 0: whole vectors have written there.
    void Trim(int16_t* row) const { row[m_width] = row[m_width + 1] = 0; }

    static Unsigned UpsideDown(const int16_t* from) { return (Unsigned)(Load(from) ^ 0x7FFF); }

    // Hands `use` the samples of a row from each x on, smoothed down and across.
    template <class Use>
    void SmoothBothWays(const int16_t* above, const int16_t* row, const int16_t* below, Use use) const
    {
        // The processor's own average rounds up, so it gets the samples upside down.
        const auto vertical = [=](int x) {
            return AverageUp(AverageUp(UpsideDown(above + x), UpsideDown(below + x)), UpsideDown(row + x));
        };
        Unsigned before = vertical(-laneCount), here = vertical(0);
        for (int x = 0, width = m_width; x < width; x += laneCount) {
            const Unsigned next = vertical(x + laneCount);
            const Unsigned beside = AverageUp(TakeShifted<laneCount - 1>(before, here, LaneIndices()),
                                              TakeShifted<1>(here, next, LaneIndices()));
            use(x, (Samples)AverageUp(beside, here) ^ 0x7FFF);
            before = here;
            here = next;
        }
    }

    void EstimateHorizontally(int y)
    {
        int16_t* mosaic = m_mosaic[y];
        const int16_t* from = m_job.mosaic + y * m_job.mosaicStride;
        for (int x = 0, width = m_width; x < width; x += laneCount)
            Store(mosaic + x, LoadFirst(from + x, m_width - x));

        int16_t* to = m_horizontal[y];
        if (!IsInside(y, 1)) {
            Clear(to);
            return;
        }
        const Samples here = m_green[y & 1];
        const Samples beside = Beside(here);
        for (int x = 0, width = m_width; x < width; x += laneCount) {
            const int16_t* at = mosaic + x;
            Store(to + x, (Average(Load(at - 1), Load(at + 1)) & beside) | (Load(at) & here));
        }
        Trim(to);
    }

    static Samples Beside(Samples mask)
    {
        for (int i = 0; i < laneCount; i += 2) {
            const int16_t even = mask[i];
            mask[i] = mask[i + 1];
            mask[i + 1] = even;
        }
        return mask;
    }

    void EstimateVertically(int y)
    {
        int16_t* to = m_vertical[y];
        if (!IsInside(y, 1)) {
            Clear(to);
            return;
        }
        const Samples here = m_green[y & 1];
        const Samples beside = m_green[~y & 1];
        const int16_t* above = m_mosaic[y - 1];
        const int16_t* row = m_mosaic[y];
        const int16_t* below = m_mosaic[y + 1];
        for (int x = 0, width = m_width; x < width; x += laneCount)
            Store(to + x, (Average(Load(above + x), Load(below + x)) & beside) | (Load(row + x) & here));
        Trim(to);
    }

    void Weigh(int y)
    {
        const bool inside = IsInside(y, 2);
        const int16_t* nothing = m_nothing[0];
        const int16_t* above = inside ? m_horizontal[y - 2] : nothing;
        const int16_t* row = inside ? m_horizontal[y] : nothing;
        const int16_t* below = inside ? m_horizontal[y + 2] : nothing;
        const int16_t* vertical = inside ? m_vertical[y] : nothing;
        int16_t* texture = m_texture[y];
        int16_t* weight = m_weight[y];
        const Direction direction = m_direction;
        for (int x = 0, width = m_width; x < width; x += laneCount) {
            const Samples down = Bend(Load(above + x), Load(row + x), Load(below + x));
            const Samples across = Bend(Load(vertical + x - 2), Load(vertical + x), Load(vertical + x + 2));
            Store(texture + x, Average(down, across));
            Store(weight + x, direction(down, across));
        }
        Trim(texture);
        Trim(weight);
    }

    void SmoothWeights(int y)
    {
        int16_t* to = m_smoothed[y];
        if (!IsInside(y, 1)) {
            Clear(to);
            return;
        }
        SmoothBothWays(m_weight[y - 1], m_weight[y], m_weight[y + 1],
                       [=](int x, Samples smoothed) { Store(to + x, smoothed); });
        Trim(to);
    }

    const int16_t* FinalWeights(int y)
    {
        if (!m_job.smoothWeights || !IsInside(y, 1))
            return m_weight[y];
        int16_t* to = m_scratch[0];
        SmoothBothWays(m_smoothed[y - 1], m_smoothed[y], m_smoothed[y + 1],
                       [=](int x, Samples smoothed) { Store(to + x, smoothed); });
        Trim(to);
        return to;
    }

    // Green goes to its plane unlimited, as red and blue are still to be calculated from it.
    void MakeGreen(int y)
    {
        const int16_t* weight = FinalWeights(y);
        const int16_t* vertical = m_vertical[y];
        const int16_t* horizontal = m_horizontal[y];
        const bool inside = IsInside(y, 1);
        const int16_t* above = inside ? m_horizontal[y - 1] : m_nothing[0];
        const int16_t* row = inside ? horizontal : m_nothing[0];
        const int16_t* below = inside ? m_horizontal[y + 1] : m_nothing[0];
        int16_t* to = m_job.rgb[1] + y * m_job.rgbStride;
        const int width = m_width;
        const bool threeWayBlend = m_job.threeWayBlend;
        for (int x = 0; x < width; x += laneCount) {
            const Samples w = Load(weight + x);
            Samples green;
            if (threeWayBlend) {
                const Samples centre = Smooth(Load(above + x), Load(row + x), Load(below + x));
                const Samples isVertical = w >= All(2048);
                const Samples side = (Load(vertical + x) & isVertical) | (Load(horizontal + x) & ~isVertical);
                const Samples twice = w + w - All(4096);
                const Samples sideWeight = Larger(twice, -twice);
                green = Blend(side, sideWeight, centre, All(4096) - sideWeight);
            } else {
                green = Blend(Load(horizontal + x), All(4096) - w, Load(vertical + x), w);
            }
            StoreFirst(to + x, green, width - x);
        }
    }

    void TakeDifference(int colour, int y)
    {
        // Rows without a site of this colour stay empty.
        if (m_job.position[colour] >> 1 != (y & 1))
            return;
        int16_t* to = m_differences[colour][y];
        const int16_t* mosaic = m_mosaic[y];
        const int16_t* green = m_job.rgb[1] + y * m_job.rgbStride;
        const Samples site = m_site[colour][y & 1];
        const Samples compared = m_compared[colour][y & 1];
        const int share = m_job.greenShare[colour];
        const Unsigned suppression = Unsigned{} + m_job.suppression;
        const int width = m_width;
        const auto take = [=](int x, Samples texture) {
            const Samples difference =
                WithGreen<-1>(Load(mosaic + x) & site, LoadFirst(green + x, width - x), share) & compared;
            const Unsigned busy = (UpperProduct((Unsigned)texture, suppression) << 6) |
                                  (((Unsigned)texture * suppression) >> 10);
            const Samples kept = Larger((Samples)(256 - busy), Samples{});
            Store(to + x, (UpperProduct(difference, kept) << 8) |
                              (Samples)((Unsigned)difference * (Unsigned)kept >> 8));
        };
        if (m_job.suppression && IsInside(y, 1)) {
            SmoothBothWays(m_texture[y - 1], m_texture[y], m_texture[y + 1], take);
        } else {
            for (int x = 0; x < width; x += laneCount)
                take(x, Samples{});
        }
        Trim(to);
    }

    // Pass 0 spreads the differences from their sites to every pixel, the others smooth them. The last
    // one adds green.
    void Refine(int colour, int pass, int y)
    {
        if (pass < m_job.passes[colour]) {
            int16_t* to = Differences(colour, pass + 1)[y];
            RefineRow(colour, pass, y, [=](int x, Samples difference) { Store(to + x, difference); });
            Trim(to);
            return;
        }
        int16_t* green = m_job.rgb[1] + y * m_job.rgbStride;
        int16_t* to = m_job.rgb[2 * colour] + y * m_job.rgbStride;
        const int share = m_job.greenShare[colour];
        const int width = m_width;
        // The colour that comes last is the last to need green as it was.
        const bool isLast = colour == m_lastColour;
        RefineRow(colour, pass, y, [=](int x, Samples difference) {
            const Samples unlimited = LoadFirst(green + x, width - x);
            StoreFirst(to + x, Larger(WithGreen<1>(difference, unlimited, share), Samples{}), width - x);
            if (isLast)
                StoreFirst(green + x, Larger(unlimited, Samples{}), width - x);
        });
    }

    template <class Use>
    void RefineRow(int colour, int pass, int y, Use use) const
    {
        const Ring from = Differences(colour, pass);
        if (!IsInside(y, 1)) {
            for (int x = 0, width = m_width; x < width; x += laneCount)
                use(x, Load(from[y] + x));
            return;
        }
        const int spread = pass == 0 ? 2 : 0;
        SmoothBothWays(from[y - 1], from[y], from[y + 1],
                       [=](int x, Samples smoothed) { use(x, (Samples)((Unsigned)smoothed << spread)); });
    }

    Ring Differences(int colour, int pass) const
    {
        Ring ring = m_differences[colour];
        ring.first += pass * 4 * m_length;
        return ring;
    }

    const VmDemosaicJob& m_job;
    const int m_width;
    const int m_last;
    const ptrdiff_t m_length;
    const Direction m_direction;
    const int m_lastColour; // of red and blue: the one with more passes
    // Masks for even and odd rows: the places of green, of red and blue, and of those compared with green.
    Samples m_green[2];
    Samples m_site[2][2];
    Samples m_compared[2][2];
    Ring m_mosaic, m_horizontal, m_vertical, m_texture, m_weight, m_smoothed, m_scratch, m_nothing;
    Ring m_differences[2];
};

} // namespace

void VmDemosaic(const VmDemosaicJob& job)
{
    if (job.width < 1 || job.height < 1)
        return;
    Demosaic(job).Run();
}

} // namespace VM_KERNEL_SET
