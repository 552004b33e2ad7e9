#include "VmTaskRawNR.h"

#include "Property.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace quor_velmic;

namespace {

struct Plane
{
    int width = 0;
    int height = 0;
    std::vector<int> samples;

    Plane(int w, int h) : width(w), height(h), samples(w * h) {}
    int& operator()(int x, int y) { return samples[y * width + x]; }
    int operator()(int x, int y) const { return samples[y * width + x]; }
};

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
    Plane Run(const Plane& mosaic) const
    {
        const Plane smooth = SmoothOthers(SmoothGreen(mosaic));
        Plane base = mosaic, detail = mosaic, result = mosaic;
        Each(mosaic, 4, [&](int x, int y) {
            const int d = GetDetail(smooth, x, y);
            detail(x, y) = static_cast<int16_t>(d);
            base(x, y) = std::clamp(smooth(x, y) + GetOffset(x, y) - d, 0, 32767);
        });
        Each(mosaic, 12, [&](int x, int y) { result(x, y) = Filter(base, detail(x, y), x, y); });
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

    template <class Sample>
    static void Each(const Plane& plane, int border, Sample sample)
    {
        for (int y = border; y < plane.height - border; ++y)
            for (int x = border; x < plane.width - border; ++x)
                sample(x, y);
    }

    int Mix(int value, int filtered) const
    {
        return (m_strength * filtered + (100 - m_strength) * value) / 100;
    }

    Plane SmoothGreen(const Plane& s) const
    {
        Plane result = s;
        Each(s, 2, [&](int x, int y) {
            if (!IsGreen(x, y))
                return;
            const auto [low, high] =
                std::minmax({s(x - 1, y - 1), s(x + 1, y - 1), s(x - 1, y + 1), s(x + 1, y + 1)});
            result(x, y) = Mix(s(x, y), std::clamp(s(x, y), low, high));
        });
        return result;
    }

    Plane SmoothOthers(const Plane& s) const
    {
        Plane result = s;
        Each(s, 2, [&](int x, int y) {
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

    int GetDetail(const Plane& s, int x, int y) const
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

    int GetMean(const Plane& base, int x, int y) const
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

    int Filter(const Plane& base, int detail, int x, int y) const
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

using Kernel = void (*)(const VmRawNoiseJob&);

std::vector<std::pair<const char*, Kernel>> GetKernels()
{
    std::vector<std::pair<const char*, Kernel>> kernels{{"baseline", &baseline::VmReduceRawNoise}};
#if defined(__x86_64__)
    if (VmKernelLevel() >= 3)
        kernels.emplace_back("v3", &v3::VmReduceRawNoise);
    if (VmKernelLevel() >= 4)
        kernels.emplace_back("v4", &v4::VmReduceRawNoise);
#endif
    return kernels;
}

// Edges, flat areas and noise.
Plane MakeMosaic(int width, int height, int brightest, std::mt19937& random)
{
    Plane mosaic(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int level = (x / 23 + y / 17) % 4 * brightest / 3;
            const int noise = int(random() % (x / 32 % 2 ? 300 : brightest / 4)) - 100;
            mosaic(x, y) = std::clamp(level + noise, 0, brightest);
        }
    return mosaic;
}

} // namespace

TEST(VmTaskRawNR, EqualsThePlainLoopsInEveryInstructionSet)
{
    std::mt19937 random(5);
    for (const auto& camera : cameras) {
        Property property;
        std::ranges::copy(camera.black, property.m_rawNrParam.begin());
        std::ranges::copy(camera.noise, property.m_rawNrParam.begin() + 5);
        VmRawNrTables tables;
        tables.noiseLevel.fill(camera.noiseLevel);
        tables.meanWeight = camera.weight;
        tables.detailGain = camera.detailGain;
        tables.detailLimit.fill(camera.detailLimit);
        for (const bool isGreenFirst : {false, true}) {
            property.m_cfaPattern = isGreenFirst ? std::array{1, 0, 2, 1} : std::array{0, 1, 1, 2};
            const int width = 32 + (isGreenFirst ? 96 : 134);
            const int height = 32 + 46;
            const Plane mosaic = MakeMosaic(width, height, camera.brightest, random);
            const Plane expected = PlainRawNR(property, tables, camera.nrGain).Run(mosaic);

            VmRawNoiseJob job = VmTaskRawNR::MakeJob(property, tables, camera.nrGain);
            job.stride = width;
            job.width = width - 32;
            job.height = height - 32;
            std::vector<int16_t> rows(VmRawNoiseSamples(job.width));
            job.rows = rows.data();
            for (const auto& [set, kernel] : GetKernels()) {
                std::vector<int16_t> samples(mosaic.samples.begin(), mosaic.samples.end());
                job.mosaic = &samples[16 * width + 16];
                kernel(job);
                for (int y = 16; y < height - 16; ++y)
                    for (int x = 16; x < width - 16; ++x)
                        ASSERT_EQ(samples[y * width + x], expected(x, y))
                            << camera.name << ' ' << set << " green first " << isGreenFirst << " at " << x
                            << ", " << y;
            }
        }
    }
}

TEST(VmTaskRawNR, FiltersTheTileInsideItsMargin)
{
    std::mt19937 random(6);
    const Plane mosaic = MakeMosaic(100, 70, 16383, random);
    Property property;
    VmUserParameter settings;
    settings.nrGain = 50;
    VmParameter parameter;
    parameter.property = &property;
    parameter.rawNrTables.noiseLevel.fill(75);
    parameter.rawNrTables.detailGain.fill(179);
    parameter.rawNrTables.detailLimit.fill(1000);
    VmRenderRequest request;
    request.parameter = &settings;
    VmTaskRawNR stage(nullptr);
    ASSERT_EQ(stage.Prepare(request, &parameter), VmErrorNone);

    VmTile tile;
    tile.planarSet = std::make_unique<VmPlanarSet>();
    ASSERT_EQ(tile.planarSet->Create(VmPlanarFormatMosaic, mosaic.width, mosaic.height), VmErrorNone);
    const VmPlanar& samples = *tile.planarSet->GetPlanar(0);
    for (int y = 0; y < mosaic.height; ++y)
        for (int x = 0; x < mosaic.width; ++x)
            tile.planarSet->GetPlanar(0)->GetRow(y)[x] = mosaic(x, y);
    tile.workRect = {0, 0, mosaic.width - 1, mosaic.height - 1};
    ASSERT_EQ(stage.Execute(&tile, &request), VmErrorNone);
    ASSERT_EQ(tile.workRect, VmRectT<int>(16, 16, 83, 53));
    const Plane expected = PlainRawNR(property, parameter.rawNrTables, settings.nrGain).Run(mosaic);
    for (int y = 16; y <= 53; ++y)
        for (int x = 16; x <= 83; ++x)
            ASSERT_EQ(samples.GetRow(y)[x], expected(x, y)) << x << ", " << y;

    // Nothing is left of a tile that the margin covers.
    tile.workRect = {0, 0, 31, 53};
    EXPECT_NE(stage.Execute(&tile, &request), VmErrorNone);
    EXPECT_EQ(tile.workRect, VmRectT<int>(0, 0, 31, 53));
}
