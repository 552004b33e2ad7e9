#pragma once

#include "VmDeXParam.h"
#include "VmDexKernel.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

// The stage that evens out light and shadow, pixel by pixel.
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

    // Interpolates between the cells of a map, and returns 64 for each level. Grid 0 has the centres of its
    // cells at whole places, grid 1 half a cell further.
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

// Fills in what has been prepared for a development. The area and its place in the maps are still missing.
inline void SetTables(VmDexJob& job, const quor_velmic::VmParameter::VmDeXParam& dex)
{
    job.luminance = {{dex.weights[0], dex.weights[1], dex.weights[2]}, dex.luminanceTable.data()};
    const quor_velmic::VmCellMap* maps[] = {&dex.state->filtered[0], &dex.state->filtered[1],
                                            &dex.state->range[0], &dex.state->range[1]};
    for (int i = 0; i < 4; ++i)
        job.maps[i] = {maps[i]->GetRow(0), maps[i]->GetStride()};
    job.threshold = dex.curves.flatThreshold;
    job.slope = dex.curves.threshold;
    job.responses = dex.responses.data();
    job.gains = dex.gains.data();
    job.lumaOffset = dex.curves.lumaOffset;
}
