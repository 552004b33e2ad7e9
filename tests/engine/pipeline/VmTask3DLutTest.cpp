#include "VmTask3DLut.h"

#include "StagePixels.h"
#include "VmParameter.h"

#include <algorithm>

using namespace quor_velmic;

TEST(VmTask3DLut, EqualsThePlainInterpolation)
{
    auto table = std::make_shared<VmLut3D>();
    std::mt19937 random(9);
    for (int i1 = 0; i1 < 33; ++i1)
        for (int i2 = 0; i2 < 33; ++i2)
            for (int i0 = 0; i0 < 33; ++i0)
                table->SetNode(i0, i1, i2, {int16_t(random()), {int16_t(random()), int16_t(random())}});
    VmParameter parameter;
    parameter.mainLut = table;

    VmTask3DLut stage(nullptr);
    // Contrast and odd camera curves can bring the luminance out of the table's range.
    const std::array<SampleRange, 3> ranges{SampleRange{-900, 18000}, {-32768, 32767}, {-32768, 32767}};
    ExpectPixels(stage, {}, &parameter, ranges, [&](Pixel in, int, int) {
        const int x = std::clamp<int>(int16_t(in[0]), 0, 16383);
        const int y = VmLut3D::GammaInv()[in[1] - 32768] + 32768;
        const int z = VmLut3D::GammaInv()[in[2] - 32768] + 32768;
        const int f0 = x & 511, f1 = y & 2047, f2 = z & 2047;
        const int g0 = 512 - f0, g1 = 2048 - f1, g2 = 2048 - f2;
        const int a = (f0 * g1) >> 3, b = (f0 * f1) >> 3, c = (g0 * f1) >> 3, d = (g0 * g1) >> 3;
        const auto round = [](int product) { return (product + (1 << 18)) >> 19; };
        int w[8] = {512,           round(a * g2), round(b * g2), round(c * g2),
                    round(d * f2), round(a * f2), round(b * f2), round(c * f2)};
        for (int k = 1; k < 8; ++k)
            w[0] -= w[k];
        constexpr int corners[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                       {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
        Pixel sum{};
        for (int k = 0; k < 8; ++k) {
            const auto& node = table->GetNode((x >> 9) + corners[k][0], (y >> 11) + corners[k][1],
                                              (z >> 11) + corners[k][2]);
            sum[0] += w[k] * node.luminance;
            sum[1] += w[k] * node.chroma.red;
            sum[2] += w[k] * node.chroma.blue;
        }
        return Pixel{std::clamp(sum[0] >> 9, 0, 32767), std::clamp((sum[1] >> 9) + 32768, 0, 65535),
                     std::clamp((sum[2] >> 9) + 32768, 0, 65535)};
    });
}
