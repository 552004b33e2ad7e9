#pragma once

#include "VmDemosaicKernel.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <vector>

// The demosaic engine in plain loops, one whole plane after the other.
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
