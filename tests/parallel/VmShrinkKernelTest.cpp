#include "VmShrinkKernel.h"

#include "KernelSets.h"

#include <gtest/gtest.h>
#include <random>
#include <vector>

TEST(VmShrinkKernel, AveragesAsSinglePixels)
{
    constexpr int width = 700;
    constexpr int rowCount = 3;
    constexpr int length = 4;
    std::minstd_rand random(7);
    std::vector<uint8_t> pixels(size_t{4} * width * rowCount);
    for (uint8_t& sample : pixels)
        sample = random() % 4 ? static_cast<uint8_t>(random()) : 255;
    const int16_t rowWeights[rowCount] = {100, 150, 6};
    const int16_t parts[length] = {1000, 2000, 1096, 0};

    std::vector<int32_t> first;
    std::vector<int16_t> weights;
    std::vector<uint8_t> expected;
    for (int x = 0; x + length <= width; x += 3) {
        first.push_back(x);
        weights.insert(weights.end(), parts, parts + length);
        for (int sample = 0; sample < 4; ++sample) {
            unsigned sum = 1 << 19;
            for (int y = 0; y < rowCount; ++y)
                for (int k = 0; k < length; ++k)
                    sum += rowWeights[y] * parts[k] * pixels[size_t(4 * (y * width + x + k) + sample)];
            expected.push_back(static_cast<uint8_t>(sum >> 20));
        }
    }
    WithEveryKernelSet([&] {
        std::vector<int16_t> sums(size_t{4} * width);
        const auto addUpRows = VM_KERNEL(VmAddUpRows);
        const auto addUpColumns = VM_KERNEL(VmAddUpColumns);
        addUpRows(pixels.data(), ptrdiff_t{4} * width, rowWeights, rowCount, 4 * width, sums.data());
        std::vector<uint8_t> result(expected.size());
        addUpColumns(sums.data(), {first.data(), weights.data(), length, int(first.size())}, result.data());
        EXPECT_EQ(result, expected);
    });
}
