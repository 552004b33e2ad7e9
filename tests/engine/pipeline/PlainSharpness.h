#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

struct PlainSharpness
{
    int gain; // 256 = 1.0
    int over, under, threshold;

    // `at(dx, dy)` is the luminance beside the pixel.
    template <class Luminance>
    int Sharpen(const Luminance& at) const
    {
        const int w = at(0, 0);
        if (w == 0)
            return 0;
        const int h = (12 * w - 2 * (at(-1, 0) + at(1, 0) + at(0, -1) + at(0, 1)) -
                       (at(-1, -1) + at(1, -1) + at(-1, 1) + at(1, 1))) /
                      16;
        int u = h * (h > 0 ? over : under) / 100;
        if (std::abs(u) < threshold)
            u = 0;
        const int64_t change = int64_t(GetWeight(w) * u) * gain / 256;
        return std::clamp(w + int(std::clamp<int64_t>(change, -4095, 4095)), 0, std::max(w, 16383));
    }

    static double GetWeight(int luminance)
    {
        if (luminance <= 6656)
            return luminance / 6656.0;
        if (luminance <= 10240)
            return 1;
        return luminance <= 13312 ? 1 + (luminance - 10240) / 3072.0 : 2;
    }
};
