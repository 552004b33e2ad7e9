#include "VmChromaNoiseKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

constexpr int border = 8;      // pixels added on each side of the area; as many inside it stay unfiltered
constexpr int blockBorder = 6; // blocks that are then added on each side
constexpr int lanePairs = laneCount / 2;

int Limit(int value, int lowest, int highest)
{
    return value < lowest ? lowest : value > highest ? highest : value;
}

// Calculates luminance and the two colour differences, all less 32768, so that a neutral difference is 0.
struct Colours
{
    Samples m_redGreen[2];
    Samples m_blue[2];

    Colours(Samples red, Samples green, Samples blue)
        : m_redGreen{FirstPairs(red, green), LastPairs(red, green)}, m_blue{FirstPairs(blue, Samples{}),
                                                                            LastPairs(blue, Samples{})}
    {
    }

    Samples Weigh(int red, int green, int blue, int offset) const
    {
        const Samples first = PairWeights(red, green), second = PairWeights(blue, 0);
        const auto half = [&](int i) {
            return ((SumOfProducts(m_redGreen[i], first) + SumOfProducts(m_blue[i], second)) >> 11) + offset;
        };
        return Narrow(half(0), half(1));
    }

    Samples Luminance() const { return Weigh(2884, 3523, 625, 4096 - 32768); }
    Samples BlueDifference() const { return Weigh(-1707, -2404, 4113, 0); }
    Samples RedDifference() const { return Weigh(6860, -6848, -9, 0); }
};

// From luminance and colour differences to one of R, G and B.
struct Channel
{
    int luminance;
    int blueDifference;
    int redDifference;
    int offset;

    // Two neighbouring pixels share one pair of differences.
    Samples operator()(Samples brightness, Samples differences) const
    {
        const int neutral = (luminance + blueDifference + redDifference) * 32768 + offset;
        const Wide colour = SumOfProducts(differences, PairWeights(blueDifference, redDifference)) + neutral;
        const Wide even = SumOfProducts(brightness, PairWeights(luminance, 0)) + colour;
        const Wide odd = SumOfProducts(brightness, PairWeights(0, luminance)) + colour;
        const Samples both = (Samples)(((even >> 15) & 0xFFFF) | ((odd << 1) & ~0xFFFF));
        return Smaller(Larger(both, Samples{}), All(16383));
    }
};

constexpr Channel channels[3] = {
    {9542, -1438, 5414, -169369600},
    {9547, -1459, -4376, 152096768},
    {9538, 14864, -310, -515973120},
};

template <int spread, int next, int... i>
Wide Spread(const uint32_t* from, Indices<i...>)
{
    typedef Wide WideAnywhere __attribute__((aligned(4), may_alias));
    const Wide blocks = *reinterpret_cast<const WideAnywhere*>(from);
    return __builtin_shufflevector(blocks, blocks, (i / spread + next)...);
}

// From 0 at the first level to 2^23 at the second.
struct Ramp
{
    int start;
    int slope;

    explicit Ramp(const int32_t (&levels)[2]) : start(256 * levels[0])
    {
        const int range = levels[1] - levels[0];
        const int steps = range < 0 ? -range : range;
        slope = steps ? (65536 / steps + 1) / 2 : 0;
        if (range < 0)
            slope = -slope;
    }

    Wide operator()(Wide difference) const
    {
        return Smaller(Larger((difference - start) * slope, Wide{}), Wide{} + (1 << 23));
    }
};

// Gives strong reds back some of their unfiltered difference.
struct Protection
{
    Ramp red;
    Ramp blue;
    int kept;

    Wide operator()(const Colours& unfiltered, Wide blueDifference, Wide redDifference) const
    {
        const Wide strong = red(redDifference - 32768);
        if (!IsAny(strong >= 32768))
            return redDifference;
        const Wide before = (SumOfProducts(unfiltered.RedDifference(), PairWeights(1, 1)) + 65536) >> 1;
        const Wide colour = blueDifference - 32768;
        const Wide given = Smaller(strong, (1 << 23) - blue(Larger(colour, -colour)));
        const Wide weight = ((given + 32768) >> 16) * kept;
        return redDifference + (((before - redDifference) * weight + 16384) >> 15);
    }
};

// Averages luminance and colour differences in blocks (MakeBlocks). The differences of each block become the
// mean of those of similar blocks around it (FilterBlocks) and are smoothed (SmoothBlocks). Each pixel then
// gets differences interpolated between the blocks, and keeps its luminance (Finish).
//
// `size` is the side of a block in pixels.
template <int size>
class ChromaNoise
{
public:
    explicit ChromaNoise(const VmChromaNoiseJob& job)
        : m_job(job), m_pairs((job.width + 2 * border + 3) / 4 * 2),
          m_rows((job.height + 2 * border + 3) / 4 * 4), m_blocksAcross((2 * m_pairs + size - 1) / size),
          m_blocksDown((m_rows + size - 1) / size), m_length(VmChromaNoiseBlocks(job.width))
    {
        auto* sums = reinterpret_cast<uint32_t*>(job.memory);
        for (auto& row : m_sums) {
            row = sums;
            sums += job.width / 2 + 128;
        }
        for (auto& row : m_lines) {
            row = sums;
            sums += m_length;
            // Vectors read past the last block.
            for (int x = 0; x < m_length; ++x)
                row[x] = 0;
        }
        auto* blocks = reinterpret_cast<uint16_t*>(sums);
        const auto take = [&](uint16_t*& plane, int rows) {
            plane = blocks;
            blocks += rows * m_length;
        };
        for (auto& plane : m_blocks)
            take(plane, m_blocksDown + 2 * blockBorder);
        for (auto& plane : m_filtered)
            take(plane, m_blocksDown + 2 * blockBorder);
        for (auto& plane : m_smooth)
            take(plane, m_blocksDown + 2 * blockBorder);
        for (auto& row : m_ranges)
            take(row, 1);
    }

    void Run()
    {
        MakeBlocks();
        for (int plane = 0; plane < 3; ++plane)
            ContinueBlocks(m_blocks[plane]);
        for (int y = 4; y < m_blocksDown + 8; ++y)
            FilterBlocks(y);
        for (int i = 0; i < 2; ++i)
            for (int y = blockBorder; y < m_blocksDown + blockBorder; ++y)
                SmoothBlocks(i, y);
        const int end = m_job.height - border;
        for (int y = border, next; y < end; y = next) {
            next = y + size - (y + border - size / 2) % size;
            Finish(y, next < end ? next : end);
        }
    }

private:
    static Colours LoadColours(const VmChromaNoiseJob& job, int x, int y)
    {
        const ptrdiff_t place = y * job.stride + x;
        return {Load(job.rgb[0] + place), Load(job.rgb[1] + place), Load(job.rgb[2] + place)};
    }

    static Samples Levels(Samples value) { return (Samples)((Unsigned)(value ^ All(-32768)) >> 8); }

    void MakeBlocks()
    {
        for (int row = 0; row < m_rows; ++row) {
            if (row % size == 0)
                for (auto& sums : m_sums)
                    for (int i = 0; i < m_pairs; ++i)
                        sums[i] = 0;
            const int y = Limit(row - border, 0, m_job.height - 1);
            AddRow(y, y == row - border);
            if (row % size == size - 1 || row == m_rows - 1)
                TakeBlocks(row / size);
        }
    }

    // Adds a row to the sums, pixels in pairs. A row beyond the area repeats the nearest one, but takes the
    // luminance of each pair's first pixel twice.
    void AddRow(int y, bool isInside)
    {
        const int inside = m_job.width / 2;
        const Samples both = PairWeights(1, 1);
        const Samples brightness = isInside ? both : PairWeights(2, 0);
        // Vectors run over the last pair, where the sums may hold anything.
        const auto add = [](uint32_t* sums, Wide levels) {
            typedef WideUnsigned WideAnywhere __attribute__((aligned(4), may_alias));
            *reinterpret_cast<WideAnywhere*>(sums) += (WideUnsigned)levels;
        };
        uint32_t beyond[3];
        for (int i = 0; i < 3; ++i)
            beyond[i] = m_sums[i][inside + 4];
        for (int j = 0; j < inside; j += lanePairs) {
            const Colours colours = LoadColours(m_job, 2 * j, y);
            add(m_sums[0] + 4 + j, SumOfProducts(Levels(colours.Luminance()), brightness));
            add(m_sums[1] + 4 + j, (SumOfProducts(colours.BlueDifference(), both) + 65536) >> 9);
            add(m_sums[2] + 4 + j, (SumOfProducts(colours.RedDifference(), both) + 65536) >> 9);
        }
        const auto repeat = [&](int x, int from, int to, const uint32_t(&before)[3]) {
            const Colours colours = LoadColours(m_job, x, y);
            const Samples levels[3] = {Levels(colours.Luminance()), Levels(colours.BlueDifference()),
                                       Levels(colours.RedDifference())};
            for (int i = 0; i < 3; ++i)
                for (int j = from; j < to; ++j)
                    m_sums[i][j] = before[i] + (i == 0 ? 2 : 1) * levels[i][0];
        };
        const uint32_t left[3] = {m_sums[0][0], m_sums[1][0], m_sums[2][0]};
        repeat(0, 0, 4, left);
        repeat(m_job.width - 1, inside + 4, m_pairs, beyond);
    }

    void TakeBlocks(int row)
    {
        constexpr int shifts[3] = {size == 8 ? 2 : 4, size == 8 ? 3 : 5, size == 8 ? 3 : 5};
        for (int plane = 0; plane < 3; ++plane) {
            uint32_t* sums = m_sums[plane];
            for (int i = m_pairs; i < m_blocksAcross * size / 2; ++i)
                sums[i] = 0;
            uint16_t* to = m_blocks[plane] + (row + blockBorder) * m_length + blockBorder;
            for (int x = 0; x < m_blocksAcross; ++x) {
                uint32_t sum = 0;
                for (int i = 0; i < size / 2; ++i)
                    sum += sums[x * (size / 2) + i];
                to[x] = static_cast<uint16_t>(sum << shifts[plane] | (sum == 0));
            }
        }
    }

    void ContinueBlocks(uint16_t* plane)
    {
        const int right = blockBorder + m_blocksAcross - 1;
        const int bottom = blockBorder + m_blocksDown - 1;
        for (int y = blockBorder; y <= bottom; ++y) {
            uint16_t* row = plane + y * m_length;
            for (int i = 0; i < blockBorder; ++i) {
                row[i] = row[blockBorder];
                row[right + 1 + i] = row[right];
            }
        }
        for (int i = 0; i < blockBorder; ++i)
            for (int x = 0; x <= right + blockBorder; ++x) {
                plane[i * m_length + x] = plane[blockBorder * m_length + x];
                plane[(bottom + 1 + i) * m_length + x] = plane[bottom * m_length + x];
            }
    }

    static uint16_t GetRange(int difference, uint32_t brightness, const VmChromaNoiseDifference& settings)
    {
        const uint32_t colour = Limit(((difference * settings.gain + 128) >> 8) + settings.offset, 0, 65535);
        const uint32_t product = (colour * brightness + 128) >> 8;
        const uint32_t strength = product < 1 ? 1 : product > 65535 ? 65535 : product;
        const uint32_t range = (strength * static_cast<uint32_t>(settings.scale) + 128) >> 8;
        return static_cast<uint16_t>(range < 256 ? 256 : range > 32768 ? 32768 : range);
    }

    // Each block becomes the mean of those around it that are like it.
    void FilterBlocks(int y)
    {
        const uint16_t* rows[3];
        for (int plane = 0; plane < 3; ++plane)
            rows[plane] = m_blocks[plane] + y * m_length;
        // Only whole vectors: the last blocks of a row, one by one, would take longer than all others.
        const int end = 4 + (m_blocksAcross + 4 + laneCount - 1) / laneCount * laneCount;
        for (int x = 4; x < end; ++x) {
            const uint32_t brightness =
                Limit(((rows[0][x] * m_job.luminanceGain + 128) >> 8) + m_job.luminanceOffset, 0, 65535);
            for (int i = 0; i < 2; ++i)
                m_ranges[i][x] = GetRange(rows[i + 1][x] - 32768, brightness, m_job.differences[i]);
        }

        const auto load = [](const uint16_t* from) {
            return (Unsigned)Load(reinterpret_cast<const int16_t*>(from));
        };
        const Unsigned luminanceRange = (Unsigned)All(m_job.luminanceRange);
        for (int x = 4; x < end; x += laneCount) {
            const Unsigned ranges[3] = {luminanceRange, load(m_ranges[0] + x), load(m_ranges[1] + x)};
            Unsigned lowest[3], highest[3];
            for (int i = 0; i < 3; ++i) {
                lowest[i] = SubtractLimited(load(rows[i] + x), ranges[i]);
                highest[i] = AddLimited(load(rows[i] + x), ranges[i]);
            }
            Samples count{};
            Wide sums[2][2] = {};
            for (int dy = -4; dy <= 4; dy += 2)
                for (int dx = -4; dx <= 4; dx += 2) {
                    const ptrdiff_t place = dy * m_length + x + dx;
                    Unsigned other[3], excess{};
                    for (int i = 0; i < 3; ++i) {
                        other[i] = load(rows[i] + place);
                        excess |=
                            SubtractLimited(lowest[i], other[i]) | SubtractLimited(other[i], highest[i]);
                    }
                    const Samples isAlike = (Samples)(excess == 0);
                    count -= isAlike;
                    for (int i = 0; i < 2; ++i) {
                        const Samples value = (Samples)other[i + 1] & isAlike;
                        sums[i][0] += (Wide)FirstPairs(value, Samples{});
                        sums[i][1] += (Wide)LastPairs(value, Samples{});
                    }
                }
            const auto reciprocal = [](Samples counts) {
                return Truncate(32768.0f / ToReals((Wide)counts) + 0.5f);
            };
            const Wide reciprocals[2] = {reciprocal(FirstPairs(count, Samples{})),
                                         reciprocal(LastPairs(count, Samples{}))};
            for (int i = 0; i < 2; ++i) {
                const auto mean = [&](int half) {
                    const WideUnsigned product =
                        (WideUnsigned)reciprocals[half] * (WideUnsigned)sums[i][half] + 16384;
                    return (Wide)(product >> 15) - 32768;
                };
                Store(reinterpret_cast<int16_t*>(m_filtered[i] + y * m_length + x),
                      Narrow(mean(0), mean(1)) ^ All(-32768));
            }
        }
    }

    void SmoothBlocks(int i, int y)
    {
        const uint32_t own = static_cast<uint32_t>(m_job.differences[i].unchanged);
        const uint16_t* row = m_filtered[i] + y * m_length;
        const uint16_t* above = row - m_length;
        const uint16_t* below = row + m_length;
        uint16_t* to = m_smooth[i] + y * m_length;
        for (int x = blockBorder; x < m_blocksAcross + blockBorder; ++x) {
            const auto column = [&](int at) -> uint32_t { return above[at] + 2 * row[at] + below[at]; };
            const uint32_t around = column(x - 1) + 2 * column(x) + column(x + 1);
            to[x] = static_cast<uint16_t>((16 * own * row[x] + (256 - own) * around + 2048) >> 12);
        }
    }

    // Writes the rows from `top` to before `bottom`, which lie between the middles of the same blocks.
    void Finish(int top, int bottom)
    {
        // The four blocks around a pixel count by its distance from their middles.
        const int down = top + border - size / 2;
        const int below = 2 * (down % size) + 1;
        for (int i = 0; i < 2; ++i) {
            const uint16_t* row = m_smooth[i] + (down / size + blockBorder) * m_length + blockBorder;
            const uint16_t* next = row + m_length;
            for (int x = 0; x < m_blocksAcross; ++x) {
                m_lines[i][x] = (2 * size - below) * row[x] + below * next[x];
                m_lines[i + 2][x] = 2 * (next[x] - row[x]);
            }
        }
        Wide right{};
        for (int i = 0; i < lanePairs; ++i)
            right[i] = 2 * (i % (size / 2)) + 1;
        const auto upsample = [&](const uint32_t* blocks) {
            return (size - right) * Spread<size / 2, 0>(blocks, PairIndices()) +
                   right * Spread<size / 2, 1>(blocks, PairIndices());
        };

        // Copies, which the compiler knows to stay as they are while pixels are written.
        const VmChromaNoiseJob job = m_job;
        const Protection protect{Ramp(job.red), Ramp(job.blue), job.kept};
        constexpr int shift = size == 8 ? 7 : 5;
        int block = 2 * border / size - 1;
        const int end = job.width - border;
        for (int x = border - size / 2; x < end; x += laneCount, block += laneCount / size) {
            Wide sums[2], steps[2];
            for (int i = 0; i < 2; ++i) {
                sums[i] = upsample(m_lines[i] + block) + (1 << (shift - 1));
                steps[i] = upsample(m_lines[i + 2] + block);
            }
            for (int y = top; y < bottom; ++y) {
                const Colours colours = LoadColours(job, x, y);
                const Samples brightness = colours.Luminance();
                const Wide blue = sums[0] >> shift;
                const Wide red = protect(colours, blue, sums[1] >> shift);
                const Samples differences = (Samples)(blue | (red << 16)) ^ All(-32768);
                for (int i = 0; i < 3; ++i)
                    StoreFirst(job.rgb[i] + y * job.stride + x, channels[i](brightness, differences),
                               end - x);
                for (int i = 0; i < 2; ++i)
                    sums[i] += steps[i];
            }
        }
    }

    using PairIndices = IndicesBelow<lanePairs>::Type;

    const VmChromaNoiseJob& m_job;
    // These four include the pixels that are added around the area.
    const int m_pairs;
    const int m_rows;
    const int m_blocksAcross;
    const int m_blocksDown;
    const ptrdiff_t m_length;
    uint32_t* m_sums[3];  // of levels, for pairs of pixels in a row of blocks
    uint32_t* m_lines[4]; // blended from two rows of blocks, and the change from pixel row to pixel row
    // Luminance, blue and red difference.
    uint16_t* m_blocks[3];
    uint16_t* m_filtered[2];
    uint16_t* m_smooth[2];
    uint16_t* m_ranges[2];
};

} // namespace

void VmReduceChromaNoise(const VmChromaNoiseJob& job)
{
    if (job.hasLargeBlocks)
        ChromaNoise<8>(job).Run();
    else
        ChromaNoise<4>(job).Run();
}

} // namespace VM_KERNEL_SET
