#include "RawPacking.h"

#include "DifferenceCoder.h"

#include <algorithm>
#include <array>

namespace {

constexpr int codeCount = 2048;

int ExpandCode(int code)
{
    const int b = 8 * code;
    int value = 2 * code;
    if (b > kneeThresholds[3])
        value = 4 * (b - kneeOffsets[3]);
    else if (b > kneeThresholds[2])
        value = 2 * (b - kneeOffsets[2]);
    else if (b > kneeThresholds[1])
        value = b - kneeOffsets[1];
    else if (b > kneeThresholds[0])
        value = (b - kneeOffsets[0]) / 2;
    return std::min(value, 16383);
}

// The nearest code for each sample of 14 bits.
std::vector<uint16_t> CodeTable()
{
    std::vector<uint16_t> table(16384);
    int code = 0;
    for (int sample = 0; sample < 16384; ++sample) {
        while (code + 1 < codeCount && ExpandCode(code + 1) - sample <= sample - ExpandCode(code))
            ++code;
        table[sample] = static_cast<uint16_t>(code);
    }
    return table;
}

void PackBlock(const std::array<int, 16>& codes, uint8_t* block)
{
    const int maxIndex = static_cast<int>(std::ranges::max_element(codes) - codes.begin());
    // A flat block still needs two places: with one alone, a delta would be missing at its end.
    int minIndex = maxIndex == 0 ? 1 : 0;
    for (int i = 0; i < 16; ++i)
        if (i != maxIndex && codes[i] < codes[minIndex])
            minIndex = i;
    const int max = codes[maxIndex];
    const int min = codes[minIndex];
    const int spread = max - min;
    const int shift = spread < 128 ? 0 : spread < 256 ? 1 : spread < 512 ? 2 : spread < 1024 ? 3 : 4;

    uint64_t halves[2] = {static_cast<uint64_t>(max) | static_cast<uint64_t>(min) << 11 |
                              static_cast<uint64_t>(maxIndex) << 22 | static_cast<uint64_t>(minIndex) << 26,
                          0};
    int bit = 30;
    for (int i = 0; i < 16; ++i) {
        if (i == maxIndex || i == minIndex)
            continue;
        const auto delta = static_cast<uint64_t>(std::min((codes[i] - min + (1 << shift) / 2) >> shift, 127));
        if (bit < 64)
            halves[0] |= delta << bit;
        if (bit + 7 > 64)
            halves[1] |= bit < 64 ? delta >> (64 - bit) : delta << (bit - 64);
        bit += 7;
    }
    for (int i = 0; i < 16; ++i)
        block[i] = static_cast<uint8_t>(halves[i / 8] >> (i % 8 * 8));
}

} // namespace

std::vector<uint8_t> PackPlain16(std::span<const uint16_t> samples, bool bigEndian)
{
    std::vector<uint8_t> packed(samples.size() * 2);
    const int first = bigEndian ? 8 : 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        packed[2 * i] = static_cast<uint8_t>(samples[i] >> first);
        packed[2 * i + 1] = static_cast<uint8_t>(samples[i] >> (8 - first));
    }
    return packed;
}

std::vector<uint8_t> PackPairs12(std::span<const uint16_t> samples)
{
    std::vector<uint8_t> packed(samples.size() * 3 / 2);
    for (size_t i = 0; i + 1 < samples.size(); i += 2) {
        const int left = samples[i] / 4;
        const int right = samples[i + 1] / 4;
        packed[i / 2 * 3] = static_cast<uint8_t>(left);
        packed[i / 2 * 3 + 1] = static_cast<uint8_t>(left >> 8 | right << 4);
        packed[i / 2 * 3 + 2] = static_cast<uint8_t>(right >> 4);
    }
    return packed;
}

std::vector<uint8_t> PackBlocks(std::span<const uint16_t> samples)
{
    static const std::vector<uint16_t> table = CodeTable();
    std::vector<uint8_t> packed(samples.size());
    std::array<int, 16> codes;
    for (size_t group = 0; group + 32 <= samples.size(); group += 32) {
        for (size_t parity = 0; parity < 2; ++parity) {
            for (size_t i = 0; i < 16; ++i)
                codes[i] = table[std::min<int>(samples[group + 2 * i + parity], 16383)];
            PackBlock(codes, &packed[group + 16 * parity]);
        }
    }
    return packed;
}

std::vector<uint8_t> PackDifferences(std::span<const uint16_t> samples, int width, int height)
{
    DifferenceCoder coder;
    for (int x = width - 1; x >= 0; --x) {
        for (int run = 0; run < 2; ++run) {
            for (int y = run; y < height; y += 2)
                coder.AddValue(samples[static_cast<size_t>(y) * width + x] / 4);
            // Each run ends with four samples below the picture.
            for (int i = 0; i < 4; ++i)
                coder.AddDifference(0);
        }
    }
    return coder.Finish();
}
