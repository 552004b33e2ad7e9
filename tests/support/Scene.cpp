#include "Scene.h"

#include "CameraTone.h"
#include "Parallel.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int steps = 4096;
constexpr float brightest = 4;

// The tones of a camera's own pictures.
const auto screen = [] {
    std::array<uint8_t, steps + 1> table;
    for (int i = 0; i <= steps; ++i) {
        const float level = levelOfWhite * brightest * static_cast<float>(i) / steps;
        table[i] = static_cast<uint8_t>(std::lround(FinishTone(std::min(EncodeLevel(level), 1023.F)) / 4));
    }
    return table;
}();

} // namespace

std::vector<uint8_t> AsRgb8(const Scene& scene, int width, int height)
{
    std::vector<uint8_t> picture(static_cast<size_t>(width) * height * 3);
    // With one look at each pixel, fine lines of small pictures would come out jagged.
    const int looks = std::clamp(2400 / width, 1, 4);
    const float scale = 2.F / static_cast<float>(std::min(width, height) * looks);
    const float left = -0.5F * scale * static_cast<float>(width * looks - 1);
    const float top = -0.5F * scale * static_cast<float>(height * looks - 1);
    const float share = 1 / static_cast<float>(looks * looks);
    ForEachRow(height, [&](int row) {
        uint8_t* pixel = &picture[static_cast<size_t>(row) * width * 3];
        for (int column = 0; column < width; ++column) {
            std::array<float, 3> sum{};
            for (int i = 0; i < looks * looks; ++i) {
                const int x = column * looks + i % looks;
                const int y = row * looks + i / looks;
                const LinearRgb light =
                    scene(left + scale * static_cast<float>(x), top + scale * static_cast<float>(y));
                sum[0] += std::min(light.red, brightest);
                sum[1] += std::min(light.green, brightest);
                sum[2] += std::min(light.blue, brightest);
            }
            for (const float value : sum)
                *pixel++ = screen[static_cast<size_t>(std::max(value * share / brightest, 0.F) * steps)];
        }
    });
    return picture;
}
