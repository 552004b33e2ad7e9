#include "VmDeXState.h"

#include "IVmImage.h"
#include "NonLinearities.h"
#include "Property.h"
#include "VmIlluminationKernel.h"
#include "VmPlanar.h"
#include "VmRows.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace quor_velmic {

namespace {

constexpr int pieceRows = 32;
constexpr int kernelSpare = 16;

int DivideUp(int value, int divisor)
{
    return (value + divisor - 1) / divisor;
}

// Returns 2^shift pixels, at most `longest`. A shift of 31 means that the side depends on the picture's
// width: it is the largest power of two up to width / part.
int GetCellSide(int shift, int pictureWidth, int part, int longest)
{
    shift &= 31;
    if (shift < 31)
        return shift < 16 ? std::min(1 << shift, longest) : longest;
    int side = 2;
    while (side < longest && side * 2 * part <= pictureWidth)
        side *= 2;
    return side;
}

// How many of `count` positions from `start` on lie inside 0..size - 1 and are even, and how many odd.
std::array<int, 2> CountPhases(int start, int count, int size)
{
    const int from = std::max(start, 0);
    const int to = std::max(std::min(start + count, size), from);
    return {(to + 1) / 2 - (from + 1) / 2, to / 2 - from / 2};
}

// The samples of the four mosaic positions in a cell.
using Positions = std::array<int32_t, 4>;

// Calculates the mean samples of each cell, row by row. The grids of the two maps lie half a cell apart. Both
// are made of the same blocks, half a cell wide and high, so hardly any sample is read twice. One thread uses
// one object, from top to bottom.
class MosaicCells
{
public:
    MosaicCells(const VmPlanar& mosaic, const VmRectT<int>& crop, int cell, int columns)
        : m_mosaic(mosaic), m_crop(crop), m_cell(cell), m_half(cell / 2), m_blockCount(2 * columns + 1),
          m_firstX(std::max(crop.left - m_half, 0)),
          m_endX(std::min(crop.left + (m_blockCount - 1) * m_half, mosaic.width))
    {
        for (auto& row : m_blocks)
            row.sums.resize(m_blockCount);
        for (auto& sums : m_sums)
            sums.resize(m_endX - m_firstX);
    }

    // `grid` 0 begins half a cell outside the picture.
    void GetMeans(int grid, int row, int rowCount, std::vector<Positions>& means)
    {
        const int columns = int(means.size());
        const auto& upper = GetBlocks(2 * row + grid);
        const auto& lower = GetBlocks(2 * row + grid + 1);
        const auto rows = CountPhases(GetStart(m_crop.top, grid, row), m_cell, m_mosaic.height);
        const auto getColumns = [&](int column) {
            return CountPhases(GetStart(m_crop.left, grid, column), m_cell, m_mosaic.width);
        };
        for (int x = 0; x < columns; ++x) {
            const auto phases = getColumns(x);
            const int block = 2 * x + grid;
            for (int i = 0; i < 4; ++i) {
                const uint32_t sum =
                    upper[block][i] + upper[block + 1][i] + lower[block][i] + lower[block + 1][i];
                const int count = rows[i >> 1] * phases[i & 1];
                means[x][i] = count ? int32_t(sum / count) : 0;
            }
        }
        // A cell at the edge of the sensor can be a single sample wide or high. What it lacks comes from
        // the cell beside it.
        for (const int x : {0, columns - 1}) {
            const auto phases = getColumns(x);
            const int beside = x > 0 ? x - 1 : std::min(1, columns - 1);
            for (int i = 0; i < 4; ++i) {
                if (phases[i & 1] == 0)
                    means[x][i] = means[beside][i];
            }
        }
        if ((rows[0] == 0 || rows[1] == 0) && rowCount > 1) {
            std::vector<Positions> beside(columns);
            GetMeans(grid, row > 0 ? row - 1 : 1, 0, beside);
            const int first = rows[0] == 0 ? 0 : 2;
            for (int x = 0; x < columns; ++x)
                std::copy_n(&beside[x][first], 2, &means[x][first]);
        }
    }

private:
    using Sums = std::array<uint32_t, 4>;

    int GetStart(int edge, int grid, int cell) const { return edge + cell * m_cell - (grid ? 0 : m_half); }

    const std::vector<Sums>& GetBlocks(int row)
    {
        auto& blocks = m_blocks[row % 3];
        if (blocks.row != row) {
            SumBlocks(row, blocks.sums);
            blocks.row = row;
        }
        return blocks.sums;
    }

    void SumBlocks(int row, std::vector<Sums>& blocks)
    {
        const int top = m_crop.top + (row - 1) * m_half;
        const int from = std::max(top, 0);
        const auto rows = CountPhases(top, m_half, m_mosaic.height);
        const ptrdiff_t stride = m_mosaic.stride / 2;
        for (int phase = 0; phase < 2; ++phase) {
            const int first = from + ((from ^ phase) & 1);
            const auto sumRows = VM_KERNEL(VmSumRows);
            sumRows(m_mosaic.GetRow(rows[phase] ? first : 0) + m_firstX, 2 * stride, rows[phase],
                    m_endX - m_firstX, m_sums[phase].data());
        }
        for (int i = 0; i < m_blockCount; ++i) {
            const int left = std::max(m_crop.left + (i - 1) * m_half, m_firstX);
            const int right = std::min(m_crop.left + i * m_half, m_endX);
            blocks[i] = {};
            for (int phase = 0; phase < 2; ++phase) {
                for (int x = left + ((left ^ phase) & 1); x < right; x += 2) {
                    blocks[i][phase] += m_sums[0][x - m_firstX];
                    blocks[i][2 + phase] += m_sums[1][x - m_firstX];
                }
            }
        }
    }

    struct BlockRow
    {
        int row = -1;
        std::vector<Sums> sums;
    };

    const VmPlanar& m_mosaic;
    const VmRectT<int> m_crop;
    const int m_cell;
    const int m_half;
    const int m_blockCount;
    const int m_firstX;
    const int m_endX;
    std::array<BlockRow, 3> m_blocks;
    std::array<std::vector<uint32_t>, 2> m_sums; // of columns, for even and odd rows
};

// Turns the mean samples of a cell into its linear level. Fractions are kept until the end: rounding each
// position to whole levels would show as rings in a dark sky.
class CellLevel
{
public:
    explicit CellLevel(const Property& property)
        : m_black(property.m_levels7310), m_scale(property.m_level7311), m_peak(property.m_dex78FA)
    {
        const auto& weights = property.m_dex78F7;
        const int sum = std::accumulate(weights.begin(), weights.end(), 0);
        for (int i = 0; i < 4; ++i) {
            m_gain[i] = property.m_cameraGains[i] >> 2;
            m_weight[i] = sum ? 128 * weights[i] / sum : 0;
        }
    }

    int operator()(const Positions& means) const
    {
        int64_t sum = 0;
        int64_t highest = INT64_MIN;
        for (int i = 0; i < 4; ++i) {
            const int64_t light = std::min<int64_t>((means[i] - m_black[i]) * m_scale, 32767 << 9);
            const int64_t weighted = (light * m_gain[i] >> 8) * m_weight[i];
            sum += weighted;
            highest = std::max(highest, weighted);
        }
        return int(std::clamp<int64_t>((4 * m_peak * highest + (128 - m_peak) * sum) >> 23, 0, 32767));
    }

private:
    std::array<uint16_t, 4> m_black;
    int64_t m_scale;
    int64_t m_peak; // how much the brightest position counts instead of the mean, 128 = 1.0
    std::array<int32_t, 4> m_gain{};
    std::array<int32_t, 4> m_weight{};
};

// Taken off the levels of cells: stored pictures were adjusted with levels that lacked half a step for each
// of the four positions.
constexpr int lacking = 2;

// Makes one cell of every `side` x `side` cells, and encodes its level.
VmCellMap Reduce(const VmCellMap& map, int side, const NonLinearities& curve)
{
    VmCellMap coarse(std::max(map.width / side, 1), std::max(map.height / side, 1));
    for (int y = 0; y < coarse.height; ++y) {
        const int endY = std::min((y + 1) * side, map.height);
        for (int x = 0; x < coarse.width; ++x) {
            const int endX = std::min((x + 1) * side, map.width);
            int64_t sum = 0;
            for (int row = y * side; row < endY; ++row)
                sum = std::accumulate(map.GetRow(row) + x * side, map.GetRow(row) + endX, sum);
            const int count = (endY - y * side) * (endX - x * side);
            coarse.GetRow(y)[x] = int16_t(curve.EncodeOverall(int(sum / count) - lacking));
        }
    }
    return coarse;
}

void Smooth3x3(VmCellMap& map)
{
    // At the edges the two outermost samples count the same.
    const auto smooth = [](int size, auto&& at, int i) {
        if (i == 0)
            return 8 * at(0) + 8 * at(std::min(1, size - 1));
        if (i == size - 1)
            return 8 * at(i) + 8 * at(i - 1);
        return 4 * at(i - 1) + 8 * at(i) + 4 * at(i + 1);
    };
    std::vector<int32_t> across(size_t(map.width) * map.height);
    for (int y = 0; y < map.height; ++y) {
        const int16_t* row = map.GetRow(y);
        for (int x = 0; x < map.width; ++x)
            across[size_t(y) * map.width + x] = smooth(
                map.width, [row](int i) { return int32_t{row[i]}; }, x);
    }
    for (int y = 0; y < map.height; ++y) {
        for (int x = 0; x < map.width; ++x) {
            const auto at = [&](int i) { return across[size_t(i) * map.width + x]; };
            map.GetRow(y)[x] = int16_t(smooth(map.height, at, y) >> 8);
        }
    }
}

double GetEv(double level)
{
    return 2.2 * std::log2(0.5 * NonLinearities::unity / std::max(level, 1.0));
}

// Limits the value, as that of a damaged file may not fit into an integer.
int32_t Truncate(double value)
{
    constexpr double limit = 1 << 30;
    return value > -limit ? int32_t(std::min(value, limit)) : -(1 << 30);
}

} // namespace

VmDeXCamera::VmDeXCamera(const Property& property, int pictureWidth)
{
    const int model = property.m_modelId;
    recordsLight = (model >= 0 && model <= 2) || model == 256 || (model >= 258 && model <= 261);
    cell = GetCellSide(property.m_dex78FB, pictureWidth, 128, 16);
    coarseCell = GetCellSide(property.m_dex7908, pictureWidth, 16, 128);
    if (recordsLight)
        return;
    linearWhite = property.m_dex78F8;
    whiteLevel = property.m_dex78F9;
    windowWidth = property.m_dexGridSize[0];
    windowHeight = property.m_dexGridSize[1];
    // The camera stores the top left quarter with its centre lines.
    windowDivisor = 0;
    for (int y = 0; y < windowHeight; ++y) {
        for (int x = 0; x < windowWidth; ++x) {
            const int row = std::min(y, windowHeight - 1 - y);
            const int column = std::min(x, windowWidth - 1 - x);
            windowDivisor += 2 * property.m_dexGrid[row * ((windowWidth + 1) / 2) + column];
        }
    }
    rangeDivisor = property.m_dex78FE / 256.0;
    referenceBlend = {property.m_dex7901[0] * 2, property.m_dex7901[1] * 2};
    rangeHigh = uint16_t(property.m_dex791E[0]);
    rangeLow = uint16_t(property.m_dex791E[1]);
    thresholdScale = property.m_dex7903 / 256.0;
    midLevel = property.m_dex7909[7] / 32768.0;
    lowShare = property.m_dex7909[8] / 32768.0;
    highShare = property.m_dex7909[9] / 32768.0;
}

bool VmDeXCamera::IsUsable() const
{
    return cell >= 2 && linearWhite > 0 && whiteLevel > 0;
}

void VmDeXState::Analyse(IVmImage& image, const Property& property)
{
    const VmPlanar* mosaic = image.GetSourcePlanar();
    const auto crop = image.GetCropRect();
    const auto& weights = property.m_dex78F7;
    camera = VmDeXCamera(property, crop.GetWidth());
    if (!mosaic || !mosaic->IsValid() || !crop.IsInsideOf({mosaic->width, mosaic->height}) ||
        crop.GetWidth() < 2 || crop.GetHeight() < 2 || !camera.IsUsable() ||
        std::accumulate(weights.begin(), weights.end(), 0) == 0)
        return;

    std::array<VmCellMap, 2> maps;
    BuildIlluminationMaps(image, property, maps);
    // Beyond this place, a pixel would need cells outside the border of one of the maps.
    const auto getLast = [](int first, int second) { return std::min(64 * first - 33, 64 * second - 1); };
    lastPlace = {getLast(maps[0].width, maps[1].width), getLast(maps[0].height, maps[1].height)};
    FindLevels(maps[0], property);
    const NonLinearities curve(camera.linearWhite);
    // Near black, less is taken off, or lamps would stand in black squares.
    const auto encode = [&](int16_t light) {
        return int16_t(curve.Encode(light - std::min<double>(light / 8.0, lacking)));
    };
    for (int i = 0; i < 2; ++i) {
        VmForRows(0, maps[i].height - 1, pieceRows, [&](int from, int to) {
            for (int y = from; y <= to; ++y)
                std::transform(maps[i].GetRow(y), maps[i].GetRow(y) + maps[i].width, maps[i].GetRow(y),
                               encode);
        });
        FilterMap(maps[i], filtered[i]);
        BuildRangeMap(maps[i], range[i]);
    }

    // Values that the camera gives replace those found in the picture. Some of them are unsigned.
    const auto& known = property.m_dex7909;
    const auto take = [](double& value, int given, int notGiven) {
        if (given != notGiven)
            value = given / 1024.0;
    };
    take(automatic.strength, known[0], 0x7FFF);
    take(evLow, known[1], 0x7FFF);
    take(evHigh, known[2], 0x7FFF);
    take(lowMean, uint16_t(known[4]), 0xFFFF);
    take(highMean, uint16_t(known[5]), 0xFFFF);
}

double VmDeXState::GetLevelSpan() const
{
    return (camera.rangeHigh == 0xFFFF ? highMean : camera.rangeHigh) -
           (camera.rangeLow == 0xFFFF ? lowMean : camera.rangeLow);
}

void VmDeXState::BuildIlluminationMaps(IVmImage& image, const Property& property,
                                       std::array<VmCellMap, 2>& maps)
{
    const auto crop = image.GetCropRect();
    const int cell = camera.cell;
    maps[0] =
        VmCellMap(DivideUp(crop.GetWidth() + cell / 2, cell), DivideUp(crop.GetHeight() + cell / 2, cell));
    maps[1] = VmCellMap(DivideUp(crop.GetWidth(), cell), DivideUp(crop.GetHeight(), cell));
    const CellLevel getLevel(property);
    VmForRows(0, maps[0].height - 1, pieceRows, [&](int from, int to) {
        MosaicCells cells(*image.GetSourcePlanar(), crop, cell, maps[0].width);
        for (int y = from; y <= to; ++y) {
            for (int grid = 0; grid < 2 && y < maps[grid].height; ++grid) {
                std::vector<Positions> means(maps[grid].width);
                cells.GetMeans(grid, y, maps[grid].height, means);
                std::ranges::transform(means, maps[grid].GetRow(y),
                                       [&](const Positions& mean) { return int16_t(getLevel(mean)); });
            }
        }
    });
}

// Splits the picture into lights and shadows: the threshold lies midway between the means of the two.
void VmDeXState::FindLevels(const VmCellMap& illumination, const Property& property)
{
    VmCellMap coarse = Reduce(illumination, std::max(camera.coarseCell / camera.cell, 1),
                              NonLinearities(camera.linearWhite));
    Smooth3x3(coarse);
    std::vector<int16_t> levels;
    for (int y = 0; y < coarse.height; ++y)
        levels.insert(levels.end(), coarse.GetRow(y), coarse.GetRow(y) + coarse.width);

    double threshold = std::accumulate(levels.begin(), levels.end(), 0.0) / double(levels.size());
    constexpr int iterations = 10;
    for (int i = 0; i < iterations; ++i) {
        double sums[2] = {};
        int counts[2] = {};
        for (const int16_t level : levels) {
            const bool isLight = level >= threshold;
            sums[isLight] += level;
            ++counts[isLight];
        }
        // A picture of one level has no shadows.
        lowMean = counts[0] ? sums[0] / counts[0] : threshold;
        highMean = counts[1] ? sums[1] / counts[1] : threshold;
        threshold = (lowMean + highMean) / 2;
    }
    evHigh = GetEv(highMean);
    evLow = GetEv(lowMean);
    automatic.mix = 0.5;
    if (camera.recordsLight)
        AutoLevels(property, GetEv(threshold));
}

void VmDeXState::AutoLevels(const Property& property, double evThreshold)
{
    const int light = property.m_tag78E1[10];
    if (light >= 35411) {
        automatic.kneeIn = 3072;
        automatic.kneeOut = std::clamp(int((light - 38390) * -0.32617449664429526 + 2100), 2100, 3072);
    } else if (light < 35331 && (property.m_exifFlash & 1)) {
        automatic.kneeIn = std::clamp(int((light - 29630) * 0.18824561403508772 + 975), 975, 2048);
    } else if (light < 35331) {
        automatic.strength = std::clamp((evLow - evHigh) * -0.0513 + 0.9051, 0.5, 1.0);
    }
    evLow -= evHigh;
    automatic.mix = evLow == 0 ? 0 : (evThreshold - evHigh) / evLow;
    evHigh = 0;
}

// Smooths the map without carrying light over edges: cells that differ much from the reference, a blend of
// the cell itself and the means around it, count as if they were equal to it.
void VmDeXState::FilterMap(const VmCellMap& map, VmCellMap& target) const
{
    const int width = camera.windowWidth;
    const int height = camera.windowHeight;
    const int left = std::max((width - 1) / 2, 1);
    const int top = std::max((height - 1) / 2, 1);
    // The map with its edges repeated, wide enough for every window.
    const int stride = map.width + std::max(width, 3) + kernelSpare;
    const int rowCount = map.height + std::max(height, 3);
    std::vector<int16_t> cells(size_t(stride) * rowCount + kernelSpare);
    for (int y = 0; y < rowCount; ++y) {
        const int16_t* from = map.GetRow(std::clamp(y - top, 0, map.height - 1));
        for (int x = 0; x < stride; ++x)
            cells[size_t(y) * stride + x] = from[std::clamp(x - left, 0, map.width - 1)];
    }

    const int windowLeft = left - (width - 1) / 2;
    const int windowTop = top - (height - 1) / 2;
    const int range = Truncate(GetLevelSpan() / camera.rangeDivisor);
    target = VmCellMap(map.width, map.height);
    VmForRows(0, map.height - 1, pieceRows, [&](int from, int to) {
        std::vector<int32_t> references(map.width + kernelSpare);
        std::vector<int32_t> levels(references.size());
        std::vector<int32_t> nearby(references.size());
        std::vector<int32_t> columns(map.width + width);
        for (int y = from; y <= to; ++y) {
            const int16_t* window = &cells[size_t(y + windowTop) * stride + windowLeft];
            const int16_t* centre = &cells[size_t(y + top) * stride + left];
            std::ranges::fill(columns, 0);
            for (int j = 0; j < height; ++j) {
                for (size_t x = 0; x < columns.size(); ++x)
                    columns[x] += window[j * stride + ptrdiff_t(x)];
            }
            for (int x = 0; x < map.width; ++x) {
                int near = 0;
                for (int j = -1; j <= 1; ++j) {
                    const int16_t* row = centre + j * stride + x;
                    near += row[-1] + row[0] + row[1];
                }
                const int all = std::accumulate(&columns[x], &columns[x] + width, 0);
                const int64_t own = 256 * centre[x];
                const int64_t nearMean = 256 * near / 9;
                const int64_t mean = 256 * int64_t{all} / (width * height);
                const auto [a, b] = camera.referenceBlend;
                references[x] = int32_t(own + ((nearMean - own + ((mean - nearMean) * b >> 8)) * a >> 8));
            }
            const auto sumNearCells = VM_KERNEL(VmSumNearCells);
            sumNearCells({window, stride, width, height, references.data(), range, map.width, levels.data(),
                          nearby.data()});
            for (int x = 0; x < map.width; ++x) {
                const int64_t others = width * height - nearby[x];
                const int64_t sum = int64_t{256} * levels[x] + others * references[x];
                target.GetRow(y)[x] =
                    int16_t(std::clamp<int64_t>(sum / camera.windowDivisor, 0, NonLinearities::highestLevel));
            }
        }
    });
    target.FillBorder();
}

void VmDeXState::BuildRangeMap(const VmCellMap& map, VmCellMap& target)
{
    target = VmCellMap(map.width, map.height);
    for (int y = 0; y < map.height; ++y) {
        const int16_t* row = map.GetRow(y);
        const int16_t* above = map.GetRow(y > 0 ? y - 1 : std::min(1, map.height - 1));
        int16_t* to = target.GetRow(y);
        const auto find = [&](int x, int left) {
            const int16_t highest = std::max(std::max(above[left], above[x]), std::max(row[left], row[x]));
            const int16_t lowest = std::min(std::min(above[left], above[x]), std::min(row[left], row[x]));
            to[x] = int16_t(highest - lowest);
        };
        find(0, std::min(1, map.width - 1));
        for (int x = 1; x < map.width; ++x)
            find(x, x - 1);
    }
    target.FillBorder();
}

} // namespace quor_velmic
