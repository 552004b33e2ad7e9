#include "VmRawNoiseKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

// Counted in samples of one colour, which are half of a row.
constexpr int reach = VmRawNoiseReach / 2;

Unsigned LoadSamples(const int16_t* from)
{
    return (Unsigned)Load(from);
}

Unsigned AllUnsigned(int value)
{
    return (Unsigned)All(value);
}

Samples Between(Samples value, int low, int high)
{
    return Smaller(Larger(value, All(low)), All(high));
}

// value * factor / 2^shift, rounded down and limited to 16 bits.
template <int shift>
Samples Scale(Samples value, int factor)
{
    const Samples factors = All(factor);
    return Narrow(SumOfProducts(FirstPairs(value, Samples{}), factors) >> shift,
                  SumOfProducts(LastPairs(value, Samples{}), factors) >> shift);
}

// Sums of samples need more than 16 bits. Their lower 16 bits are exact, and an average that can be a little
// too large tells the upper ones.
struct Four
{
    Unsigned sum;
    Unsigned average; // less than 2 too large

    Four(Unsigned a, Unsigned b, Unsigned c, Unsigned d)
        : sum((a + b) + (c + d)), average(AverageUp(AverageUp(a, b), AverageUp(c, d)))
    {
    }

    Unsigned AverageDown() const { return average - ((4 * average - sum + 3) >> 2); }
};

// A blend of filtered and unfiltered samples, rounded down.
class Mixture
{
public:
    explicit Mixture(int strength) : m_up(strength), m_down(100 - strength) {}

    Unsigned operator()(Unsigned sample, Unsigned filtered) const
    {
        const Unsigned rises = (Unsigned)(filtered > sample);
        const Unsigned low = Smaller(sample, filtered);
        const Unsigned distance = Larger(sample, filtered) - low;
        const Unsigned share = Choose(rises, m_up.share, m_down.share);
        const Unsigned part = UpperProduct(distance, Choose(rises, m_up.factor, m_down.factor));
        // The part can be one too small.
        const Unsigned rest = distance * share - 100 * part;
        return low + part - (Unsigned)((Samples)rest > 99);
    }

private:
    struct Percent
    {
        uint16_t share;
        uint16_t factor; // 65536 = 1

        explicit Percent(int percent) : share(percent), factor(percent == 100 ? 65535 : 65536 * percent / 100)
        {
        }
    };

    static Unsigned Choose(Unsigned first, uint16_t a, uint16_t b)
    {
        return AllUnsigned(b) ^ (first & AllUnsigned(a ^ b));
    }

    const Percent m_up;
    const Percent m_down;
};

// 1 / count, 1024 = 1. Deliberately coarse: flat areas become brighter by a thousandth.
Samples Reciprocal(Samples count)
{
#if defined(__AVX512BW__)
    alignas(64) static const int16_t reciprocals[32] = {1024, 1024, 512, 341, 256, 205, 171, 146, 128,
                                                        114,  102,  93,  85,  79,  73,  68,  64,  60,
                                                        57,   54,   51,  49,  47,  45,  43,  41};
    return (Samples)_mm512_permutexvar_epi16((Whole)count, (Whole)Load(reciprocals));
#else
    const auto half = [](Samples pairs) { return Truncate(1024.0f / ToReals((Wide)pairs) + 0.5f); };
    return Narrow(half(FirstPairs(count, Samples{})), half(LastPairs(count, Samples{})));
#endif
}

// Collects up to 24 samples that differ from a reference by no more than the noise. With strong noise the
// sum of their distances leaves 16 bits.
template <bool isStrong>
class Alike
{
public:
    static constexpr int strongLevel = 65535 / 48 + 1;

    Alike(Samples reference, Samples noise)
        : m_lowest((Samples)((Unsigned)reference - (Unsigned)noise)),
          m_lowestTurned((Unsigned)(m_lowest ^ All(-32768))), m_end(noise + noise + All(-32767))
    {
    }

    void Add(Samples sample)
    {
        // Bit 15 is turned, so that a signed comparison finds samples that are too dark as well.
        const Samples distance = (Samples)((Unsigned)sample - m_lowestTurned);
#if defined(__AVX512BW__)
        const __mmask32 isAlike = _mm512_cmplt_epi16_mask((Whole)distance, (Whole)m_end);
        m_count = (Samples)_mm512_mask_add_epi16((Whole)m_count, isAlike, (Whole)m_count, (Whole)All(1));
        if constexpr (isStrong)
            AddWide((Samples)_mm512_maskz_mov_epi16(isAlike, (Whole)(distance ^ All(-32768))));
        else
            m_sum = (Unsigned)_mm512_mask_add_epi16((Whole)m_sum, isAlike, (Whole)m_sum, (Whole)distance);
#else
        const Samples isAlike = distance < m_end;
        m_count -= isAlike;
        if constexpr (isStrong)
            AddWide((distance ^ All(-32768)) & isAlike);
        else
            m_sum += (Unsigned)(distance & isAlike);
#endif
    }

    // The average of the samples that were collected and the one in the middle, less the offset.
    Samples Average(Samples middle, int offset)
    {
        if constexpr (!isStrong)
            AddWide((Samples)(m_sum ^ ((Unsigned)m_count << 15)));
        const Samples reciprocal = Reciprocal(m_count + 1);
        const auto half = [&](Wide distances, Samples counts, Samples lowest, Samples reciprocals) {
            return (((distances + SumOfProducts(counts, lowest)) * (Wide)reciprocals) >> 10) - offset;
        };
        return Narrow(half(m_first, FirstPairs(m_count, middle), FirstPairs(m_lowest, All(1)),
                           FirstPairs(reciprocal, Samples{})),
                      half(m_last, LastPairs(m_count, middle), LastPairs(m_lowest, All(1)),
                           LastPairs(reciprocal, Samples{})));
    }

private:
    void AddWide(Samples distance)
    {
        m_first += (Wide)FirstPairs(distance, Samples{});
        m_last += (Wide)LastPairs(distance, Samples{});
    }

    const Samples m_lowest;
    const Unsigned m_lowestTurned;
    const Samples m_end;
    Samples m_count{};
    Unsigned m_sum{};
    Wide m_first{};
    Wide m_last{};
};

// Green and the other colour of a row are taken apart, single wrong samples are weakened (Smooth...), and
// fine detail is set aside (Split...). The rest becomes the mean of similar samples around it, and gets a
// part of the detail back (Filter). Each step is some rows behind the one before.
class RawNoise
{
public:
    explicit RawNoise(const VmRawNoiseJob& job)
        : m_job(job), m_count(job.width / 2), m_mixture(job.filter.strength)
    {
        int16_t* next = job.rows + 64 + reach;
        const auto take = [&](int rows) {
            const Ring ring{next, VmRawNoiseRowLength(job.width), rows - 1};
            next += ring.length * rows;
            return ring;
        };
        for (int half = OtherHalf; half <= GreenHalf; ++half) {
            m_raw[half] = take(8);
            m_smooth[half] = job.filter.strength ? take(8) : m_raw[half];
            m_base[half] = take(32);
            m_detail[half] = take(16);
            m_filtered[half] = take(1).first - reach; // without samples around the area
        }
        m_diagonalSum = take(8);
        m_diagonalMean = take(8);
    }

    // The first rows of each step lack neighbours, but no row that is kept depends on them.
    void Run()
    {
        for (int y = -VmRawNoiseReach; y < m_job.height + VmRawNoiseReach; ++y) {
            TakeApart(y);
            if (m_job.filter.strength) {
                SmoothGreen(y - 1);
                SmoothOther(y - 2);
            }
            SplitGreen(y - 4);
            SplitOther(y - 4);
            SumDiagonals(y - 10);
            if (y >= VmRawNoiseReach)
                Filter(y - VmRawNoiseReach);
        }
    }

private:
    // Every row has green and one other colour, each in half of its columns.
    enum Half
    {
        OtherHalf,
        GreenHalf,
    };

    // Whether green stands in the odd columns of a row.
    int GreenColumn(int y) const { return (y & 1) ^ (m_job.filter.startsGreen ? 0 : 1); }

    template <class Column>
    void ForRow(int16_t* to, Column column)
    {
        for (int x = -reach; x < m_count + reach; x += laneCount)
            Store(to + x, (Samples)column(x));
    }

    void TakeApart(int y)
    {
        const int16_t* from = m_job.mosaic + y * m_job.stride;
        const int green = GreenColumn(y);
        int16_t* even = m_raw[!green][y];
        int16_t* odd = m_raw[green][y];
        const int end = m_job.width + VmRawNoiseReach;
        for (int x = -reach; x < m_count + reach; x += laneCount) {
            const Samples first = LoadFirst(from + 2 * x, end - 2 * x);
            const int rest = end - 2 * x - laneCount;
            const Samples second = rest > 0 ? LoadFirst(from + 2 * x + laneCount, rest) : Samples{};
            Store(even + x, TakeEverySecond<0>(first, second, LaneIndices()));
            Store(odd + x, TakeEverySecond<1>(first, second, LaneIndices()));
        }
    }

    // Limits green to what its diagonal neighbours have.
    void SmoothGreen(int y)
    {
        const int16_t* row = m_raw[GreenHalf][y];
        const int16_t* above = m_raw[GreenHalf][y - 1] + GreenColumn(y);
        const int16_t* below = m_raw[GreenHalf][y + 1] + GreenColumn(y);
        ForRow(m_smooth[GreenHalf][y], [=, mixture = m_mixture](int x) {
            const Unsigned a = LoadSamples(above + x - 1), b = LoadSamples(above + x);
            const Unsigned c = LoadSamples(below + x - 1), d = LoadSamples(below + x);
            const Unsigned lowest = Smaller(Smaller(a, b), Smaller(c, d));
            const Unsigned highest = Larger(Larger(a, b), Larger(c, d));
            const Unsigned sample = LoadSamples(row + x);
            return mixture(sample, Smaller(Larger(sample, lowest), highest));
        });
    }

    // Limits red and blue to the middle of their neighbours, give or take how far green is from it.
    void SmoothOther(int y)
    {
        const int16_t* row = m_raw[OtherHalf][y];
        const int16_t* above = m_raw[OtherHalf][y - 2];
        const int16_t* below = m_raw[OtherHalf][y + 2];
        const int16_t* green = m_smooth[GreenHalf][y] - GreenColumn(y);
        const int16_t* greenAbove = m_smooth[GreenHalf][y - 1];
        const int16_t* greenBelow = m_smooth[GreenHalf][y + 1];
        ForRow(m_smooth[OtherHalf][y], [=, mixture = m_mixture](int x) {
            const Unsigned a = LoadSamples(above + x), b = LoadSamples(below + x);
            const Unsigned c = LoadSamples(row + x - 1), d = LoadSamples(row + x + 1);
            const Unsigned lower = Larger(Smaller(a, b), Smaller(c, d));
            const Unsigned upper = Smaller(Larger(a, b), Larger(c, d));
            const Unsigned middle = (lower & upper) + ((lower ^ upper) >> 1);
            const Unsigned average = Four(LoadSamples(greenAbove + x), LoadSamples(greenBelow + x),
                                          LoadSamples(green + x), LoadSamples(green + x + 1))
                                         .AverageDown();
            const Unsigned distance = Larger(average, middle) - Smaller(average, middle);
            const Unsigned sample = LoadSamples(row + x);
            const Unsigned limited =
                Larger(Smaller(sample, AddLimited(middle, distance)), SubtractLimited(middle, distance));
            return mixture(sample, limited);
        });
    }

    // The smooth part of the picture is filtered, what stands out from it waits as detail.
    void StoreSplit(int16_t* base, int16_t* detail, Unsigned sample, Unsigned smooth, int offset)
    {
        Store(detail, (Samples)(sample - smooth));
        const Unsigned more = AllUnsigned(offset > 0 ? offset : 0);
        const Unsigned less = AllUnsigned(offset < 0 ? -offset : 0);
        const Unsigned level = SubtractLimited(AddLimited(smooth, more), less);
        Store(base, (Samples)Smaller(level, AllUnsigned(32767)));
    }

    void SplitOther(int y)
    {
        const int16_t* above = m_smooth[OtherHalf][y - 2];
        const int16_t* row = m_smooth[OtherHalf][y];
        const int16_t* below = m_smooth[OtherHalf][y + 2];
        int16_t* base = m_base[OtherHalf][y];
        int16_t* detail = m_detail[OtherHalf][y];
        const int offset = m_job.filter.others[!GreenColumn(y)].offset;
        for (int x = -reach; x < m_count + reach; x += laneCount) {
            const Four corners(LoadSamples(above + x - 1), LoadSamples(above + x + 1),
                               LoadSamples(below + x - 1), LoadSamples(below + x + 1));
            const Four sides(LoadSamples(above + x), LoadSamples(row + x - 1), LoadSamples(row + x + 1),
                             LoadSamples(below + x));
            const Unsigned sample = LoadSamples(row + x);
            // 1 2 1 / 2 4 2 / 1 2 1, rounded up.
            const Unsigned sum = corners.sum + 2 * sides.sum + 4 * sample;
            const Unsigned about = AverageUp(AverageUp(corners.average, sample), sides.average);
            const Unsigned smooth = about - ((16 * about - sum) >> 4);
            StoreSplit(base + x, detail + x, sample, smooth, offset);
        }
    }

    void SplitGreen(int y)
    {
        const int column = GreenColumn(y);
        const int16_t* farAbove = m_smooth[GreenHalf][y - 2];
        const int16_t* above = m_smooth[GreenHalf][y - 1] + column;
        const int16_t* row = m_smooth[GreenHalf][y];
        const int16_t* below = m_smooth[GreenHalf][y + 1] + column;
        const int16_t* farBelow = m_smooth[GreenHalf][y + 2];
        int16_t* base = m_base[GreenHalf][y];
        int16_t* detail = m_detail[GreenHalf][y];
        const int offset = m_job.filter.green.offset;
        for (int x = -reach; x < m_count + reach; x += laneCount) {
            const Four corners(LoadSamples(farAbove + x - 1), LoadSamples(farAbove + x + 1),
                               LoadSamples(farBelow + x - 1), LoadSamples(farBelow + x + 1));
            const Four sides(LoadSamples(farAbove + x), LoadSamples(row + x - 1), LoadSamples(row + x + 1),
                             LoadSamples(farBelow + x));
            const Four nearest(LoadSamples(above + x - 1), LoadSamples(above + x), LoadSamples(below + x - 1),
                               LoadSamples(below + x));
            const Unsigned sample = LoadSamples(row + x);
            // (40 * sample + 9 * (corners + 2 * sides + 3 * nearest)) / 256, rounded up. The sum tells its
            // lower 8 bits.
            const Unsigned sum = 40 * sample + 9 * (corners.sum + 2 * sides.sum + 3 * nearest.sum);
            const auto part = [](Unsigned value, int share) {
                return UpperProduct(value, AllUnsigned(256 * share));
            };
            const Unsigned about = part(sample, 40) + part(corners.average, 36) + part(sides.average, 72) +
                                   part(nearest.average, 108) - 8;
            const Unsigned smooth = about + ((((sum + 255) >> 8) - about) & 255);
            StoreSplit(base + x, detail + x, sample, smooth, offset);
        }
    }

    // The mean of green is taken over a square that stands on its corner: first along one diagonal, then
    // along the other.
    void SumDiagonals(int y)
    {
        const int column = GreenColumn(y);
        const int16_t* rows[5];
        for (int i = 0; i < 5; ++i)
            rows[i] = m_base[GreenHalf][y + i - 2];
        int16_t* sums = m_diagonalSum[y];
        int16_t* means = m_diagonalMean[y];
        const Unsigned share = AllUnsigned(2560); // 5 / 128
        for (int x = -reach; x < m_count + reach; x += laneCount) {
            const Unsigned outer = LoadSamples(rows[0] + x - 1) + LoadSamples(rows[4] + x + 1);
            const Unsigned inner = LoadSamples(rows[1] + x + column - 1) + LoadSamples(rows[3] + x + column);
            const Unsigned sample = LoadSamples(rows[2] + x);
            Store(sums + x, (Samples)(outer + inner + sample));
            Store(means + x, (Samples)(UpperProduct(outer, share) + UpperProduct(inner, share) +
                                       UpperProduct(sample, share)));
        }
    }

    struct GreenMean
    {
        const int16_t* sums[5];
        const int16_t* means[5];
        int column;

        Samples operator()(int x) const
        {
            const auto across = [&](const int16_t* const* rows) {
                return (LoadSamples(rows[0] + x + 1) + LoadSamples(rows[4] + x - 1)) +
                       (LoadSamples(rows[1] + x + column) + LoadSamples(rows[3] + x + column - 1)) +
                       LoadSamples(rows[2] + x);
            };
            const Unsigned about = across(means);
            return (Samples)(about + (((5 * across(sums) >> 7) - about) & 511));
        }
    };

    struct OtherMean
    {
        const int16_t* const* rows;

        Samples operator()(int x) const
        {
            // 113 / 1024 is about a ninth.
            const Unsigned share = AllUnsigned(113 * 64);
            Unsigned sum{}, about{};
            for (int i = -2; i <= 2; i += 2) {
                const Unsigned outer = LoadSamples(rows[1] + x + i) + LoadSamples(rows[3] + x + i);
                const Unsigned inner = LoadSamples(rows[2] + x + i);
                sum += outer + inner;
                about += UpperProduct(outer, share) + UpperProduct(inner, share);
            }
            return (Samples)(about + (((113 * sum >> 10) - about) & 63));
        }
    };

    // How much a sample may differ from those like it. Everyday slopes need only the upper half of a product.
    template <bool isStrong>
    static Samples GetNoise(Samples sample, const VmRawNoiseColour& colour)
    {
        const Samples level =
            Smaller((Samples)SubtractLimited((Unsigned)sample, AllUnsigned(colour.noiseFrom)),
                    All(colour.noiseTo - colour.noiseFrom));
        if constexpr (isStrong)
            return Between(AddLimited(Scale<12>(level, colour.noiseSlope), All(colour.noise)), 0, 16383);
        else
            return Larger(AddLimited(UpperProduct(level, All(16 * colour.noiseSlope)), All(colour.noise)),
                          Samples{});
    }

    // The colour is a copy: as far as the compiler knows, stored samples could change the original.
    template <bool isStrong, class Mean>
    void Filter(const int16_t* const (&rows)[5], const int16_t* detail, const Mean mean,
                const VmRawNoiseColour colour, int16_t* to)
    {
        for (int x = 0; x < m_count; x += laneCount) {
            const Samples sample = Load(rows[2] + x);
            const Samples noise = GetNoise<isStrong>(sample, colour);

            const Samples around = mean(x);
            const Unsigned above = SubtractLimited((Unsigned)around, AllUnsigned(colour.ownFrom));
            const Samples isBright = around > colour.ownTo;
            const Samples own = (Samples)((above * colour.ownSlope + colour.ownStart) >> 6);
            const Samples weight = (own & ~isBright) | (isBright & 1024);
            const Unsigned difference = (Unsigned)sample - (Unsigned)around;
            const Unsigned part = (Unsigned)UpperProduct((Samples)difference, weight) << 6 |
                                  difference * (Unsigned)weight >> 10;
            const Samples reference = (Samples)((Unsigned)around + part);

            Alike<isStrong> alike(reference, noise);
            for (int row = 0; row < 5; ++row)
                for (int i = -4; i <= 4; i += 2)
                    if (row != 2 || i != 0)
                        alike.Add(Load(rows[row] + x + i));

            const Samples fine = Between(Scale<8>(Load(detail + x), colour.detailGain), -colour.detailLimit,
                                         colour.detailLimit);
            Store(to + x, Between(AddLimited(alike.Average(sample, colour.offset), fine), 0, 16383));
        }
    }

    template <class Mean>
    void Filter(int y, Half half, const int16_t* const (&rows)[5], const Mean& mean,
                const VmRawNoiseColour& colour)
    {
        const int rise = (colour.noiseTo - colour.noiseFrom) * colour.noiseSlope / 4096;
        const int strongest = colour.noise + (rise > 0 ? rise : 0);
        const int16_t* detail = m_detail[half][y];
        int16_t* to = m_filtered[half];
        const bool isSteep = colour.noiseSlope < -2048 || colour.noiseSlope > 2047;
        if (strongest < Alike<false>::strongLevel && !isSteep)
            Filter<false>(rows, detail, mean, colour, to);
        else
            Filter<true>(rows, detail, mean, colour, to);
    }

    void Filter(int y)
    {
        const int column = GreenColumn(y);
        const int16_t* rows[2][5];
        GreenMean greenMean{{}, {}, column};
        for (int i = 0; i < 5; ++i) {
            rows[OtherHalf][i] = m_base[OtherHalf][y + 4 * (i - 2)];
            rows[GreenHalf][i] = m_base[GreenHalf][y + 4 * (i - 2)];
            greenMean.sums[i] = m_diagonalSum[y + i - 2];
            greenMean.means[i] = m_diagonalMean[y + i - 2];
        }
        Filter(y, OtherHalf, rows[OtherHalf], OtherMean{rows[OtherHalf]}, m_job.filter.others[!column]);
        Filter(y, GreenHalf, rows[GreenHalf], greenMean, m_job.filter.green);

        const int16_t* even = m_filtered[!column];
        const int16_t* odd = m_filtered[column];
        int16_t* to = m_job.mosaic + y * m_job.stride;
        for (int x = 0; x < m_count; x += laneCount) {
            const Samples a = Load(even + x), b = Load(odd + x);
            const int rest = m_job.width - 2 * x;
            StoreFirst(to + 2 * x, Interleave<0>(a, b, LaneIndices()), rest);
            if (rest > laneCount)
                StoreFirst(to + 2 * x + laneCount, Interleave<1>(a, b, LaneIndices()), rest - laneCount);
        }
    }

    const VmRawNoiseJob& m_job;
    const int m_count;
    const Mixture m_mixture; // loops take a copy: for the compiler, stored samples could change members
    Ring m_raw[2], m_smooth[2], m_base[2], m_detail[2];
    int16_t* m_filtered[2];
    Ring m_diagonalSum, m_diagonalMean;
};

int Limit(int value, int lowest, int highest)
{
    return value < lowest ? lowest : value > highest ? highest : value;
}

class HalfRawNoise
{
public:
    explicit HalfRawNoise(const VmHalfRawNoiseJob& job) : m_job(job) {}

    void Run()
    {
        for (int y = 0; y < m_job.height; ++y) {
            Smooth(y);
            if (y >= 4)
                Filter(y - 2);
        }
    }

private:
    int16_t* GetSmooth(int y) const { return m_job.rows + (y & 7) * m_job.width; }

    // Limits a sample to the middle two of its neighbours.
    void Smooth(int y)
    {
        const int last = m_job.width - 1;
        const int16_t* row = m_job.samples + y * m_job.stride;
        int16_t* to = GetSmooth(y);
        if (y == 0 || y == m_job.height - 1) {
            for (int x = 0; x <= last; ++x)
                to[x] = row[x];
            return;
        }
        const int16_t* above = row - m_job.stride;
        const int16_t* below = row + m_job.stride;
        const auto smaller = [](int a, int b) { return a < b ? a : b; };
        const auto larger = [](int a, int b) { return a > b ? a : b; };
        to[0] = row[0];
        for (int x = 1; x < last; ++x) {
            const int lower = larger(smaller(above[x], below[x]), smaller(row[x - 1], row[x + 1]));
            const int upper = smaller(larger(above[x], below[x]), larger(row[x - 1], row[x + 1]));
            to[x] =
                static_cast<int16_t>(larger(smaller(row[x], larger(lower, upper)), smaller(lower, upper)));
        }
        to[last] = row[last];
    }

    void Filter(int y)
    {
        const VmRawNoiseColour colour = m_job.colour;
        const int16_t* rows[5];
        for (int i = 0; i < 5; ++i)
            rows[i] = GetSmooth(y + i - 2);
        int16_t* to = m_job.samples + y * m_job.stride;
        for (int x = 2; x < m_job.width - 2; ++x) {
            const int sample = rows[2][x];
            const int sides = rows[1][x] + rows[2][x - 1] + rows[2][x + 1] + rows[3][x];
            const int corners = rows[1][x - 1] + rows[1][x + 1] + rows[3][x - 1] + rows[3][x + 1];
            const int detail = (12 * sample - 2 * sides - corners) / 16;
            const int level = Limit(sample + colour.offset - detail, 0, 32767);
            const int above = Limit(level, colour.noiseFrom, colour.noiseTo) - colour.noiseFrom;
            const int noise = Limit(((above * colour.noiseSlope) >> 12) + colour.noise, 0, 16383);
            int count = 1;
            int sum = level;
            for (int i = 0; i < 16; ++i) {
                const int other = rows[i / 4 + i / 8][x + i % 4 + i % 4 / 2 - 2] + colour.offset;
                const int distance = other > level ? other - level : level - other;
                count += distance < noise;
                sum += distance < noise ? other : 0;
            }
            // The quotient of such small numbers is never rounded up to the next whole one.
            const int mean = static_cast<int>(static_cast<float>(sum) / static_cast<float>(count));
            const int fine =
                Limit((detail * colour.detailGain) >> 8, -colour.detailLimit, colour.detailLimit);
            to[x] = static_cast<int16_t>(Limit(mean - colour.offset + fine, 0, 16383));
        }
    }

    const VmHalfRawNoiseJob& m_job;
};

} // namespace

void VmReduceHalfRawNoise(const VmHalfRawNoiseJob& job)
{
    HalfRawNoise(job).Run();
}

void VmReduceRawNoise(const VmRawNoiseJob& job)
{
    RawNoise(job).Run();
}

} // namespace VM_KERNEL_SET
