#pragma once

#include "PlainPlanes.h"
#include "Property.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

// The filter against colour noise in plain loops, one whole plane after the other.
class PlainChromaNR
{
public:
    using Planes = std::vector<PlainPlane>; // three

    PlainChromaNR(const quor_velmic::Property& p, int nrChroma)
        : m_p(p), m_strength(nrChroma / 20 + 5), m_size(p.m_tag795E == 1 ? 8 : 4)
    {
    }

    // The outermost 8 pixels stay as they are.
    Planes Run(const Planes& rgb) const
    {
        Planes working = rgb;
        for (size_t i = 0; i < rgb[0].samples.size(); ++i) {
            const int r = rgb[0].samples[i], g = rgb[1].samples[i], b = rgb[2].samples[i];
            working[0].samples[i] = std::min(((2884 * r + 3523 * g + 625 * b) >> 11) + 4096, 65535);
            working[1].samples[i] = To16(((4113 * b - 1707 * r - 2404 * g) >> 11) + 32768);
            working[2].samples[i] = To16(((6860 * r - 6848 * g - 9 * b) >> 11) + 32768);
        }
        const Planes padded = Pad(working);
        const auto [blue, red] = Filter(padded);

        Planes result = rgb;
        for (int y = 8; y < rgb[0].height - 8; ++y)
            for (int x = 8; x < rgb[0].width - 8; ++x) {
                const int64_t l = padded[0](8 + x, 8 + y);
                const int64_t c1 = blue(4 + x / 2, 8 + y);
                const int64_t c2 = red(4 + x / 2, 8 + y);
                const int64_t values[] = {(9542 * l + 5414 * c2 - 1438 * c1 - 169369600) >> 15,
                                          (9547 * l - 4376 * c2 - 1459 * c1 + 152096768) >> 15,
                                          (9538 * l + 14864 * c1 - 310 * c2 - 515973120) >> 15};
                for (int i = 0; i < 3; ++i)
                    result[i](x, y) = static_cast<int>(std::clamp<int64_t>(values[i], 0, 16383));
            }
        return result;
    }

private:
    static int To16(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, 0, 65535)); }

    static Planes Pad(const Planes& from)
    {
        const int w = from[0].width, h = from[0].height;
        const int cw = (w + 16 + 3) / 4 * 4, ch = (h + 16 + 3) / 4 * 4;
        Planes to{PlainPlane(cw, ch), PlainPlane(cw / 2, ch), PlainPlane(cw / 2, ch)};
        for (int y = 0; y < h; ++y) {
            for (int x = 0; x < cw; ++x) {
                const int source = x < 8 ? 0 : x < 8 + w / 2 * 2 ? x - 8 : w - 1;
                to[0](x, 8 + y) = from[0](source, y);
            }
            for (int x = 0; x < cw / 2; ++x)
                for (int i = 1; i < 3; ++i) {
                    const int left = 2 * (x - 4);
                    to[i](x, 8 + y) = x < 4           ? from[i](0, y)
                                      : x < 4 + w / 2 ? (from[i](left, y) + from[i](left + 1, y)) / 2
                                                      : from[i](w - 1, y);
                }
        }
        for (int y = 0; y < ch; ++y) {
            if (y >= 8 && y < h + 8)
                continue;
            const int source = y < 8 ? 8 : h + 7;
            for (int x = 0; x < cw; ++x)
                to[0](x, y) = to[0](x & ~1, source);
            for (int x = 0; x < cw / 2; ++x)
                for (int i = 1; i < 3; ++i)
                    to[i](x, y) = to[i](x, source);
        }
        return to;
    }

    PlainPlane Reduce(const PlainPlane& from, int width, int blocksAcross, int blocksDown, int shift) const
    {
        PlainPlane to(blocksAcross + 12, blocksDown + 12);
        PlainPlane blocks(blocksAcross, blocksDown);
        for (int by = 0; by < blocksDown; ++by)
            for (int bx = 0; bx < blocksAcross; ++bx) {
                int sum = 0;
                for (int y = by * m_size; y < std::min((by + 1) * m_size, from.height); ++y)
                    for (int x = bx * width; x < std::min((bx + 1) * width, from.width); ++x)
                        sum += from(x, y) >> 8;
                blocks(bx, by) = std::max(sum << shift, 1);
            }
        for (int y = 0; y < to.height; ++y)
            for (int x = 0; x < to.width; ++x)
                to(x, y) =
                    blocks(std::clamp(x - 6, 0, blocksAcross - 1), std::clamp(y - 6, 0, blocksDown - 1));
        return to;
    }

    static int GetRange(int difference, int gain, int offset, int64_t brightness, int64_t scale)
    {
        const int64_t colour = To16(((difference * gain + 128) >> 8) + offset);
        const int64_t strength = std::clamp<int64_t>((colour * brightness + 128) >> 8, 1, 65535);
        return static_cast<int>(std::clamp<int64_t>((strength * scale + 128) >> 8, 256, 32768));
    }

    int GetUnchanged(int share) const
    {
        return m_strength <= 4 ? share + (5 - m_strength) * ((256 - share) / 5)
                               : share + (5 - m_strength) * (share / 5);
    }

    std::array<PlainPlane, 2> Filter(const Planes& padded) const
    {
        const int across = (padded[0].width + m_size - 1) / m_size;
        const int down = (padded[0].height + m_size - 1) / m_size;
        const bool isLarge = m_size == 8;
        const Planes blocks{Reduce(padded[0], m_size, across, down, isLarge ? 2 : 4),
                            Reduce(padded[1], m_size / 2, across, down, isLarge ? 3 : 5),
                            Reduce(padded[2], m_size / 2, across, down, isLarge ? 3 : 5)};
        std::array<PlainPlane, 2> filtered{PlainPlane(across + 12, down + 12),
                                           PlainPlane(across + 12, down + 12)};
        for (int y = 4; y < down + 8; ++y)
            for (int x = 4; x < across + 8; ++x)
                Average(blocks, x, y, filtered);

        auto smooth = filtered;
        const int unchanged[] = {GetUnchanged(m_p.m_tag7954), GetUnchanged(m_p.m_tag7955)};
        for (int i = 0; i < 2; ++i)
            for (int y = 6; y < down + 6; ++y)
                for (int x = 6; x < across + 6; ++x) {
                    uint32_t around = 0;
                    for (int dy = -1; dy <= 1; ++dy)
                        for (int dx = -1; dx <= 1; ++dx)
                            around += (2 - std::abs(dx)) * (2 - std::abs(dy)) * filtered[i](x + dx, y + dy);
                    const uint32_t own = 16 * unchanged[i] * uint32_t(filtered[i](x, y));
                    smooth[i](x, y) = uint16_t((own + (256 - unchanged[i]) * around + 2048) >> 12);
                }

        std::array<PlainPlane, 2> result{padded[1], padded[2]};
        for (int y = m_size / 2; y < padded[1].height - 8; ++y)
            for (int x = m_size / 4; x < padded[1].width - 4; ++x) {
                const int c1 = Upsample(smooth[0], x, y);
                const int c2 = Upsample(smooth[1], x, y);
                result[0](x, y) = c1;
                result[1](x, y) = Protect(padded[2](x, y), c1, c2);
            }
        return result;
    }

    void Average(const Planes& blocks, int x, int y, std::array<PlainPlane, 2>& filtered) const
    {
        const int l = blocks[0](x, y), c1 = blocks[1](x, y), c2 = blocks[2](x, y);
        const int brightness = To16(((l * m_p.m_tag794C + 128) >> 8) + m_p.m_tag794D);
        const int range1 =
            GetRange(c1 - 32768, m_p.m_tag794E, m_p.m_tag794F, brightness, m_p.m_tag7952 / 5 * m_strength);
        const int range2 =
            GetRange(c2 - 32768, m_p.m_tag7950, m_p.m_tag7951, brightness, m_p.m_tag7953 / 5 * m_strength);
        uint32_t count = 0, sum1 = 0, sum2 = 0;
        for (int dy = -4; dy <= 4; dy += 2)
            for (int dx = -4; dx <= 4; dx += 2) {
                const int ln = blocks[0](x + dx, y + dy);
                const int c1n = blocks[1](x + dx, y + dy);
                const int c2n = blocks[2](x + dx, y + dy);
                if (std::abs(c1 - c1n) <= range1 && std::abs(c2 - c2n) <= range2 &&
                    uint32_t(std::abs(l - ln)) <= uint32_t(int32_t(m_p.m_tag794B)) && ln && c1n && c2n) {
                    ++count;
                    sum1 += c1n;
                    sum2 += c2n;
                }
            }
        const auto reciprocal = static_cast<uint32_t>(std::lround(32768.0 / count));
        filtered[0](x, y) = std::min((reciprocal * sum1 + 16384) >> 15, 65535u);
        filtered[1](x, y) = std::min((reciprocal * sum2 + 16384) >> 15, 65535u);
    }

    int Upsample(const PlainPlane& blocks, int x, int y) const
    {
        const int f = m_size;
        const int bx = (x - f / 4) / (f / 2) + 6, by = (y - f / 2) / f + 6;
        const double v = (2 * ((y - f / 2) % f) + 1) / (2.0 * f);
        const double h = (2 * ((x - f / 4) % (f / 2)) + 1) / double(f);
        const double sum = 128 * (1 - v) * (1 - h) * blocks(bx, by) + 128 * (1 - v) * h * blocks(bx + 1, by) +
                           128 * v * (1 - h) * blocks(bx, by + 1) + 128 * v * h * blocks(bx + 1, by + 1);
        return To16((int64_t(sum) + 64) >> 7);
    }

    static int64_t Ramp(int difference, int from, int to)
    {
        const auto reciprocal = [](int n) { return n ? std::lround(32768.0 / n) : 0; };
        const int64_t slope = to >= from ? reciprocal(to - from) : -reciprocal(from - to);
        return std::clamp<int64_t>((difference - 256 * from) * slope, 0, 1 << 23);
    }

    int Protect(int64_t unfiltered, int c1, int c2) const
    {
        const int64_t taken = Ramp(std::abs(c1 - 32768), m_p.m_tag7959 & 127, m_p.m_tag795A & 127);
        const int64_t given =
            std::min(Ramp(c2 - 32768, m_p.m_tag795B & 127, m_p.m_tag795C & 127), (1 << 23) - taken);
        const int64_t weight = ((given + 32768) >> 16) * m_p.m_tag795D;
        return To16((unfiltered * weight + (32768 - weight) * c2 + 16384) >> 15);
    }

    const quor_velmic::Property& m_p;
    const int m_strength;
    const int m_size;
};
