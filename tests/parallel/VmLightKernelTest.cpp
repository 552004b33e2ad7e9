#include "VmLightKernel.h"

#include "KernelSets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

TEST(LightKernel, EqualsThePlainWayFromColourToColour)
{
    constexpr int count = 333;
    std::mt19937 random(1);
    std::array<std::vector<uint16_t>, 3> colours;
    std::array<std::vector<float>, 3> decode;
    for (size_t plane = 0; plane < 3; ++plane) {
        colours[plane].resize(count);
        std::ranges::generate(colours[plane], [&] { return static_cast<uint16_t>(random()); });
        colours[plane][0] = 0;
        colours[plane][1] = 65535;
        for (int i = 0; i < 65536; ++i)
            decode[plane].push_back(std::pow(float(i) / 65535, 1.8f + 0.2f * float(plane)));
    }
    std::vector<uint16_t> encode(65536);
    for (size_t i = 0; i < encode.size(); ++i)
        encode[i] = static_cast<uint16_t>(65535 - i);
    const VmLightSteps steps = {{decode[0].data(), decode[1].data(), decode[2].data()},
                                {{-0.8f, 0.1f}, {-0.2f, -0.1f}, {0.3f, 0.3f}},
                                encode.data()};

    WithEveryKernelSet([&] {
        auto made = colours;
        uint16_t* const planes[] = {made[0].data(), made[1].data(), made[2].data()};
        VM_KERNEL(VmConvertColours)(planes, count, steps, planes);
        int wrong = 0;
        for (size_t x = 0; x < count; ++x)
            for (size_t i = 0; i < 3; ++i) {
                const auto find = [&](size_t plane) { return decode[plane % 3][colours[plane % 3][x]]; };
                const float light = find(i) + steps.exchange[i][0] * (find(i + 1) - find(i)) +
                                    steps.exchange[i][1] * (find(i + 2) - find(i));
                const float root = std::sqrt(std::clamp(light, 0.0f, 1.0f));
                wrong += made[i][x] != encode[size_t(root * 65535 + 0.5f)];
            }
        EXPECT_EQ(wrong, 0);

        std::array<std::vector<float>, 3> light;
        for (size_t i = 0; i < 3; ++i)
            for (const uint16_t sample : colours[i])
                light[i].push_back(decode[i][sample]);
        const float* const lights[] = {light[0].data(), light[1].data(), light[2].data()};
        auto madeOfLight = colours;
        uint16_t* const places[] = {madeOfLight[0].data(), madeOfLight[1].data(), madeOfLight[2].data()};
        VM_KERNEL(VmConvertLight)(lights, count, steps, places);
        EXPECT_EQ(madeOfLight, made);
    });
}
