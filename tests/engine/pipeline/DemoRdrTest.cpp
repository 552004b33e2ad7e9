#include "VmDemosaicKernel.h"

#include "StagePixels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace {

// The demosaic engine as it is described: one whole plane after the other, in plain loops.
class PlainDemosaic
{
public:
    struct Plane
    {
        int width = 0;
        std::vector<int16_t> samples;

        Plane() = default;
        Plane(int w, int h) : width(w), samples(w * h) {}
        int16_t& operator()(int x, int y) { return samples[y * width + x]; }
        int operator()(int x, int y) const { return samples[y * width + x]; }
    };

    PlainDemosaic(const VmDemosaicJob& job, int left, int top, const Plane& mosaic)
        : m_job(job), m_left(left), m_top(top), m_right(left + job.width - 1), m_bottom(top + job.height - 1),
          m_mosaic(mosaic), m_empty(mosaic.width, static_cast<int>(mosaic.samples.size()) / mosaic.width)
    {
    }

    std::array<Plane, 3> Run()
    {
        std::array<Plane, 3> sites{m_empty, m_empty, m_empty};
        Each(0, 0, [&](int x, int y) {
            const int colour = m_job.colours[Position(x, y)];
            if (colour >= 0 && colour < 3)
                sites[colour](x, y) = m_mosaic(x, y);
        });

        auto horizontal = m_empty, vertical = m_empty, smooth = m_empty, down2 = m_empty, across = m_empty;
        Each(0, 1, [&](int x, int y) {
            const auto& g = sites[1];
            horizontal(x, y) = Down(At(g, x - 1, y) + At(g, x + 1, y), 2) + g(x, y);
        });
        Each(0, 1, [&](int x, int y) {
            const auto& g = sites[1];
            vertical(x, y) = Down(g(x, y - 1) + g(x, y + 1), 2) + g(x, y);
        });
        Each(0, 1, [&](int x, int y) {
            smooth(x, y) = Smooth(horizontal(x, y - 1), horizontal(x, y), horizontal(x, y + 1));
        });
        Each(0, 2, [&](int x, int y) {
            down2(x, y) = Bend(horizontal(x, y - 2), horizontal(x, y), horizontal(x, y + 2));
        });
        Each(0, 2, [&](int x, int y) {
            across(x, y) = Bend(At(vertical, x - 2, y), vertical(x, y), At(vertical, x + 2, y));
        });

        auto texture = m_empty, weight = m_empty;
        Each(0, 0, [&](int x, int y) {
            const int a = std::abs(down2(x, y));
            const int h = std::abs(across(x, y));
            texture(x, y) = static_cast<int16_t>((a + h) / 2);
            const int64_t mean = (a + h) / 2;
            const int64_t floor = std::max<int>(m_job.floor, 1);
            const int64_t part = mean + floor + (((h - mean) * m_job.contrast) >> 8);
            const int64_t all = part + mean + floor + (((a - mean) * m_job.contrast) >> 8);
            ASSERT_GE(all, 1);
            weight(x, y) = static_cast<int16_t>(std::clamp<int64_t>(4096 * part / all, 0, 4096));
        });
        texture = SmoothBothWays(texture, texture);
        if (m_job.smoothWeights)
            weight = SmoothBothWays(SmoothBothWays(weight, m_empty), weight);

        auto green = m_empty;
        Each(0, 0, [&](int x, int y) {
            const int w = weight(x, y);
            const int h = horizontal(x, y), v = vertical(x, y), s = smooth(x, y);
            if (!m_job.threeWayBlend)
                green(x, y) = ((4096 - w) * h + w * v) >> 12;
            else if (w < 2048)
                green(x, y) = (2 * w * s + (4096 - 2 * w) * h) >> 12;
            else
                green(x, y) = ((8192 - 2 * w) * s + (2 * w - 4096) * v) >> 12;
        });

        std::array<Plane, 3> result{m_empty, green, m_empty};
        for (int colour = 0; colour < 2; ++colour) {
            auto difference = m_empty;
            const int share = m_job.greenShare[colour];
            Each(0, 0, [&](int x, int y) {
                if (Position(x, y) == m_job.position[colour])
                    difference(x, y) = Limit(sites[2 * colour](x, y) - share * green(x, y) / 256);
            });
            if (m_job.suppression)
                Each(0, 0, [&](int x, int y) {
                    const int factor =
                        std::max<int>(int16_t(256 - ((texture(x, y) * int64_t{m_job.suppression}) >> 10)), 0);
                    difference(x, y) = static_cast<int16_t>((factor * difference(x, y)) >> 8);
                });
            difference = Spread(difference);
            for (int pass = 0; pass < m_job.passes[colour]; ++pass)
                difference = SmoothBothWays(difference, difference);
            Each(0, 0, [&](int x, int y) {
                result[2 * colour](x, y) =
                    std::max<int>(Limit(difference(x, y) + share * green(x, y) / 256), 0);
            });
        }
        Each(0, 0, [&](int x, int y) { result[1](x, y) = std::max<int>(green(x, y), 0); });
        return result;
    }

private:
    static int Down(int value, int divisor)
    {
        return (value - ((value % divisor + divisor) % divisor)) / divisor;
    }
    static int16_t Limit(int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

    int Position(int x, int y) const { return 2 * ((y - m_top) & 1) + ((x - m_left) & 1); }

    // Nothing outside the area counts.
    int At(const Plane& plane, int x, int y) const { return x < m_left || x > m_right ? 0 : plane(x, y); }

    template <class Pixel>
    void Each(int dx, int dy, Pixel pixel)
    {
        for (int y = m_top + dy; y <= m_bottom - dy; ++y)
            for (int x = m_left + dx; x <= m_right - dx; ++x)
                pixel(x, y);
    }

    int Smooth(int a, int centre, int b) const { return Down(a + 2 * centre + b, 4); }

    int Bend(int a, int centre, int b) const { return Down(Limit(centre - Down(a + b, 2)), 2); }

    // What the filter doesn't reach keeps the values of `target`.
    Plane SmoothBothWays(const Plane& source, Plane target)
    {
        auto between = m_empty;
        Each(0, 1,
             [&](int x, int y) { between(x, y) = Smooth(source(x, y - 1), source(x, y), source(x, y + 1)); });
        Each(0, 1, [&](int x, int y) {
            target(x, y) = Smooth(At(between, x - 1, y), between(x, y), At(between, x + 1, y));
        });
        return target;
    }

    Plane Spread(const Plane& source)
    {
        auto target = SmoothBothWays(source, source);
        Each(0, 1, [&](int x, int y) { target(x, y) = static_cast<int16_t>(target(x, y) * 4); });
        return target;
    }

    const VmDemosaicJob& m_job;
    const int m_left, m_top, m_right, m_bottom;
    const Plane& m_mosaic;
    const Plane m_empty;
};

struct Settings
{
    const char* name;
    uint16_t contrast;
    uint16_t floor;
    bool smoothWeights;
    bool threeWayBlend;
    std::array<uint8_t, 2> passes;
    std::array<uint16_t, 2> greenShare;
    uint16_t suppression;
    int brightest;
    int blackNoise;
};

constexpr Settings settings[] = {
    {"camera", 512, 64, false, true, {1, 1}, {256, 256}, 160, 8000, 40},
    {"plain", 256, 0, false, false, {0, 0}, {256, 256}, 0, 16383, 0},
    {"smoothed", 90, 128, true, true, {2, 0}, {256, 256}, 1000, 16383, 500},
    {"shares", 0, 1, true, false, {1, 3}, {200, 300}, 40, 32767, 32768},
    {"extreme", 65534, 65535, true, true, {12, 20}, {65535, 0}, 65535, 32767, 32768},
};

} // namespace

TEST(DemoRdr, EqualsThePlainLoopsInEveryInstructionSet)
{
    const std::array<std::array<int32_t, 4>, 2> cells{{{0, 1, 1, 2}, {1, 0, 2, 1}}};
    std::mt19937 random(20110203);
    for (const auto& s : settings) {
        for (int variant = 0; variant < 8; ++variant) {
            const int width = 70 + variant * 9;
            const int height = 46 + variant;
            const int left = 8, top = 6;
            PlainDemosaic::Plane mosaic(width + 16, height + 14);
            // Edges, flat areas and noise.
            for (int y = 0; y < height + 14; ++y)
                for (int x = 0; x < width + 16; ++x) {
                    const int level = (x / 11 + y / 7) % 3 * s.brightest / 2;
                    const int noise = (x / 16 + y / 16) % 2 ? int(random() % (s.brightest / 8 + 1)) : 0;
                    const int dark = s.blackNoise ? int(random() % s.blackNoise) : 0;
                    mosaic(x, y) = int16_t(std::clamp(level + noise - dark, -32768, 32767));
                }

            VmDemosaicJob job{};
            job.mosaic = &mosaic(left, top);
            job.mosaicStride = mosaic.width;
            job.width = width;
            job.height = height;
            std::ranges::copy(cells[variant & 1], job.colours);
            job.position[0] = variant & 1 ? 1 : 0;
            job.position[1] = variant & 1 ? 2 : 3;
            job.contrast = s.contrast;
            job.floor = s.floor;
            job.smoothWeights = s.smoothWeights;
            job.threeWayBlend = s.threeWayBlend;
            std::ranges::copy(s.passes, job.passes);
            std::ranges::copy(s.greenShare, job.greenShare);
            job.suppression = s.suppression;
            const auto expected = PlainDemosaic(job, left, top, mosaic).Run();

            std::vector<int16_t> rows(VmDemosaicRowLength(width) * VmDemosaicRows(s.passes[0], s.passes[1]));
            job.rows = rows.data();
            WithEveryKernelSet([&] {
                std::ranges::fill(rows, int16_t{-1});
                std::array<PlainDemosaic::Plane, 3> rgb;
                for (int c = 0; c < 3; ++c) {
                    rgb[c] = PlainDemosaic::Plane(width, height);
                    job.rgb[c] = rgb[c].samples.data();
                }
                job.rgbStride = width;
                VM_KERNEL(VmDemosaic)(job);
                for (int c = 0; c < 3; ++c)
                    for (int y = 1; y < height - 1; ++y)
                        for (int x = 1; x < width - 1; ++x)
                            ASSERT_EQ(rgb[c](x, y), expected[c](left + x, top + y))
                                << s.name << " variant " << variant << " colour " << c << " at " << x << ", "
                                << y;
            });
        }
    }
}
