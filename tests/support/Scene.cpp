#include "Scene.h"

#include "Parallel.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int steps = 4096;
constexpr float brightest = 4;

// The eye's response, with a shoulder for the lights.
const auto screen = [] {
    std::array<uint8_t, steps + 1> table;
    for (int i = 0; i <= steps; ++i) {
        const float light = brightest * static_cast<float>(i) / steps;
        const float seen = light < 0.6F ? light : 0.6F + 0.4F * (1 - std::exp((0.6F - light) / 0.4F));
        const float encoded = seen <= 0.0031308F ? 12.92F * seen : 1.055F * std::pow(seen, 1 / 2.4F) - 0.055F;
        table[i] = static_cast<uint8_t>(std::lround(255 * encoded));
    }
    return table;
}();

} // namespace

std::vector<uint8_t> AsRgb8(const Scene& scene, int width, int height)
{
    std::vector<uint8_t> picture(static_cast<size_t>(width) * height * 3);
    const float scale = 2.F / static_cast<float>(std::min(width, height));
    const float left = -0.5F * scale * static_cast<float>(width - 1);
    const float top = -0.5F * scale * static_cast<float>(height - 1);
    ForEachRow(height, [&](int row) {
        uint8_t* pixel = &picture[static_cast<size_t>(row) * width * 3];
        for (int column = 0; column < width; ++column) {
            const LinearRgb light =
                scene(left + scale * static_cast<float>(column), top + scale * static_cast<float>(row));
            for (const float value : {light.red, light.green, light.blue})
                *pixel++ = screen[static_cast<size_t>(std::clamp(value / brightest, 0.F, 1.F) * steps)];
        }
    });
    return picture;
}
