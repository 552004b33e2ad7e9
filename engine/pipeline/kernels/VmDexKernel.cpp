#include "VmDexKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

// Pixels are taken a vector of 32-bit numbers at a time. Levels are below 8192 and have up to 8 more bits
// below the point, which floating point numbers hold exactly.
constexpr int lanePixels = VM_LANE_BYTES / 4;
typedef int16_t Narrower __attribute__((vector_size(VM_LANE_BYTES / 2)));
typedef int16_t NarrowerAnywhere __attribute__((vector_size(VM_LANE_BYTES / 2), aligned(2), may_alias));

Wide AllWide(int32_t value)
{
    return Wide{} + value;
}

#if defined(__AVX512BW__)
Wide Widen(const int16_t* from)
{
    return (Wide)_mm512_cvtepi16_epi32(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(from)));
}
void StoreNarrow(int16_t* to, Wide value)
{
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), _mm512_cvtepi32_epi16((__m512i)value));
}
// Of the numbers from `from` on, the one that each lane names: 0 to lanePixels - 1.
Wide Pick(const int32_t* from, Wide index)
{
    return (Wide)_mm512_permutexvar_epi32((__m512i)index, _mm512_loadu_si512(from));
}
#else
Wide Widen(const int16_t* from)
{
    return __builtin_convertvector(*reinterpret_cast<const NarrowerAnywhere*>(from), Wide);
}
void StoreNarrow(int16_t* to, Wide value)
{
    *reinterpret_cast<NarrowerAnywhere*>(to) = __builtin_convertvector(value, Narrower);
}
#if defined(__AVX2__)
Wide Pick(const int32_t* from, Wide index)
{
    return (Wide)_mm256_permutevar8x32_epi32((__m256i)LoadWide(from), (__m256i)index);
}
#else
Wide Pick(const int32_t* from, Wide index)
{
    return Wide{from[index[0]], from[index[1]], from[index[2]], from[index[3]]};
}
#endif
#endif

bool IsAny(Wide lanes)
{
#if defined(__AVX512BW__)
    return _mm512_test_epi32_mask((__m512i)lanes, (__m512i)lanes) != 0;
#elif defined(__AVX2__)
    return _mm256_movemask_epi8((__m256i)lanes) != 0;
#else
    return (lanes[0] | lanes[1] | lanes[2] | lanes[3]) != 0;
#endif
}

// One by one: processors are no faster when a vector asks for entries all over a table.
template <class Entry>
void LookUp(const Entry* table, const uint16_t* index, int count, Entry* to)
{
    int x = 0;
    for (; x + 4 <= count; x += 4) {
        const Entry first = table[index[x]], second = table[index[x + 1]];
        const Entry third = table[index[x + 2]], fourth = table[index[x + 3]];
        to[x] = first;
        to[x + 1] = second;
        to[x + 2] = third;
        to[x + 3] = fourth;
    }
    for (; x < count; ++x)
        to[x] = table[index[x]];
}

// From one value to the next by 64ths.
Wide Blend(Wide from, Wide to, Wide part)
{
    return from + ((to - from) * part >> 6);
}

// The part of a difference that belongs to the light: all of a small one, at most the threshold of a
// large one, whose rest is an edge and is replaced by the same share of the local contrast.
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
    return (difference < 0 ? -kept : kept) + (contrast * lost >> 6);
}

// Whole quotients below 16384; larger ones come out as anything above. The divisor is positive.
Wide Divide(Wide number, Wide divisor)
{
    const Wide estimate = Truncate(ToReals(number) / ToReals(divisor));
    const Wide rest = number - estimate * divisor;
    return estimate + (rest < 0) - (rest >= divisor);
}

class Light
{
public:
    explicit Light(const VmDexJob& job)
        : m_job(job), m_length(VmDexRowLength(job.width)), m_firstColumn((Place(0) - 32) >> 6)
    {
    }

    void Run() const
    {
        FindColumns();
        Encode(0);
        for (int y = 0; y < m_job.height; ++y) {
            if (y + 1 < m_job.height)
                Encode(y + 1);
            BlendMaps(y);
            FindBase(y);
            LookUp(m_job.responses, ShortRow(BaseRow), m_job.width,
                   reinterpret_cast<uint32_t*>(Row(ResponsesRow)));
            FindGains(y);
            LookUp(m_job.gains, ShortRow(GainsRow), m_job.width, ShortRow(GainsRow));
            Multiply(y);
        }
    }

private:
    // In 64ths of a cell.
    int Place(int x) const { return Limit((m_job.left + x) * m_job.step, m_job.lastColumn); }
    static int Limit(int place, int last) { return place < 0 ? 0 : place > last ? last : place; }

    // The first rows are those of the maps. The last ones hold two rows of samples each: the levels of three
    // rows of pixels, then these.
    enum
    {
        ResponsesRow = 4,
        ColumnARow = 5, // the cell to the left of each pixel in the first and in the second map
        ColumnBRow = 6,
        PartARow = 7, // of the way to the next cell, 64 = all
        SamplesRow = 8
    };
    enum
    {
        BaseRow = 3,
        GainsRow = 4
    };
    int32_t* Row(int i) const { return m_job.rows + static_cast<ptrdiff_t>(i) * m_length; }
    uint16_t* ShortRow(int i) const
    {
        return reinterpret_cast<uint16_t*>(Row(SamplesRow)) + static_cast<ptrdiff_t>(i) * m_length;
    }

    // From the column before the first one.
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

    void FindColumns() const
    {
        const int left = m_job.left, step = m_job.step, last = m_job.lastColumn, first = m_firstColumn;
        int32_t* columnA = Row(ColumnARow);
        int32_t* columnB = Row(ColumnBRow);
        int32_t* partA = Row(PartARow);
        for (int x = 0; x < m_job.width + lanePixels; ++x) {
            const int place = Limit((left + x) * step, last);
            columnA[x] = (place >> 6) - first;
            columnB[x] = ((place - 32) >> 6) - first;
            partA[x] = place & 63;
        }
    }

    // Brings the maps to the height of this row.
    void BlendMaps(int y) const
    {
        const int place = Limit((m_job.top + y) * m_job.step, m_job.lastRow);
        const int count = ((Place(m_job.width - 1) + 32) >> 6) + 2 - m_firstColumn;
        constexpr int offsets[] = {0, -32, 32, 0};
        for (int i = 0; i < 4; ++i) {
            const int at = place + offsets[i];
            const int16_t* upper = m_job.maps[i].cells + (at >> 6) * m_job.maps[i].stride + m_firstColumn;
            const int16_t* lower = upper + m_job.maps[i].stride;
            int32_t* row = Row(i);
            for (int x = 0; x < count; x += lanePixels) {
                const Wide from = Widen(upper + x);
                StoreWide(row + x, from * 64 + (Widen(lower + x) - from) * (at & 63));
            }
        }
    }

    // The level of the light on each pixel.
    void FindBase(int y) const
    {
        const int16_t* above = Levels(y - 1);
        const int16_t* levels = Levels(y);
        const int16_t* below = Levels(y + 1);
        int16_t* bases = reinterpret_cast<int16_t*>(ShortRow(BaseRow));
        const Wide flat = AllWide(m_job.threshold);
        const Wide slope = AllWide(m_job.slope);
        for (int x = 0; x < m_job.width; x += lanePixels) {
            const int a = Row(ColumnARow)[x];
            const int b = Row(ColumnBRow)[x];
            const Wide columnA = LoadWide(Row(ColumnARow) + x) - a;
            const Wide columnB = LoadWide(Row(ColumnBRow) + x) - b;
            const Wide partA = LoadWide(Row(PartARow) + x);
            const Wide partB = (partA + 32) & 63;
            const auto pick = [](const int32_t* row, Wide column, Wide part) {
                return Blend(Pick(row, column), Pick(row + 1, column), part);
            };
            const Wide light = (pick(Row(0) + a, columnA, partA) + pick(Row(1) + b, columnB, partB)) >> 1;
            const Wide range = Larger(pick(Row(2) + b + 1, columnB, partB), pick(Row(3) + a, columnA, partA));

            const Wide level = Widen(levels + x + 1);
            const Wide difference = 64 * level - light;
            const Wide step = (range >> 9) + 1;
            // Where no pixel differs by more than an eighth of its threshold, the map itself is the light.
            if (!IsAny(Larger(difference, -difference) * step > slope >> 3)) {
                StoreNarrow(bases + x, light >> 6);
                continue;
            }
            const Wide next = Truncate(ToReals(slope) / ToReals(step));
            const Wide own = Truncate(ToReals(slope) / ToReals(Larger(step - 1, AllWide(1))));
            const Wide threshold = Blend(step == 1 ? flat : own, next, (range >> 3) & 63);
            const Wide around =
                Widen(levels + x) + Widen(levels + x + 2) + Widen(above + x + 1) + Widen(below + x + 1);
            const Wide base = 64 * level - SoftClipDetail(difference, threshold, 64 * (4 * level - around));
            StoreNarrow(bases + x, Larger(base >> 6, Wide{}));
        }
    }

    // The entry of each pixel in the table of gains.
    void FindGains(int y) const
    {
        const int16_t* levels = Levels(y) + 1;
        const int16_t* bases = reinterpret_cast<const int16_t*>(ShortRow(BaseRow));
        const int32_t* responses = Row(ResponsesRow);
        for (int x = 0; x < m_job.width; x += lanePixels) {
            const Wide level = Widen(levels + x);
            const Wide difference = level - Widen(bases + x);
            const Wide response = LoadWide(responses + x);
            const Wide detail = (Wide)((WideUnsigned)response >> 16);
            const Wide wanted = Larger(detail * difference + 128 * (response & 0xFFFF), Wide{});
            const Wide present = level + m_job.lumaOffset;
            const Wide ratio = Smaller(Divide(wanted, Larger(present, AllWide(1))), AllWide(16383));
            const Wide entry = (present > 0 ? ratio : AllWide(256)) + (16384 & (difference < 0));
            StoreNarrow(reinterpret_cast<int16_t*>(ShortRow(GainsRow)) + x, entry);
        }
    }

    void Multiply(int y) const
    {
        const int16_t* gains = reinterpret_cast<const int16_t*>(ShortRow(GainsRow));
        for (uint16_t* plane : m_job.rgb) {
            int16_t* row = reinterpret_cast<int16_t*>(plane + y * m_job.stride);
            for (int x = 0; x < m_job.width; x += laneCount) {
                const Unsigned samples = (Unsigned)LoadFirst(row + x, m_job.width - x);
                const Unsigned gain = (Unsigned)Load(gains + x);
                const Unsigned upper = UpperProduct(samples, gain);
                const Unsigned result = upper << 8 | (samples * gain) >> 8;
                const Unsigned isWhite = (Unsigned)((Samples)upper > 63);
                StoreFirst(row + x, (Samples)((result | isWhite) & 0x3FFF), m_job.width - x);
            }
        }
    }

    const VmDexJob& m_job;
    const int m_length;
    const int m_firstColumn; // of the maps' rows
};

} // namespace

void VmEncodeLuminance(const VmDexLuminance& luminance, const uint16_t* const rgb[3], int count,
                       int16_t* levels)
{
    const auto load = [&](int colour, int x) {
        return LoadFirst(reinterpret_cast<const int16_t*>(rgb[colour]) + x, count - x);
    };
    const Samples redGreen = FirstPairs(All(luminance.weights[0]), All(luminance.weights[1]));
    const Samples blue = FirstPairs(All(luminance.weights[2]), Samples{});
    for (int x = 0; x < count; x += laneCount) {
        const Samples r = load(0, x), g = load(1, x), b = load(2, x);
        const Wide first = SumOfProducts(FirstPairs(r, g), redGreen) + SumOfProducts(FirstPairs(b, b), blue);
        const Wide last = SumOfProducts(LastPairs(r, g), redGreen) + SumOfProducts(LastPairs(b, b), blue);
        Store(levels + x, Larger(Narrow(first >> 7, last >> 7), Samples{}));
    }
    uint16_t* row = reinterpret_cast<uint16_t*>(levels);
    LookUp(luminance.table, row, count, row);
}

void VmEvenOutLight(const VmDexJob& job)
{
    if (job.width > 0 && job.height > 0)
        Light(job).Run();
}

} // namespace VM_KERNEL_SET
