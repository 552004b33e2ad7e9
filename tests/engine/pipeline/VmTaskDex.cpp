#include "VmTaskDex.h"

#include "NonLinearities.h"
#include "VmCellMap.h"
#include "VmDeXParam.h"
#include "VmDexKernel.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "VmTile.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

// The adjustment as it is described, pixel by pixel.
class PlainLight
{
public:
    explicit PlainLight(const VmDexJob& job) : m_job(job)
    {
        for (int y = -1; y <= job.height; ++y)
            for (int x = -1; x <= job.width; ++x)
                m_levels.push_back(y < 0             ? job.above[x + 1]
                                   : y == job.height ? job.below[x + 1]
                                                     : Encode(x, y));
    }

    uint16_t Adjust(int colour, int x, int y) const
    {
        const int level = Level(x, y);
        const int base = std::max(GetBase(x, y), 0);
        const int gain = GetGain(level, base);
        return std::min(m_job.rgb[colour][y * m_job.stride + x] * gain >> 8, 0x3FFF);
    }

private:
    int16_t Encode(int x, int y) const
    {
        int sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += m_job.luminance.weights[i] * m_job.rgb[i][y * m_job.stride + x];
        return m_job.luminance.table[sum >> 7];
    }

    int Level(int x, int y) const { return m_levels[(y + 1) * (m_job.width + 2) + x + 1]; }

    // A map between its cells, 64 for each level. Grid 0 has the centres of its cells at whole places, grid
    // 1 half a cell further.
    int GetMap(int i, int grid, int shift, int x, int y) const
    {
        const auto find = [grid](int place) {
            const int k = place / 64, f = place % 64;
            return grid == 0 ? std::pair(k, f) : f > 32 ? std::pair(k, f - 32) : std::pair(k - 1, f + 32);
        };
        const auto [column, fractionX] = find(std::clamp((m_job.left + x) * m_job.step, 0, m_job.lastColumn));
        const auto [row, fractionY] = find(std::clamp((m_job.top + y) * m_job.step, 0, m_job.lastRow));
        int values[2];
        for (int j = 0; j < 2; ++j) {
            const int16_t* cell =
                m_job.maps[i].cells + (row + shift) * m_job.maps[i].stride + column + shift + j;
            values[j] = cell[0] * 64 + fractionY * (cell[m_job.maps[i].stride] - cell[0]);
        }
        return values[0] + ((values[1] - values[0]) * fractionX >> 6);
    }

    int GetBase(int x, int y) const
    {
        const int contrast =
            256 * Level(x, y) - 64 * (Level(x - 1, y) + Level(x + 1, y) + Level(x, y - 1) + Level(x, y + 1));
        const int q = std::max(GetMap(2, 1, 1, x, y), GetMap(3, 0, 0, x, y)) * 8;
        const int i = q >> 12, u = (q >> 6) - 64 * i;
        const auto threshold = [&](int n) { return n == 0 ? m_job.threshold : m_job.slope / n; };
        const int c = threshold(i) + ((threshold(i + 1) - threshold(i)) * u >> 6);
        const int difference = 64 * Level(x, y) - (GetMap(0, 0, 0, x, y) + GetMap(1, 1, 0, x, y)) / 2;
        return (64 * Level(x, y) - SoftClip(difference, c, contrast)) >> 6;
    }

    static int SoftClip(int difference, int c, int contrast)
    {
        const int m = std::abs(difference);
        const int e = std::min(m, 2 * c - c / 4);
        const int b = (std::min(m, c / 8) + 8 * std::min(m, c) + 4 * std::min(m, c / 8 + c / 4) + 2 * e +
                       ((e + std::min(m, 4 * c)) >> 1)) >>
                      4;
        const int rest = m == 0 ? 0 : (contrast * (64 - 64 * b / m)) >> 6;
        return (difference < 0 ? -b : b) + rest;
    }

    int GetGain(int level, int base) const
    {
        const int detail = m_job.responses[base] >> 16, tone = m_job.responses[base] & 0xFFFF;
        const int difference = level - base;
        const int present = level + m_job.lumaOffset;
        int ratio = 256;
        if (present > 0)
            ratio = std::min(std::max(detail * difference + 128 * tone, 0) / present, 16383);
        return m_job.gains[difference < 0 ? 16384 + ratio : ratio];
    }

    const VmDexJob& m_job;
    std::vector<int16_t> m_levels;
};

using Kernel = void (*)(const VmDexJob&);

std::vector<std::pair<const char*, Kernel>> GetKernels()
{
    std::vector<std::pair<const char*, Kernel>> kernels{{"baseline", &baseline::VmEvenOutLight}};
#if defined(__x86_64__)
    if (VmKernelLevel() >= 3)
        kernels.emplace_back("v3", &v3::VmEvenOutLight);
    if (VmKernelLevel() >= 4)
        kernels.emplace_back("v4", &v4::VmEvenOutLight);
#endif
    return kernels;
}

} // namespace

TEST(VmTaskDex, EqualsThePlainFormulaInEveryInstructionSet)
{
    struct Case
    {
        const char* name;
        int left, top;
        int cell;
        int brightest;
        int noise; // against a level that changes slowly
        int span;  // of the map's levels
        int threshold;
        int lumaOffset;
        int darkGainLimit;
    };
    const Case cases[] = {
        {"inside", 157, 93, 16, 8000, 300, 3000, 4000000, 0, 0xFFFF},
        {"upper left edge", -9, -7, 16, 16383, 16383, 7221, 4000000, 4, 0xFFFF},
        {"lower right edge", 400, 210, 16, 32767, 32767, 7221, 100000, 31, 300},
        {"half size", 31, 5, 8, 4000, 4000, 2000, 30000, 0, 500},
        {"rough", 0, 0, 2, 8191, 800, 2500, 4000000, 0, 0xFFFF},
        {"smallest cells", 3, 3, 1, 8191, 800, 2500, 4000000, 0, 0xFFFF},
        {"black", 40, 40, 16, 0, 1, 1, 0, 0, 0xFFFF},
        {"nothing follows the light", 40, 40, 16, 3000, 3000, 2500, 0, 2, 0},
        {"everything follows the light", 40, 40, 16, 3000, 3000, 2500, (1 << 24) - 1, 2, 256},
    };
    std::mt19937 random(4);
    const auto below = [&](int limit) { return int(random() % std::max(limit, 1)); };
    for (const auto& c : cases) {
        constexpr int width = 147, height = 37, stride = 176;
        std::vector<uint16_t> planes(3 * stride * (height + 4));
        for (size_t i = 0; i < planes.size(); ++i)
            planes[i] = std::min<int>(c.brightest, (i / 7 % 1000) * c.brightest / 1200 + below(c.noise));

        VmDexJob job{};
        job.stride = stride;
        job.width = width;
        job.height = height;
        const NonLinearities curve(4095);
        std::vector<uint16_t> levels(32768);
        for (int i = 0; i < 32768; ++i)
            levels[i] = curve.Encode(i);
        job.luminance = {{32, 64, 32}, levels.data()};
        std::vector<int16_t> around(2 * (width + 2));
        for (auto& level : around)
            level = below(2000);
        job.above = around.data();
        job.below = around.data() + width + 2;

        // The picture of the maps has 480 x 240 pixels.
        std::array<VmCellMap, 4> maps;
        for (int i = 0; i < 4; ++i) {
            const int half = i % 2 ? 0 : c.cell / 2;
            maps[i] = VmCellMap((480 + half + c.cell - 1) / c.cell, (240 + half + c.cell - 1) / c.cell);
            for (int y = 0; y < maps[i].height; ++y)
                for (int x = 0; x < maps[i].width; ++x)
                    maps[i].GetRow(y)[x] = below(c.span);
            maps[i].FillBorder();
            job.maps[i] = {maps[i].GetRow(0), maps[i].GetStride()};
        }
        job.left = c.left;
        job.top = c.top;
        job.step = 64 / c.cell;
        job.lastColumn = 480 * job.step - 1;
        job.lastRow = 240 * job.step - 1;

        job.threshold = c.threshold;
        job.slope = c.threshold / 24;
        std::vector<uint32_t> responses(32768);
        std::vector<uint16_t> gains(32768);
        for (int i = 0; i < 32768; ++i) {
            responses[i] = std::min(i * 8, 65535) | (512 + 4000000 / (i + 64)) << 16;
            const uint16_t gain = NonLinearities::Linearize(i & 16383);
            gains[i] = i < 16384 ? gain : std::min<int>(gain, c.darkGainLimit);
        }
        job.responses = responses.data();
        job.gains = gains.data();
        job.lumaOffset = c.lumaOffset;
        std::vector<int32_t> rows(VmDexRowsLength(width));
        job.rows = rows.data();

        const auto place = [&](std::vector<uint16_t>& samples) {
            for (int i = 0; i < 3; ++i)
                job.rgb[i] = samples.data() + (i * height + 1) * stride + 8;
        };
        std::vector<uint16_t> expected = planes;
        place(planes);
        const PlainLight plain(job);
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    expected[(i * height + 1 + y) * stride + 8 + x] = plain.Adjust(i, x, y);
        for (const auto& [name, kernel] : GetKernels()) {
            std::vector<uint16_t> adjusted = planes;
            place(adjusted);
            kernel(job);
            const auto difference = std::ranges::mismatch(adjusted, expected).in1 - adjusted.begin();
            EXPECT_EQ(difference, std::ptrdiff_t(adjusted.size()))
                << name << ", " << c.name << ", column " << difference % stride - 8;
        }
    }
}
