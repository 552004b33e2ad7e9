#include "VmDexKernel.h"

#include "VmPixels.h"

namespace VM_KERNEL_SET {
namespace {

// Pixels are taken a vector of 32-bit numbers at a time. Levels are below 8192 and have up to 8 more bits
// below the point, which floating point numbers hold exactly.
constexpr int lanePixels = VM_LANE_BYTES / 4;
typedef int16_t Narrower __attribute__((vector_size(VM_LANE_BYTES / 2)));
typedef int16_t NarrowerAnywhere __attribute__((vector_size(VM_LANE_BYTES / 2), may_alias, aligned(2)));

Wide AllWide(int32_t value)
{
    return Wide{} + value;
}

Narrower LoadNarrow(const int16_t* from)
{
    return *reinterpret_cast<const NarrowerAnywhere*>(from);
}

#if defined(__AVX512BW__)
Wide Widen(Narrower samples)
{
    return (Wide)_mm512_cvtepi16_epi32((__m256i)samples);
}
void StoreNarrow(int16_t* to, Wide value)
{
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), _mm512_cvtepi32_epi16((__m512i)value));
}
// Picks a cell for each lane. The index counts from `from` and is below lanePixels.
Wide Pick(const int16_t* from, Wide index)
{
    return (Wide)_mm512_permutexvar_epi32((__m512i)index, (__m512i)Widen(LoadNarrow(from)));
}
#else
Wide Widen(Narrower samples)
{
    return __builtin_convertvector(samples, Wide);
}
void StoreNarrow(int16_t* to, Wide value)
{
    *reinterpret_cast<NarrowerAnywhere*>(to) = __builtin_convertvector(value, Narrower);
}
#if defined(__AVX2__)
Wide Pick(const int16_t* from, Wide index)
{
    return (Wide)_mm256_permutevar8x32_epi32((__m256i)Widen(LoadNarrow(from)), (__m256i)index);
}
#else
Wide Pick(const int16_t* from, Wide index)
{
    return Wide{from[index[0]], from[index[1]], from[index[2]], from[index[3]]};
}
#endif
#endif

// A mixture of two values: `part` is how much of the second one, in 64ths.
Wide Blend(Wide from, Wide to, Wide part)
{
    return from + ((to - from) * part >> 6);
}

// The part of a pixel's difference from the light that is detail: all of a small one, and at most the
// threshold of a large one. The rest is an edge of the light itself, and the same share of the local contrast
// replaces it.
Wide SoftClipDetail(Wide difference, Wide threshold, Wide contrast)
{
    const Wide size = Larger(difference, -difference);
    const Wide eighth = threshold >> 3;
    const Wide quarter = threshold >> 2;
    const Wide end = Smaller(size, 2 * threshold - quarter);
    const Wide kept =
        (Smaller(size, eighth) + 8 * Smaller(size, threshold) + 4 * Smaller(size, eighth + quarter) +
         2 * end + ((end + Smaller(size, 4 * threshold)) >> 1)) >>
        4;
    const Wide share = Truncate(ToReals(kept << 6) / ToReals(Larger(size, AllWide(1))));
    const Wide lost = (64 - share) & (size > 0);
    return (difference < 0 ? -kept : kept) + contrast * lost;
}

// Rounds the quotient down. One above 16383 isn't exact, but stays above. The divisor is positive.
Wide Divide(Wide number, Wide divisor)
{
    const Wide estimate = Truncate(ToReals(number) / ToReals(divisor));
    const Wide rest = number - estimate * divisor;
    return estimate + (rest < 0) - (rest >= divisor);
}

// For each row, Encode finds the levels of the pixels, FindBase those of the light on them, FindResponses
// what becomes of that light and of differences from it, and FindGains where the table of gains says by what
// the pixels must be multiplied.
//
// Loops copy what they need of the job into local variables: for the compiler, any store could change it.
class Light
{
public:
    explicit Light(const VmDexJob& job) : m_job(job), m_length(VmDexRowLength(job.width)) {}

    void Run()
    {
        Encode(0);
        for (int y = 0; y < m_job.height; ++y) {
            if (y + 1 < m_job.height)
                Encode(y + 1);
            FindBase(y);
            FindResponses();
            FindGains(y);
            LookUp(ShortRow(GainsRow), reinterpret_cast<int16_t*>(ShortRow(GainsRow)), m_job.width,
                   reinterpret_cast<const int16_t*>(m_job.gains));
            Multiply(y);
        }
    }

private:
    static constexpr int mapCount = 4;

    // Rows of the job's memory: two for each map, then ResponsesRow. From SamplesRow on there are short rows,
    // two in the place of one: three for levels, then BaseRow and GainsRow.
    enum
    {
        ResponsesRow = 2 * mapCount,
        SamplesRow
    };
    enum
    {
        BaseRow = 3,
        GainsRow
    };
    int32_t* Row(int i) const { return m_job.rows + static_cast<ptrdiff_t>(i) * m_length; }
    uint16_t* ShortRow(int i) const
    {
        return reinterpret_cast<uint16_t*>(Row(SamplesRow)) + static_cast<ptrdiff_t>(i) * m_length;
    }

    // The levels of a row, beginning with the column before the area.
    const int16_t* Levels(int y) const
    {
        return y < 0               ? m_job.above
               : y == m_job.height ? m_job.below
                                   : reinterpret_cast<const int16_t*>(ShortRow(y % 3));
    }

    void Encode(int y) const
    {
        const ptrdiff_t start = y * m_job.stride - 1;
        const uint16_t* const rgb[] = {m_job.rgb[0] + start, m_job.rgb[1] + start, m_job.rgb[2] + start};
        VmEncodeLuminance(m_job.luminance, rgb, m_job.width + 2, reinterpret_cast<int16_t*>(ShortRow(y % 3)));
    }

    // The places of the pixels from x on in a map, in 64ths of a cell.
    Wide GetPlaces(int x, int offset) const
    {
        Wide places{};
        for (int i = 0; i < lanePixels; ++i)
            places[i] = i;
        places = (places + (m_job.left + x)) * m_job.step;
        return Smaller(Larger(places, Wide{}), AllWide(m_job.lastColumn)) + offset;
    }

    // Interpolates a map for the pixels between two rows of cells: the value of each in the upper row, 4096
    // for a level, and by how much it changes with each 64th of the way down.
    void SpreadCells(int i, int row)
    {
        for (int x = 0; x < m_job.width; x += lanePixels) {
            const Wide places = GetPlaces(x, offsets[i]);
            const int first = places[0] >> 6;
            const Wide column = (places >> 6) - first;
            const Wide part = places & 63;
            const auto spread = [&](const int16_t* cells) {
                const Wide from = Pick(cells, column);
                return 64 * from + (Pick(cells + 1, column) - from) * part;
            };
            const int16_t* cells = m_job.maps[i].cells + row * m_job.maps[i].stride + first;
            const Wide upper = spread(cells);
            StoreWide(Row(2 * i) + x, 64 * upper);
            StoreWide(Row(2 * i + 1) + x, spread(cells + m_job.maps[i].stride) - upper);
        }
        m_mapRows[i] = row;
    }

    // The level of the light on each pixel.
    void FindBase(int y)
    {
        const int top = (m_job.top + y) * m_job.step;
        const int place = top < 0 ? 0 : top > m_job.lastRow ? m_job.lastRow : top;
        Wide parts[mapCount];
        for (int i = 0; i < mapCount; ++i) {
            const int row = (place + offsets[i]) >> 6;
            if (row != m_mapRows[i])
                SpreadCells(i, row);
            parts[i] = AllWide((place + offsets[i]) & 63);
        }
        const int32_t* maps = Row(0);
        const int length = m_length;
        const auto getMap = [=](int i, int x) {
            const int32_t* start = maps + 2 * i * length + x;
            return LoadWide(start) + LoadWide(start + length) * parts[i];
        };

        const int16_t* above = Levels(y - 1);
        const int16_t* levels = Levels(y);
        const int16_t* below = Levels(y + 1);
        int16_t* bases = reinterpret_cast<int16_t*>(ShortRow(BaseRow));
        const Wide flat = AllWide(m_job.threshold);
        const Wide slope = AllWide(m_job.slope);
        const int width = m_job.width;
        for (int x = 0; x < width; x += lanePixels) {
            const Wide light = ((getMap(0, x) >> 6) + (getMap(1, x) >> 6)) >> 1;
            const Wide range = Larger(getMap(2, x), getMap(3, x));
            const Narrower level = LoadNarrow(levels + x + 1);
            const Wide fineLevel = 64 * Widen(level);
            const Wide difference = fineLevel - light;
            const Wide step = (range >> 15) + 1;
            // Where no pixel differs by more than an eighth of its threshold, the map itself is the light.
            if (!IsAny(Larger(difference, -difference) * step > slope >> 3)) {
                StoreNarrow(bases + x, light >> 6);
                continue;
            }
            const Wide next = Truncate(ToReals(slope) / ToReals(step));
            const Wide own = Truncate(ToReals(slope) / ToReals(Larger(step - 1, AllWide(1))));
            const Wide threshold = Blend(step == 1 ? flat : own, next, (range >> 9) & 63);
            const Narrower around = LoadNarrow(levels + x) + LoadNarrow(levels + x + 2) +
                                    LoadNarrow(above + x + 1) + LoadNarrow(below + x + 1);
            const Wide base = fineLevel - SoftClipDetail(difference, threshold, Widen(4 * level - around));
            StoreNarrow(bases + x, Larger(base >> 6, Wide{}));
        }
    }

    // One by one: processors are no faster when a vector asks for entries all over a table.
    void FindResponses() const
    {
        const uint16_t* bases = ShortRow(BaseRow);
        const uint32_t* table = m_job.responses;
        uint32_t* responses = reinterpret_cast<uint32_t*>(Row(ResponsesRow));
        const int width = m_job.width;
        int x = 0;
        for (; x + 4 <= width; x += 4) {
            const uint32_t first = table[bases[x]], second = table[bases[x + 1]];
            const uint32_t third = table[bases[x + 2]], fourth = table[bases[x + 3]];
            responses[x] = first;
            responses[x + 1] = second;
            responses[x + 2] = third;
            responses[x + 3] = fourth;
        }
        for (; x < width; ++x)
            responses[x] = table[bases[x]];
    }

    // The entry of each pixel in the table of gains.
    void FindGains(int y) const
    {
        const int16_t* levels = Levels(y) + 1;
        const int16_t* bases = reinterpret_cast<const int16_t*>(ShortRow(BaseRow));
        const int32_t* responses = Row(ResponsesRow);
        int16_t* gains = reinterpret_cast<int16_t*>(ShortRow(GainsRow));
        const int width = m_job.width, offset = m_job.lumaOffset;
        for (int x = 0; x < width; x += lanePixels) {
            const Wide level = Widen(LoadNarrow(levels + x));
            const Wide difference = level - Widen(LoadNarrow(bases + x));
            const Wide response = LoadWide(responses + x);
            const Wide detail = (Wide)((WideUnsigned)response >> 16);
            const Wide wanted = Larger(detail * difference + 128 * (response & 0xFFFF), Wide{});
            const Wide present = level + offset;
            const Wide ratio = Smaller(Divide(wanted, Larger(present, AllWide(1))), AllWide(16383));
            const Wide entry = (present > 0 ? ratio : AllWide(256)) + (16384 & (difference < 0));
            StoreNarrow(gains + x, entry);
        }
    }

    void Multiply(int y) const
    {
        const int16_t* gains = reinterpret_cast<const int16_t*>(ShortRow(GainsRow));
        const int width = m_job.width;
        for (uint16_t* plane : m_job.rgb) {
            int16_t* row = reinterpret_cast<int16_t*>(plane + y * m_job.stride);
            for (int x = 0; x < width; x += laneCount) {
                const Unsigned samples = (Unsigned)LoadFirst(row + x, width - x);
                const Unsigned gain = (Unsigned)Load(gains + x);
                // Products beyond white needn't be exact, as they become white.
                const Unsigned upper = (Unsigned)Smaller((Samples)UpperProduct(samples, gain), All(64));
                const Samples result = (Samples)(upper << 8 | (samples * gain) >> 8);
                StoreFirst(row + x, Smaller(result, All(0x3FFF)), width - x);
            }
        }
    }

    // Added to a pixel's place, across and down, to get its place in each map; 64 = a cell.
    static constexpr int offsets[mapCount] = {0, -32, 32, 0};

    const VmDexJob& m_job;
    const int m_length;
    int m_mapRows[mapCount] = {-2, -2, -2, -2}; // those that SpreadCells has prepared; none yet
};

} // namespace

void VmEncodeLuminance(const VmDexLuminance& luminance, const uint16_t* const rgb[3], int count,
                       int16_t* levels)
{
    const auto load = [&](int colour, int x) {
        return LoadFirst(reinterpret_cast<const int16_t*>(rgb[colour]) + x, count - x);
    };
    const Mixer mix(luminance.weights[0], luminance.weights[1], luminance.weights[2]);
    for (int x = 0; x < count; x += laneCount)
        Store(levels + x, Larger((mix(load(0, x), load(1, x), load(2, x)) >> 7).Limited(), Samples{}));
    LookUp(reinterpret_cast<const uint16_t*>(levels), levels, count,
           reinterpret_cast<const int16_t*>(luminance.table));
}

void VmEvenOutLight(const VmDexJob& job)
{
    if (job.width > 0 && job.height > 0)
        Light(job).Run();
}

} // namespace VM_KERNEL_SET
