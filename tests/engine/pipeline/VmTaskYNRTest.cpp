#include "VmTaskYNR.h"

#include "PlainYNR.h"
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
        ExpectPlanes(stage, request, nullptr, VmPlanarFormatYCC, {luminance},
                     {ReduceLuminanceNoisePlainly(luminance, c.hasLargeWindow, c.threshold, c.strength)});
        ExpectFailureWithoutPixels(stage, request, VmPlanarFormatYCC);
    }
}
