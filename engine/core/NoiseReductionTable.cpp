#include "NoiseReductionTable.h"

#include "Property.h"

#include <algorithm>
#include <cmath>

namespace quor_velmic {
namespace {

// The rows that are known: the weakest, and a strong one for each of three kinds of sensors. All others are
// estimated from them. The columns are:
//   0, 1      whether noise reduction is on by default; one of them is enough
//   2 to 5    raw noise (VmTaskRawNR): the two levels between which it grows, its size and its growth
//   6 to 14   for red, green and blue: the scale of the raw noise (6 to 8), then gain (9 to 11) and limit
//             (12 to 14) of the detail that stays. At full size, 12 is the limit for all colours
//   18 to 24  for green, red and blue: the brightness from which on a sample counts alone (18 to 20), and
//             that up to which only the mean around it counts (22 to 24)
//   26        whether chroma noise is reduced (VmTaskCCNRYCC)
//   27 to 38  chroma noise: the size of the blocks, which of them are alike, and their smoothing
//   39 to 43  the protection of strong reds from chroma noise reduction
// No stage reads the others.
constexpr NoiseReductionRow iso100{1,   1,     512,   3200,  8,   65,  32,  32, 32, 232, 232,
                                   232, 16383, 16383, 16383, 128, 128, 128, 16, 16, 16,  16};
constexpr NoiseReductionRow iso1600{1,   1,    256,  4096, 81,  204, 27,   27,  27,   128, 136,
                                    128, 3072, 3072, 3072, 512, 512, 128,  768, 768,  768, 768,
                                    0,   0,    0,    0,    1,   0,   8192, -4,  1300, 0,   81,
                                    0,   102,  384,  384,  128, 128, 30,   40,  30,   40,  205};
constexpr NoiseReductionRow smallIso1600{1,   1,     40,    2000,  120, 163, 16,   16,  16,   160,  208,
                                         160, 16383, 16383, 16383, 768, 768, 1536, 768, 1024, 1024, 768,
                                         0,   0,     0,     0,     1,   0,   8192, -6,  1512, -2,   227,
                                         -1,  283,   205,   205,   128, 128, 30,   50,  30,   50,   205};
constexpr NoiseReductionRow iso12800{
    1, 1, 0, 6144, 352, 245, 32,   32, 32,   64, 80,  64, 224, 256, 224, 256, 256, 64, 3072, 3072, 3072, 3072,
    0, 0, 0, 0,    1,   1,   8192, -7, 2222, -1, 179, -1, 231, 307, 307, 128, 128, 30, 40,   30,   40,   205};

constexpr int switches[] = {0, 1, 26, 27};
constexpr int firstChromaValue = 26; // from here on the values belong to the chroma noise reduction
constexpr int chromaFromStop = 3;
constexpr int valuesWithLevel[] = {4, 5, 6, 7, 8, 30, 32, 34};
constexpr int levelsFromStop = 4;

// Stops are counted from ISO 100: 0 is ISO 100, 1 is 200, 2 is 400.
struct CameraGroup
{
    std::array<int16_t, 4> models;
    int firstStop;
    int lastStop;
    bool hasLevels;
    const NoiseReductionRow& strongest;
    int strongestStop;
    const NoiseReductionRow& chroma;
};

constexpr CameraGroup groups[] = {
    {{257, 262, 269, 270}, 0, 6, true, iso1600, 4, iso1600},
    {{258}, 0, 6, true, iso1600, 4, iso1600},
    {{260, 263, 266}, 0, 5, false, smallIso1600, 4, smallIso1600},
    {{259, 261, 264, 265}, 0, 5, false, smallIso1600, 4, smallIso1600},
    {{273, 275}, 1, 7, false, iso12800, 7, iso1600},
    {{274}, 1, 7, false, iso12800, 7, iso1600},
};

int Iso(int stop)
{
    return 100 << stop;
}

// Returns a known row, or an estimate: values before firstChromaValue change evenly with the stops between
// known rows, the others are copied from one of them. Each level adds a quarter to `valuesWithLevel`.
NoiseReductionRow RowAt(const CameraGroup& group, int stop, int level)
{
    NoiseReductionRow row = iso100;
    const double share = std::min(1.0, static_cast<double>(stop) / group.strongestStop);
    for (int i = 0; i < firstChromaValue; ++i)
        row[i] = static_cast<int16_t>(std::lround(row[i] + (group.strongest[i] - row[i]) * share));
    if (stop >= chromaFromStop) {
        const NoiseReductionRow& chroma = stop == group.strongestStop ? group.strongest : group.chroma;
        std::copy(chroma.begin() + firstChromaValue, chroma.end(), row.begin() + firstChromaValue);
    }
    if (group.hasLevels && stop >= levelsFromStop) {
        for (const int i : valuesWithLevel)
            row[i] = static_cast<int16_t>(std::lround(row[i] * (1 + level / 4.0)));
    }
    return row;
}

// The slope is cut off to a whole number on purpose: cameras and stored files rely on the result.
NoiseReductionRow Interpolate(const NoiseReductionRow& lower, const NoiseReductionRow& upper, int iso,
                              int lowerIso, int upperIso)
{
    NoiseReductionRow row = lower;
    for (size_t i = 0; i < row.size(); ++i) {
        if (std::ranges::find(switches, i) == std::end(switches))
            row[i] = static_cast<int16_t>((upper[i] - lower[i]) / (upperIso - lowerIso) * (iso - lowerIso) +
                                          lower[i]);
    }
    return row;
}

} // namespace

std::optional<NoiseReductionRow> LookupNoiseReductionRow(int modelId, int iso, int level)
{
    const auto* group = std::ranges::find_if(groups, [modelId](const CameraGroup& g) {
        return modelId != 0 && std::ranges::find(g.models, modelId) != g.models.end();
    });
    if (group == std::end(groups))
        return std::nullopt;
    if (level == -1)
        level = 1;
    const bool isLevelKnown = !group->hasLevels || (level >= 0 && level <= 3);
    const int lastStop = isLevelKnown ? group->lastStop : levelsFromStop - 1;
    for (int stop = group->firstStop; stop <= lastStop; ++stop) {
        if (Iso(stop) < iso)
            continue;
        const NoiseReductionRow row = RowAt(*group, stop, level);
        if (Iso(stop) == iso || stop == group->firstStop)
            return row;
        return Interpolate(RowAt(*group, stop - 1, level), row, iso, Iso(stop - 1), Iso(stop));
    }
    return std::nullopt;
}

void ApplyNoiseReductionTable(Property& record, int level)
{
    const auto row =
        LookupNoiseReductionRow(record.m_modelId, static_cast<uint16_t>(record.m_exifIso), level);
    if (!row)
        return;
    record.m_rawNrOn = (*row)[0] != 0;
    record.m_rawNrOn2 = (*row)[1] != 0;
    std::copy_n(row->begin() + 2, 13, record.m_rawNrParam.begin() + 5);
    std::copy_n(row->begin() + 15, 3, record.m_rawNrParam.begin() + 29);
    std::copy_n(row->begin() + 18, 8, record.m_rawNrParam.begin() + 18);

    constexpr int16_t Property::*chroma[] = {
        &Property::m_tag794A, &Property::m_tag795E, &Property::m_tag794B, &Property::m_tag794C,
        &Property::m_tag794D, &Property::m_tag794E, &Property::m_tag794F, &Property::m_tag7950,
        &Property::m_tag7951, &Property::m_tag7952, &Property::m_tag7953, &Property::m_tag7954,
        &Property::m_tag7955, &Property::m_tag7959, &Property::m_tag795A, &Property::m_tag795B,
        &Property::m_tag795C, &Property::m_tag795D};
    for (size_t i = 0; i < std::size(chroma); ++i)
        record.*chroma[i] = (*row)[firstChromaValue + i];
    record.m_tag7956 = 1;
    record.m_tag7957 = 1;
    record.m_tag7958 = 5;
}

} // namespace quor_velmic
