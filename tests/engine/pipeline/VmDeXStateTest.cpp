#include "VmDeXState.h"

#include "NonLinearities.h"
#include "Property.h"
#include "VmPNX.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

using namespace quor_velmic;

namespace {

// A raw picture of random samples behind a camera with uneven gains.
class Picture : public VmPNX
{
public:
    Picture(int width, int height, const VmRectT<int>& crop)
    {
        m_width = width;
        m_height = height;
        m_cropRect = crop;
        EXPECT_EQ(m_source.Allocate(width, height), VmErrorNone);
        camera.m_levels7310 = {510, 512, 514, 516};
        camera.m_level7311 = 256;
        camera.m_cameraGains = {1024, 1900, 1500, 1030};
        camera.m_dex78F7 = {30, 35, 36, 27};
        camera.m_dex7908 = 5;
    }

    void Fill(int brightest, int darkest = 0)
    {
        std::mt19937 random(7);
        for (int y = 0; y < m_height; ++y)
            for (int x = 0; x < m_width; ++x)
                m_source.GetRow(y)[x] =
                    darkest + random() % (brightest - darkest + 1) * (x + y) / (m_width + m_height);
    }

    Property camera;
};

using Map = std::vector<std::vector<int>>;

int Mirror(int i, int size)
{
    return i < 0 ? std::min(1, size - 1) : i;
}

// Builds one of the two maps, one sample after the other.
Map BuildPlainly(Picture& picture, int grid, int cell)
{
    const Property& p = picture.camera;
    const auto crop = picture.GetCropRect();
    const int shift = grid == 0 ? cell / 2 : 0;
    const int columns = (crop.GetWidth() + shift + cell - 1) / cell;
    const int rows = (crop.GetHeight() + shift + cell - 1) / cell;
    std::vector<std::array<int, 4>> sums(columns * rows), counts(columns * rows);
    for (int y = 0; y < picture.GetHeight(); ++y) {
        for (int x = 0; x < picture.GetWidth(); ++x) {
            const int px = x - crop.left + shift, py = y - crop.top + shift;
            if (px < 0 || py < 0 || px / cell >= columns || py / cell >= rows)
                continue;
            const int position = x % 2 + 2 * (y % 2);
            sums[py / cell * columns + px / cell][position] += picture.GetSourcePlanar()->GetRow(y)[x];
            ++counts[py / cell * columns + px / cell][position];
        }
    }
    const int weights = p.m_dex78F7[0] + p.m_dex78F7[1] + p.m_dex78F7[2] + p.m_dex78F7[3];
    Map map(rows, std::vector<int>(columns));
    for (int i = 0; i < columns * rows; ++i) {
        int64_t sum = 0, highest = 0;
        for (int c = 0; c < 4; ++c) {
            // A cell without samples at one of the mosaic's four positions takes them from a neighbour, here
            // always one before it.
            int from = i;
            if (counts[i][c] == 0)
                from = counts[i][c ^ 1] ? i - 1 : counts[i][c ^ 2] ? i - columns : i - columns - 1;
            int64_t value = sums[from][c] / counts[from][c] - p.m_levels7310[c];
            value = std::min<int64_t>(value * p.m_level7311, 32767 * 512);
            value = (value * (p.m_cameraGains[c] >> 2)) >> 8;
            value *= 128 * p.m_dex78F7[c] / weights;
            sum += value;
            highest = std::max(highest, value);
        }
        map[i / columns][i % columns] =
            std::max<int64_t>((4 * p.m_dex78FA * highest + (128 - p.m_dex78FA) * sum) >> 23, 0);
    }
    return map;
}

Map FilterPlainly(const Map& map, const VmDeXCamera& camera, int divisor, double span)
{
    const int w = camera.windowWidth, h = camera.windowHeight;
    const int columns = map[0].size(), rows = map.size();
    const int range = span / camera.rangeDivisor;
    Map filtered = map;
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            const auto at = [&](int i, int j) {
                return map[std::clamp(y + j - (h - 1) / 2, 0, rows - 1)]
                          [std::clamp(x + i - (w - 1) / 2, 0, columns - 1)];
            };
            int near = 0, all = 0;
            for (int j = 0; j < h; ++j)
                for (int i = 0; i < w; ++i) {
                    all += at(i, j);
                    if (std::abs(i - (w - 1) / 2) <= 1 && std::abs(j - (h - 1) / 2) <= 1)
                        near += at(i, j);
                }
            const int own = 256 * map[y][x];
            const int mean3 = 256 * near / 9, mean = 256 * all / (w * h);
            const auto [a, b] = camera.referenceBlend;
            const int r = own + (((mean3 - own) + (((mean - mean3) * b) >> 8)) * a >> 8);
            int64_t sum = 0;
            for (int j = 0; j < h; ++j)
                for (int i = 0; i < w; ++i) {
                    const int value = 256 * at(i, j);
                    sum += std::abs(r - value) < range ? value : r;
                }
            filtered[y][x] = int(sum / divisor);
        }
    }
    return filtered;
}

void ExpectEqual(const VmCellMap& map, const Map& expected)
{
    ASSERT_EQ(map.width, int(expected[0].size()));
    ASSERT_EQ(map.height, int(expected.size()));
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x)
            ASSERT_EQ(map.GetRow(y)[x], expected[y][x]) << x << ", " << y;
}

} // namespace

TEST(VmDeXState, EqualsThePlainLoops)
{
    struct Case
    {
        const char* name;
        int width, height;
        VmRectT<int> crop;
        int cellShift;
        int peak;
        uint8_t window;
        double divisor;
    };
    const Case cases[] = {
        {"usual", 700, 300, {20, 11, 680, 290}, 4, 0, 9, 8},
        {"small cells at the sensor's edge", 64, 49, {0, 0, 63, 48}, 2, 128, 3, 0.05},
        {"last cells of one sample", 161, 97, {0, 0, 160, 96}, 4, 40, 15, 0.5},
        {"smallest cells", 31, 33, {2, 2, 30, 32}, 1, 0, 5, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Picture picture(c.width, c.height, c.crop);
        picture.Fill(16383);
        picture.camera.m_dex78FB = c.cellShift;
        picture.camera.m_dex78FA = c.peak;
        picture.camera.m_dexGridSize = {c.window, c.window};
        picture.camera.m_dex78FE = int16_t(c.divisor * 256);
        for (int i = 0; i < 64; ++i)
            picture.camera.m_dexGrid[i] = 100 + i;
        int divisor = 0;
        for (int y = 0; y < c.window; ++y)
            for (int x = 0; x < c.window; ++x)
                divisor += 2 * (100 + std::min(y, c.window - 1 - y) * ((c.window + 1) / 2) +
                                std::min(x, c.window - 1 - x));
        VmDeXState light;
        light.Analyse(picture, picture.camera);
        ASSERT_TRUE(light.IsUsable());

        const NonLinearities curve(4095);
        for (int grid = 0; grid < 2; ++grid) {
            Map map = BuildPlainly(picture, grid, 1 << c.cellShift);
            for (auto& row : map)
                for (int& level : row)
                    level = curve.Encode(level - std::min(level / 8.0, 2.0));
            ExpectEqual(light.filtered[grid],
                        FilterPlainly(map, light.camera, divisor, light.GetLevelSpan()));
            Map range = map;
            for (int y = 0; y < int(map.size()); ++y)
                for (int x = 0; x < int(map[0].size()); ++x) {
                    const int left = Mirror(x - 1, map[0].size()), above = Mirror(y - 1, map.size());
                    const auto [low, high] =
                        std::minmax({map[above][left], map[above][x], map[y][left], map[y][x]});
                    range[y][x] = high - low;
                }
            ExpectEqual(light.range[grid], range);
        }
    }
}
