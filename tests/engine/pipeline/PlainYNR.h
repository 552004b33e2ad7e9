#pragma once

#include "PlainPlanes.h"

#include <algorithm>
#include <vector>

// The filter against luminance noise in plain loops, one whole plane after the other.
inline PlainPlane ReduceLuminanceNoisePlainly(const PlainPlane& luminance, bool hasLargeWindow, int threshold,
                                              int strength)
{
    PlainPlane medians = luminance, result = luminance;
    const int reach = hasLargeWindow ? 2 : 1;
    luminance.Each(reach, [&](int x, int y) {
        std::vector<int> window;
        for (int dy = -reach; dy <= reach; ++dy)
            for (int dx = -reach; dx <= reach; ++dx)
                window.push_back(luminance(x + dx, y + dy));
        std::ranges::sort(window);
        medians(x, y) = window[window.size() / 2];
    });
    luminance.Each(8, [&](int x, int y) {
        const auto& m = medians;
        const int64_t across = (m(x + 1, y - 1) + 2 * m(x + 1, y) + m(x + 1, y + 1)) -
                               (m(x - 1, y - 1) + 2 * m(x - 1, y) + m(x - 1, y + 1));
        const int64_t down = (m(x - 1, y + 1) + 2 * m(x, y + 1) + m(x + 1, y + 1)) -
                             (m(x - 1, y - 1) + 2 * m(x, y - 1) + m(x + 1, y - 1));
        const int64_t edge = (across * across + down * down) / 2 > threshold * threshold ? 65535 : 0;
        const int64_t share = (65535 - edge) * strength / 100;
        result(x, y) = static_cast<int>(((65535 - share) * luminance(x, y) + share * m(x, y)) / 65535);
    });
    return result;
}
