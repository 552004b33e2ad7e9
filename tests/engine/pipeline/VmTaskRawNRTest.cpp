#include "VmTaskRawNR.h"

#include "PlainPlanes.h"
#include "Property.h"
#include "VmParameter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <cstdlib>

using namespace quor_velmic;

namespace {

// The filter as it is described: one whole plane after the other, in plain loops.
class PlainRawNR
{
public:
    PlainRawNR(const Property& property, const VmRawNrTables& tables, int nrGain)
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
    const VmRawNrTables& m_tables;
    const int m_strength;
    const bool m_isGreenFirst;
};

struct Camera
{
    const char* name;
    std::array<int32_t, 5> black;
    std::array<int32_t, 4> noise; // from, to, level, slope
    std::array<VmRawNrTables::MeanWeight, 3> weight;
    std::array<int32_t, 3> detailGain;
    int32_t detailLimit;
    int32_t noiseLevel;
    int nrGain;
    int brightest;
};

constexpr Camera cameras[] = {
    {"as shot",
     {576, 0, 0, 0, 0},
     {760, 3747, 180, 96},
     {{{0, 2046, 32}, {8184, 0, -8}, {0, 2046, 32}}},
     {179, 160, 179},
     1000,
     75,
     0,
     16383},
    {"strongest",
     {0, 10, 20, 30, 40},
     {0, 6144, 352, 245},
     {{{100, 3072, 22}, {5, 6, 65536}, {9, 9, 0}}},
     {64, 80, 0},
     224,
     80,
     100,
     16383},
    {"single samples untouched",
     {576, 0, 0, 0, 0},
     {760, 3747, 180, 96},
     {{{0, 4, 16384}, {0, 64, 1024}, {}}},
     {256, 256, 256},
     8184,
     0,
     -100,
     65535},
    {"noisier than any camera",
     {-500, 0, 700, 0, 0},
     {10, 9000, 2000, 3000},
     {{{-50, 14, 1024}, {-9, 70, 829}, {}}},
     {300, -20, 256},
     8184,
     200,
     77,
     65535},
};

// Edges, flat areas and noise.
PlainPlane MakeMosaic(int width, int height, int brightest, std::mt19937& random)
{
    PlainPlane mosaic(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int level = (x / 23 + y / 17) % 4 * brightest / 3;
            const int noise = int(random() % (x / 32 % 2 ? 300 : brightest / 4)) - 100;
            mosaic(x, y) = std::clamp(level + noise, 0, brightest);
        }
    return mosaic;
}

// One colour of the picture at half its size, whose outermost samples have too few neighbours to be limited.
PlainPlane FilterHalf(const PlainPlane& plane, const std::array<int32_t, 32>& p, int colour)
{
    PlainPlane smooth = plane, result = plane;
    plane.Each(1, [&](int x, int y) {
        std::array<int, 4> around{plane(x, y - 1), plane(x - 1, y), plane(x + 1, y), plane(x, y + 1)};
        std::ranges::sort(around);
        smooth(x, y) = std::clamp(plane(x, y), around[1], around[2]);
    });
    const int offsets[] = {p[0] - p[2], p[0] - p[1] - p[4], p[0] - p[3]};
    const int base = (p[9 + colour] * p[7] * 3) >> 8;
    const int slope = (p[9 + colour] * p[8] * 3) >> 8;
    plane.Each(2, [&](int x, int y) {
        int detail = 16 * smooth(x, y);
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx)
                detail -= (2 - std::abs(dx)) * (2 - std::abs(dy)) * smooth(x + dx, y + dy);
        detail /= 16;
        const int level = std::clamp(smooth(x, y) + offsets[colour] - detail, 0, 32767);
        const int noise =
            std::clamp((((std::clamp(level, p[5], p[6]) - p[5]) * slope) >> 12) + base, 0, 16383);
        int count = 1;
        int sum = level;
        for (const int dy : {-2, -1, 1, 2})
            for (const int dx : {-2, -1, 1, 2}) {
                const int other = smooth(x + dx, y + dy) + offsets[colour];
                if (std::abs(other - level) < noise) {
                    ++count;
                    sum += other;
                }
            }
        const int limit = p[15 + colour];
        const int fine = std::clamp((detail * p[12 + colour]) >> 8, -limit, limit);
        result(x, y) = std::clamp(sum / count - offsets[colour] + fine, 0, 16383);
    });
    return result;
}

} // namespace

TEST(VmTaskRawNR, EqualsThePlainLoops)
{
    std::mt19937 random(5);
    for (const auto& camera : cameras) {
        Property property;
        std::ranges::copy(camera.black, property.m_rawNrParam.begin());
        std::ranges::copy(camera.noise, property.m_rawNrParam.begin() + 5);
        VmParameter parameter;
        parameter.property = &property;
        VmRawNrTables& tables = parameter.rawNrTables;
        tables.noiseLevel.fill(camera.noiseLevel);
        tables.meanWeight = camera.weight;
        tables.detailGain = camera.detailGain;
        tables.detailLimit.fill(camera.detailLimit);
        VmUserParameter settings;
        settings.nrGain = camera.nrGain;
        VmRenderRequest request;
        request.parameter = &settings;
        VmTaskRawNR stage(nullptr);
        for (const bool isGreenFirst : {false, true}) {
            SCOPED_TRACE(std::string(camera.name) + (isGreenFirst ? ", green first" : ", red first"));
            property.m_cfaPattern = isGreenFirst ? std::array{1, 0, 2, 1} : std::array{0, 1, 1, 2};
            const PlainPlane mosaic = MakeMosaic(isGreenFirst ? 128 : 166, 78, camera.brightest, random);
            ExpectPlanes(stage, request, &parameter, VmPlanarFormatMosaic, {mosaic},
                         {PlainRawNR(property, tables, camera.nrGain).Run(mosaic)});
        }
        ExpectFailureWithoutPixels(stage, request, VmPlanarFormatMosaic);
    }
}

TEST(VmTaskRawNRHalf, EqualsThePlainLoops)
{
    std::mt19937 random(6);
    for (const auto& camera : cameras) {
        SCOPED_TRACE(camera.name);
        Property property;
        auto& p = property.m_rawNrParam;
        std::ranges::copy(camera.black, p.begin());
        std::ranges::copy(camera.noise, p.begin() + 5);
        for (int k = 0; k < 3; ++k) {
            p[9 + k] = camera.noiseLevel + k;
            p[12 + k] = camera.detailGain[k];
            p[15 + k] = camera.detailLimit / (k + 1);
        }
        VmParameter parameter;
        parameter.property = &property;
        VmTaskRawNRHalf stage(nullptr);
        std::vector<PlainPlane> planes, expected;
        for (int colour = 0; colour < 3; ++colour) {
            planes.push_back(MakeMosaic(90, 31, 16383, random));
            expected.push_back(FilterHalf(planes[colour], p, colour));
        }
        ExpectPlanes(stage, VmRenderRequest(), &parameter, VmPlanarFormatRGB, planes, expected);
    }
}
