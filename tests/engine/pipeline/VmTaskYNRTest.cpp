#include "VmTaskYNR.h"

#include "PlainPlanes.h"
#include "VmUserParameter.h"

#include <algorithm>

using namespace quor_velmic;

namespace {

struct Case
{
    const char* name;
    bool hasLargeWindow;
    int threshold;
    int strength;
    int brightest;
};

constexpr Case cases[] = {
    {"usual", false, 8191, 50, 16383},
    {"strongest", false, 8191, 100, 16383},
    {"weak, beyond the usual luminance", false, 400, 7, 65535},
    {"every change is an edge", false, 0, 100, 3},
    {"large window", true, 8191, 33, 16383},
    {"nearly no edge", true, 23169, 99, 65535},
};

// The filter as it is described: one whole plane after the other, in plain loops.
PlainPlane FilterPlainly(const PlainPlane& luminance, const Case& c)
{
    PlainPlane medians = luminance, result = luminance;
    const int reach = c.hasLargeWindow ? 2 : 1;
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
        const int64_t edge = (across * across + down * down) / 2 > c.threshold * c.threshold ? 65535 : 0;
        const int64_t share = (65535 - edge) * c.strength / 100;
        result(x, y) = static_cast<int>(((65535 - share) * luminance(x, y) + share * m(x, y)) / 65535);
    });
    return result;
}

// Areas with soft and hard edges, and single wrong samples.
PlainPlane MakeLuminance(int width, int height, int brightest, std::mt19937& random)
{
    PlainPlane plane(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int level = x % 40 < 20 ? brightest / 40 * (x % 20 + y % 20) : brightest / 3 * (y / 15 % 4);
            const int noise = random() % 20 ? int(random() % (brightest / 30 + 2)) : brightest / 2;
            plane(x, y) = std::clamp(level + noise, 0, brightest);
        }
    return plane;
}

} // namespace

TEST(VmTaskYNR, EqualsThePlainLoops)
{
    std::mt19937 random(3);
    VmTaskYNR stage(nullptr);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VmUserParameter settings;
        settings.ynrMode = c.hasLargeWindow ? 2 : 1;
        settings.ynrThreshold = c.threshold;
        settings.ynrGain = c.strength;
        VmRenderRequest request;
        request.parameter = &settings;
        const PlainPlane luminance = MakeLuminance(133, 50, c.brightest, random);
        ExpectPlanes(stage, request, nullptr, VmPlanarFormatYCC, {luminance}, {FilterPlainly(luminance, c)});
        ExpectFailureWithoutPixels(stage, request, VmPlanarFormatYCC);
    }
}
