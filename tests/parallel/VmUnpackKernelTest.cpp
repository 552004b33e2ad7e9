#include "VmUnpackKernel.h"

#include <gmock/gmock.h>
#include <random>
#include <vector>

namespace {

using Kernel = decltype(&baseline::VmUnpackBlocks);

std::vector<uint16_t> Unpack(Kernel kernel, const std::vector<uint8_t>& packed, const VmKnee& knee)
{
    std::vector<uint16_t> samples(packed.size());
    kernel(packed.data(), static_cast<int>(packed.size() / 32), knee, samples.data());
    return samples;
}

} // namespace

TEST(VmUnpackKernel, ExpandsCodesThroughTheKnee)
{
    // One code for all samples of a group.
    const auto expand = [](uint32_t code, const VmKnee& knee) {
        std::vector<uint8_t> packed(32);
        for (size_t block = 0; block < 32; block += 16) {
            packed[block] = static_cast<uint8_t>(code);
            packed[block + 1] = static_cast<uint8_t>(code >> 8 | code << 3);
            packed[block + 2] = static_cast<uint8_t>(code >> 5);
        }
        return Unpack(VM_KERNEL(VmUnpackBlocks), packed, knee)[0];
    };
    const VmKnee knee{{8000, 10400, 12900, 14100}, {4000, 7200, 10050, 12075}};
    struct Case
    {
        uint32_t code;
        int value;
    };
    const Case cases[] = {{1000, 2000}, {1001, 2004}, {1300, 3200}, {1301, 3208}, {1612, 5696},
                          {1613, 5708}, {1762, 8092}, {1763, 8116}, {2047, 16383}};
    for (const Case& c : cases)
        EXPECT_EQ(expand(c.code, knee), c.value) << c.code;
    for (uint32_t code : {100u, 300u, 500u, 700u})
        EXPECT_EQ(expand(code, {{0, 1600, 3200, 4800}, {9000, 9000, 9000, 9000}}), 0) << code;
}

TEST(VmUnpackKernel, GivesTheSameSamplesWithEveryInstructionSet)
{
    std::minstd_rand random(7);
    std::vector<uint8_t> packed(32 * 5000);
    for (uint8_t& byte : packed)
        byte = static_cast<uint8_t>(random() >> 8);
    const VmKnee knees[] = {{{8000, 10400, 12900, 14100}, {4000, 7200, 10050, 12075}},
                            {{9000, 3000, 12000, 6000}, {0, 32767, 100, 1}}};
    for (const VmKnee& knee : knees) {
        const std::vector<uint16_t> expected = Unpack(&baseline::VmUnpackBlocks, packed, knee);
#if defined(__x86_64__)
        if (VmKernelLevel() >= 3) {
            EXPECT_EQ(Unpack(&v3::VmUnpackBlocks, packed, knee), expected);
        }
        if (VmKernelLevel() >= 4) {
            EXPECT_EQ(Unpack(&v4::VmUnpackBlocks, packed, knee), expected);
        }
#endif
    }
}
