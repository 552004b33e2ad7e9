#include "VmPreviewKernel.h"

#include "KernelSets.h"
#include "XpColorSpace.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <random>
#include <vector>

TEST(VmPreviewKernel, ConvertsARowAsSinglePixels)
{
    constexpr int count = 5001;
    std::minstd_rand random(5);
    std::array<std::vector<int16_t>, 3> planes;
    for (auto& plane : planes) {
        plane = {0, 16384, 32767, -1, -32768};
        while (plane.size() < count)
            plane.push_back(static_cast<int16_t>(random() % 18000 - 1000));
    }
    const int16_t* rows[] = {planes[0].data(), planes[1].data(), planes[2].data()};

    for (const XpColorSpace space : {XpColorSpaceSrgb, XpColorSpaceAdobeRgb}) {
        std::vector<uint32_t> expected;
        for (int x = 0; x < count; ++x) {
            const auto sample = [&](int plane) {
                return static_cast<unsigned>(std::max<int>(rows[plane][x], 0));
            };
            int16_t r = 0, g = 0, b = 0;
            ConvertRGB16ForColorSpace(space, sample(0), sample(1), sample(2), &r, &g, &b);
            expected.push_back(static_cast<uint32_t>(r | g << 8 | b << 16));
        }
        expected.push_back(7); // the pixel behind the row must stay as it is
        const XpColorSteps steps = XpGetColorSteps(space);
        WithEveryKernelSet([&] {
            std::vector<uint32_t> pixels(count + 1, 7);
            VM_KERNEL(VmConvertToBytes)(rows, count, steps.decode, steps.matrix, steps.encode, pixels.data());
            EXPECT_EQ(pixels, expected) << "space " << space;
        });
    }
}
