#pragma once

#include "PlainPlanes.h"
#include "Property.h"
#include "VmParameter.h"

#include <algorithm>
#include <array>
#include <cstdlib>

// The filter against noise in the mosaic in plain loops, one whole plane after the other.
class PlainRawNR
{
public:
    PlainRawNR(const quor_velmic::Property& property, const quor_velmic::VmRawNrTables& tables, int nrGain)
        : m_p(property.m_rawNrParam), m_tables(tables), m_strength((nrGain + 100) / 2),
          m_isGreenFirst(property.m_cfaPattern == std::array<int32_t, 4>{1, 0, 2, 1})
    {
    }

    // Only the samples that lie at least 16 from all sides are valid.
    PlainPlane Run(const PlainPlane& mosaic) const
    {
        const PlainPlane smooth = SmoothOthers(SmoothGreen(mosaic));
        PlainPlane base = mosaic, detail = mosaic, result = mosaic;
        mosaic.Each(4, [&](int x, int y) {
            const int d = GetDetail(smooth, x, y);
            detail(x, y) = static_cast<int16_t>(d);
            base(x, y) = std::clamp(smooth(x, y) + GetOffset(x, y) - d, 0, 32767);
        });
        mosaic.Each(12, [&](int x, int y) { result(x, y) = Filter(base, detail(x, y), x, y); });
        return result;
    }

private:
    bool IsGreen(int x, int y) const { return ((x + y) & 1) == (m_isGreenFirst ? 0 : 1); }
    int GetChannel(int x, int y) const { return IsGreen(x, y) ? 1 : x & 1 ? 2 : 0; }

    int GetOffset(int x, int y) const
    {
        const int offsets[] = {m_p[0] - m_p[2], m_p[0] - m_p[1] - m_p[4], m_p[0] - m_p[3]};
        return offsets[GetChannel(x, y)];
    }

    int Mix(int value, int filtered) const
    {
        return (m_strength * filtered + (100 - m_strength) * value) / 100;
    }

    PlainPlane SmoothGreen(const PlainPlane& s) const
    {
        PlainPlane result = s;
        s.Each(2, [&](int x, int y) {
            if (!IsGreen(x, y))
                return;
            const auto [low, high] =
                std::minmax({s(x - 1, y - 1), s(x + 1, y - 1), s(x - 1, y + 1), s(x + 1, y + 1)});
            result(x, y) = Mix(s(x, y), std::clamp(s(x, y), low, high));
        });
        return result;
    }

    PlainPlane SmoothOthers(const PlainPlane& s) const
    {
        PlainPlane result = s;
        s.Each(2, [&](int x, int y) {
            if (IsGreen(x, y))
                return;
            std::array<int, 4> same{s(x, y - 2), s(x - 2, y), s(x + 2, y), s(x, y + 2)};
            std::ranges::sort(same);
            const int middle = (same[1] + same[2]) / 2;
            const int green = (s(x, y - 1) + s(x - 1, y) + s(x + 1, y) + s(x, y + 1)) >> 2;
            const int distance = std::abs(green - middle);
            result(x, y) = Mix(s(x, y), std::max(std::min(s(x, y), middle + distance), middle - distance));
        });
        return result;
    }

    int GetDetail(const PlainPlane& s, int x, int y) const
    {
        const int corners = s(x - 2, y - 2) + s(x + 2, y - 2) + s(x - 2, y + 2) + s(x + 2, y + 2);
        const int sides = s(x, y - 2) + s(x - 2, y) + s(x + 2, y) + s(x, y + 2);
        if (!IsGreen(x, y))
            return (12 * s(x, y) - corners - 2 * sides) >> 4;
        const int nearest = s(x - 1, y - 1) + s(x + 1, y - 1) + s(x - 1, y + 1) + s(x + 1, y + 1);
        return ((24 * s(x, y) - corners - 2 * sides - 3 * nearest) * 36) >> 10;
    }

    int GetNoise(int channel, int level) const
    {
        const int base = (m_tables.noiseLevel[channel] * (3 * m_p[7])) >> 8;
        const int slope = (m_tables.noiseLevel[channel] * (3 * m_p[8])) >> 8;
        const int above = std::clamp(level, m_p[5], m_p[6]) - m_p[5];
        return std::clamp(((slope * above) >> 12) + base, 0, 16383);
    }

    int GetMean(const PlainPlane& base, int x, int y) const
    {
        int sum = 0;
        if (!IsGreen(x, y)) {
            for (int dy = -4; dy <= 4; dy += 4)
                for (int dx = -4; dx <= 4; dx += 4)
                    sum += base(x + dx, y + dy);
            return (sum * 113) >> 10;
        }
        for (int dy = -4; dy <= 4; ++dy)
            for (int dx = -4; dx <= 4; ++dx)
                if (std::abs(dx) + std::abs(dy) <= 4 && IsGreen(x + dx, y + dy))
                    sum += base(x + dx, y + dy);
        return (sum * 40) >> 10;
    }

    int Filter(const PlainPlane& base, int detail, int x, int y) const
    {
        const int channel = GetChannel(x, y);
        const int sample = base(x, y);
        const int noise = GetNoise(channel, sample);
        const int mean = GetMean(base, x, y);
        const int weight = m_tables.meanWeight[channel][mean];
        const int reference = ((1024 - weight) * mean + weight * sample) >> 10;
        int count = 1;
        int sum = sample;
        for (int dy = -8; dy <= 8; dy += 4)
            for (int dx = -8; dx <= 8; dx += 4) {
                const int other = base(x + dx, y + dy);
                if ((dx || dy) && (reference - other) * (reference - other) <= noise * noise) {
                    ++count;
                    sum += other;
                }
            }
        const int reciprocal = count == 1 ? 1024 : static_cast<int>(1024.0 / count + 0.5);
        const int limit = m_tables.detailLimit[channel];
        const int fine = std::clamp((detail * m_tables.detailGain[channel]) >> 8, -limit, limit);
        return std::clamp(((reciprocal * sum) >> 10) - GetOffset(x, y) + fine, 0, 16383);
    }

    const std::array<int32_t, 32>& m_p;
    const quor_velmic::VmRawNrTables& m_tables;
    const int m_strength;
    const bool m_isGreenFirst;
};
