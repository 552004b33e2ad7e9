#include "PlainDemosaic.h"
#include "StagePixels.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace {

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
