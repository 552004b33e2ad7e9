#include "VmOutputKernel.h"

#include "KernelSets.h"

#include <algorithm>
#include <array>
#include <random>
#include <vector>

namespace {

uint8_t ToByte(int sample)
{
    return static_cast<uint8_t>((sample * 255 + 32768) >> 16);
}

} // namespace

TEST(OutputKernel, EqualsThePlainWayFromPixelToPixel)
{
    constexpr int count = 333;
    std::mt19937 random(1);
    std::array<std::vector<uint16_t>, 3> colours;
    for (auto& plane : colours) {
        plane.resize(count);
        std::ranges::generate(plane, [&] { return static_cast<uint16_t>(random()); });
        plane[0] = 0;
        plane[1] = 65535;
    }

    WithEveryKernelSet([&] {
        const uint16_t* const rgb[] = {colours[0].data(), colours[1].data(), colours[2].data()};
        std::vector<uint8_t> bytes(4 * count);
        std::vector<uint8_t> ycbcr(3 * count);
        VM_KERNEL(VmPackBytes)(rgb, count, 4, bytes.data());
        VM_KERNEL(VmPackYCbCr)(rgb, count, ycbcr.data());

        int wrong = 0;
        for (size_t x = 0; x < count; ++x) {
            const int r = rgb[0][x], g = rgb[1][x], b = rgb[2][x];
            for (size_t i = 0; i < 3; ++i)
                wrong += bytes[4 * x + i] != ToByte(rgb[i][x]);
            wrong += bytes[4 * x + 3] != 255;
            wrong += ycbcr[3 * x] != ToByte((2449 * r + 4809 * g + 934 * b) >> 13);
            wrong += ycbcr[3 * x + 1] != uint8_t(ToByte((-1382 * r - 2714 * g + 4096 * b) >> 13) + 128);
            wrong += ycbcr[3 * x + 2] != uint8_t(ToByte((4096 * r - 3430 * g - 666 * b) >> 13) + 128);
        }
        EXPECT_EQ(wrong, 0);
    });
}
