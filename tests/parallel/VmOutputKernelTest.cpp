#include "VmOutputKernel.h"

#include "KernelSets.h"
#include "XpColorSpace.h"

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
    std::array<std::vector<uint16_t>, 3> planes;
    for (auto& plane : planes) {
        plane.resize(count);
        std::ranges::generate(plane, [&] { return static_cast<uint16_t>(random() & 0x3FFF); });
        plane[0] = 0;
        plane[1] = 0x3FFF;
    }
    std::vector<uint16_t> decode(0x4000);
    for (size_t i = 0; i < decode.size(); ++i)
        decode[i] = XpGetGammaTable(XpPowerDecode)[4 * i];
    const int32_t* matrix = XpGetColorSteps(XpColorSpaceSrgb).matrix;
    const uint16_t* encode = XpGetGammaTable(XpSrgbEncode);

    WithEveryKernelSet([&] {
        std::array<std::vector<uint16_t>, 3> made;
        std::ranges::fill(made, std::vector<uint16_t>(count));
        const uint16_t* const from[] = {planes[0].data(), planes[1].data(), planes[2].data()};
        uint16_t* const rgb[] = {made[0].data(), made[1].data(), made[2].data()};
        VM_KERNEL(VmEncodeColours)(from, count, decode.data(), matrix, encode, rgb);
        std::vector<uint8_t> bytes(4 * count);
        std::vector<uint8_t> ycbcr(3 * count);
        VM_KERNEL(VmPackBytes)(rgb, count, 4, bytes.data());
        VM_KERNEL(VmPackYCbCr)(rgb, count, ycbcr.data());

        int wrong = 0;
        for (size_t x = 0; x < count; ++x) {
            std::array<int, 3> colour;
            for (size_t i = 0; i < 3; ++i) {
                int light = 0;
                for (size_t plane = 0; plane < 3; ++plane)
                    light += matrix[3 * i + plane] * decode[planes[plane][x]];
                colour[i] = encode[std::clamp(light >> 13, 0, 65535)];
                wrong += made[i][x] != colour[i] || bytes[4 * x + i] != ToByte(colour[i]);
            }
            const auto& [r, g, b] = colour;
            wrong += bytes[4 * x + 3] != 255;
            wrong += ycbcr[3 * x] != ToByte((2449 * r + 4809 * g + 934 * b) >> 13);
            wrong += ycbcr[3 * x + 1] != uint8_t(ToByte((-1382 * r - 2714 * g + 4096 * b) >> 13) + 128);
            wrong += ycbcr[3 * x + 2] != uint8_t(ToByte((4096 * r - 3430 * g - 666 * b) >> 13) + 128);
        }
        EXPECT_EQ(wrong, 0);
    });
}
