#include "KTDevParam.h"

#include <algorithm>

namespace quor_velmic {

namespace {

using Words = std::vector<int64_t>;

// Neighbouring tags of one type and count share a row: their words stand one tag after the other.
struct Row
{
    uint16_t firstTag;
    TiffType type;
    uint32_t count;
    Words words;
};

Words Steps(int64_t count, int64_t step)
{
    Words words;
    for (int64_t n = 1; n <= count; ++n)
        words.push_back(step * n);
    return words;
}

// The inputs of the tone tables: finer steps in the shadows.
Words ToneInputs()
{
    Words words = Steps(32, 8);
    for (int64_t step = 16; step <= 128; step *= 2)
        for (int n = 0; n < 16; ++n)
            words.push_back(words.back() + step);
    words.back() = 4095;
    return words;
}

Words Text(const char* text, size_t length)
{
    Words words(length / 2);
    for (size_t i = 0; text[i] != 0; ++i)
        words[i / 2] |= int64_t{text[i]} << (i % 2 * 8);
    return words;
}

KTDevParam Param(const std::vector<Row>& rows)
{
    KTDevParam param;
    for (const Row& row : rows) {
        const size_t wordsPerValue = row.type == TIFF_RATIONAL ? 4 : row.type == TIFF_LONG ? 2 : 1;
        const size_t words = row.type == TIFF_ASCII ? row.count / 2 : row.count * wordsPerValue;
        uint16_t tag = row.firstTag;
        for (size_t at = 0; at < row.words.size(); at += words) {
            param.entries.push_back({tag, row.type, row.count, {}});
            param.Set(tag++, std::span(row.words).subspan(at, words));
        }
    }
    return param;
}

} // namespace

void KTDevParam::Set(uint16_t tag, std::span<const int64_t> words)
{
    const auto entry = std::ranges::find(entries, tag, &IfdEntry::tag);
    entry->value.clear();
    for (const int64_t word : words) {
        entry->value.push_back(static_cast<uint8_t>(word));
        entry->value.push_back(static_cast<uint8_t>(word >> 8));
    }
}

KTDevSettings DefaultKTDevSettings(uint32_t modeDependentIfdOffset)
{
    KTDevSettings settings;
    settings.main = Param({
        {0x7300, TIFF_SHORT, 4, {510, 512, 512, 513}},
        {0x7301, TIFF_SHORT, 1, {153}},
        {0x7302, TIFF_SHORT, 4, {256, 504, 373, 256, 256, 473, 362, 256}},
        {0x7304, TIFF_SHORT, 3, {256, 256, 256, 256, 256, 256}},
        {0x7306, TIFF_SHORT, 4, {0, 16384, 0, 0, 0, 16384, 0, 0}},
        {0x7308, TIFF_SHORT, 8, {227, 218, 229, 194, 82, 67, 77, 81}},
        {0x7320, TIFF_SHORT, 80, Steps(80, 16)},
        {0x7321, TIFF_SHORT, 1, {32, 0, 64}},
        {0x7324, TIFF_SSHORT, 1, {0, 0}},
        {0x7465, TIFF_SHORT, 1, {0, 0}},
        {0x7340, TIFF_SHORT, 1, {15, 15}},
        {0x7360, TIFF_SHORT, 1, {1, 0, 0, 0, 64, 1, 1, 1, 128, 128, 0, 1, 0, 0, 0, 1, 1, 1, 1}},
        {0x7390, TIFF_SHORT, 1, {0, 0, 0, 5, 0, 1, 6, 5}},
        {0x73B0, TIFF_SHORT, 1, {2, 2, 4, 0, 2, 0, 0}},
        {0x73D0, TIFF_SHORT, 1, {0, 0, 2, 2, 0}},
        {0x73F0, TIFF_SHORT, 1, {2, 0, 0, 124}},
        {0x7410, TIFF_SHORT, 1, {0, 0, 0, 0}},
        {0x7430, TIFF_SHORT, 3, {19, 38, 7}},
        {0x7431, TIFF_SHORT, 1, {0, 0, 2, 15, 0, 0, 0, 0, 0, 128, 0, 0, 0, 0, 3}},
        {0x7460, TIFF_SHORT, 1, {1, 0, 0, 0, 0}},
        {0x7480, TIFF_SHORT, 3, {501, 256, 377, 568, 256, 321, 320, 256, 624, 574, 256, 314, 405, 256,
                                 483, 256, 256, 256, 473, 256, 554, 256, 256, 256, 256, 256, 256, 256,
                                 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256, 256}},
        {0x74A0, TIFF_RATIONAL, 1, {48, 0, 10, 0, 28, 0, 10, 0, 715, 0, 10, 0, 143, 0, 10, 0}},
        {0x74C0, TIFF_LONG, 1, {modeDependentIfdOffset, modeDependentIfdOffset >> 16}},
        {0x74C1, TIFF_SHORT, 1110, Words(1110)},
        {0x74C2, TIFF_SHORT, 1, {0}},
        {0x74C3, TIFF_SHORT, 4, {8, 8, 3880, 2600}},
    });
    settings.modeDependent = Param({
        {0x7600, TIFF_SHORT, 12, {1585, 32164, 43, 0, 32699, 1290, 32571, 0, 2, 32542, 1249, 0}},
        {0x7601, TIFF_SHORT, 1, {0, 0, 0, 0, 0, 0, 0, 2}},
        {0x7609, TIFF_SHORT, 8, {231, 224, 235, 3,   84,  81,  87,  87,  211, 6,   238, 221, 1,   241,
                                 0,   248, 252, 251, 251, 197, 254, 243, 247, 251, 238, 242, 250, 196,
                                 243, 2,   239, 4,   241, 251, 253, 203, 12,  248, 255, 1}},
        {0x7630, TIFF_SHORT, 96, ToneInputs()},
        {0x7631, TIFF_SHORT, 96, Steps(96, 10)},
        {0x7632, TIFF_SHORT, 96, Steps(96, 10)},
        {0x7633, TIFF_SHORT, 80, Steps(80, 12)},
        {0x7650, TIFF_SHORT, 1, {1, 6, 240, 4, 16, 160, 255}},
        {0x7657, TIFF_SHORT, 3, {0, 1, 2}},
        {0x7658, TIFF_SHORT, 1, Words(9)},
        {0x7661, TIFF_SHORT, 4, {0, 0, 0, 0}},
        {0x7662, TIFF_SHORT, 1, {0, 0, 0, 0}},
        {0x7680, TIFF_SHORT, 1, {0, 1, 0, 1, 0, 12, 8, 12, 12, 12, 12, 0, 1, 1}},
        {0x768E, TIFF_SHORT, 8, Words(8)},
        {0x76C0, TIFF_SHORT, 1, {16, 32, 64, 252, 251}},
        {0x76C5, TIFF_SHORT, 4, {64, 0,   0, 0,  255, 85,  80, 107, 0, 236,
                                 30, 221, 0, 24, 231, 238, 1,  1,   1, 0}},
        {0x76CA, TIFF_SHORT, 1, {0}},
        {0x76D0, TIFF_SHORT, 1, {1, 4, 0, 8, 0, 32, 0, 64, 0, 64, 0, 0, 1, 1, 16, 1, 1}},
        {0x7700, TIFF_SHORT, 1, {0, 0, 0, 0, 0, 0}},
        {0x7706, TIFF_SHORT, 8, Words(32)},
        {0x770A, TIFF_SHORT, 1, {0, 0}},
        {0x7720, TIFF_SHORT, 1, Words(13)},
        {0x7740, TIFF_SHORT, 1, {4, 4, 64, 0, 63, 0, 0, 0, 1, 1, 1, 8, 0, 0, 0, 1, 0, 1, 0, 1, 1, 15}},
        {0x7770, TIFF_ASCII, 16, Text("None", 16)},
        {0x7771, TIFF_SHORT, 1, {0}},
    });
    return settings;
}

} // namespace quor_velmic
