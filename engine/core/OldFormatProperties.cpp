#include "OldFormatProperties.h"

#include "Property.h"
#include "TIFFTagParser.h"

#include <algorithm>
#include <array>

namespace quor_velmic {
namespace {

using TIFFTagParser::TIFFIFD;

// The first `count` values of a tag; those that the tag doesn't have stay at the preset.
template <size_t count>
std::array<int32_t, count> ReadArray(const TIFFIFD& directory, uint16_t tag, int32_t preset = 0)
{
    std::array<int32_t, count> values;
    values.fill(preset);
    for (uint32_t i = 0; i < std::min<uint32_t>(count, directory.GetCount(tag)); ++i)
        values[i] = directory.GetUnsigned(tag, i);
    return values;
}

template <size_t count>
std::array<int16_t, count> Times(const std::array<int32_t, count>& values, int factor)
{
    std::array<int16_t, count> scaled;
    std::ranges::transform(values, scaled.begin(),
                           [factor](int32_t v) { return static_cast<int16_t>(int64_t{v} * factor); });
    return scaled;
}

// Many old values are signed bytes in wider places.
int LowByte(int value)
{
    return static_cast<int8_t>(value);
}

template <size_t count>
std::array<int32_t, count> LowBytes(std::array<int32_t, count> values)
{
    std::ranges::transform(values, values.begin(), LowByte);
    return values;
}

void ReadLevelsAndGains(const TIFFIFD& main, bool isModel2, Property& record)
{
    const auto levels = ReadArray<4>(main, 0x7300);
    record.m_levels7310 = {static_cast<uint16_t>(levels[0]), static_cast<uint16_t>(levels[1]),
                           static_cast<uint16_t>(levels[3]), static_cast<uint16_t>(levels[2])};
    record.m_level7311 = static_cast<uint16_t>(2 * uint32_t(main.GetUnsigned(0x7301)));

    const auto asShot = Times(ReadArray<4>(main, isModel2 ? 0x7302 : 0x7303, 256), 4);
    const bool startsWithRed = record.m_cfaPattern == std::array<int32_t, 4>{0, 1, 1, 2};
    record.m_asShotGains = startsWithRed ? std::array{asShot[1], asShot[0], asShot[3], asShot[2]} : asShot;
    record.m_cameraGains = Times(ReadArray<4>(main, 0x7303), 4);
    record.m_gains7314 = Times(ReadArray<3>(main, isModel2 ? 0x7304 : 0x7305, 256), 4);
    record.m_gains7315 = {1024, 1024, 1024};
}

// Three rows of four 15-bit numbers, the offset last.
void ReadColorMatrix(const TIFFIFD& mode, Property& record)
{
    const auto values = ReadArray<12>(mode, 0x7600);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 4; ++column) {
            const int value = ((values[row * 4 + column] & 0x7FFF) ^ 0x4000) - 0x4000;
            int16_t& place =
                column < 3 ? record.m_colorMatrix[row * 3 + column] : record.m_colorMatrixOffsets[row];
            place = static_cast<int16_t>(value);
        }
    }
}

template <size_t count>
std::array<int32_t, count> ReadKnots(const TIFFIFD& mode, uint16_t tag)
{
    auto knots = ReadArray<count>(mode, tag);
    std::ranges::transform(knots, knots.begin(), [](int32_t v) { return v & 0xFFFF; });
    return knots;
}

// 96 knots, close together in the shadows and twice as far apart with every further stop.
void ReadToneCurve1(const TIFFIFD& mode, Property& record)
{
    std::array<int, 97> knots{};
    std::ranges::copy(ReadKnots<96>(mode, 0x7631), knots.begin() + 1);

    struct Stretch
    {
        int end;
        int firstKnot;
        int shift; // samples between two knots, as a power of 2
    };
    constexpr Stretch stretches[] = {{256, 0, 3}, {512, 32, 4}, {1024, 48, 5}, {2048, 64, 6}, {4096, 80, 7}};
    const Stretch* stretch = stretches;
    int start = 0;
    for (int x = 0; x < 4096; x += 8) {
        if (x == stretch->end) {
            start = stretch->end;
            ++stretch;
        }
        const int i = stretch->firstKnot + ((x - start) >> stretch->shift);
        const int fraction = ((x - start) & ((1 << stretch->shift) - 1)) << (7 - stretch->shift);
        const int value = ((((knots[i + 1] - knots[i]) * fraction) >> 6) + 2 * knots[i] + 1) >> 1;
        record.m_toneCurve1[x / 8] = static_cast<int16_t>(std::min(value, 4095));
    }
}

// 80 knots, four entries apart; flat after the last.
void ReadToneCurve2(const TIFFIFD& mode, Property& record)
{
    const auto knots = ReadKnots<80>(mode, 0x7633);
    record.m_toneCurve2.fill(static_cast<int16_t>(knots.back()));
    for (int t = 0; t < 4; ++t)
        record.m_toneCurve2[t] = static_cast<int16_t>(t * (knots[0] >> 2));
    for (size_t j = 1; j < knots.size(); ++j) {
        const int step = (knots[j] - knots[j - 1]) / 4;
        for (int t = 0; t < 4; ++t)
            record.m_toneCurve2[4 * j + t] = static_cast<int16_t>(knots[j - 1] + t * step);
    }
}

// The file only stores the chroma table of the default style. For another style, it is calculated from that
// style's table for neutral light and from how far the light of the shot is from neutral.
std::array<int32_t, 8> ReadChromaTable(const TIFFIFD& main, const TIFFIFD& mode, bool isDefaultMode)
{
    if (isDefaultMode)
        return ReadArray<8>(main, 0x7308);
    const auto light = ReadArray<4>(main, 0x7307);
    std::array<int32_t, 8> table;
    for (uint32_t n = 0; n < table.size(); ++n) {
        const auto element = [&](uint16_t tag) -> double {
            const auto value = static_cast<int16_t>(mode.GetShort(tag, n));
            return n < 4 ? LowByte(value) : value;
        };
        const auto share = [&](int i, uint16_t tag) { return light[i] * 0x1p-21 * element(tag); };
        const double sum =
            share(0, 0x760A) + share(1, 0x760B) + element(0x7609) / 128 + share(2, 0x760C) + share(3, 0x760D);
        table[n] = static_cast<int32_t>(static_cast<int64_t>(sum * 128));
    }
    return table;
}

void ReadChromaTables(const TIFFIFD& main, const TIFFIFD& mode, bool isModel2, bool isDefaultMode,
                      Property& record)
{
    auto table = ReadChromaTable(main, mode, isDefaultMode);
    std::transform(table.begin(), table.begin() + 4, table.begin(), LowByte);
    record.m_lut7841 = Times(table, 8);
    record.m_lut7842 = Times(LowBytes(ReadArray<8>(mode, 0x7609)), 8);
    record.m_lut7843 = Times(LowBytes(ReadArray<8>(mode, 0x760A)), 8);
    record.m_lut7844 = Times(LowBytes(ReadArray<8>(mode, 0x760B)), 8);
    record.m_lut7845 = Times(LowBytes(ReadArray<8>(mode, 0x760C)), 8);
    record.m_lut7846 = Times(LowBytes(ReadArray<8>(mode, 0x760D)), 8);

    const auto weights = [&](uint16_t tag) {
        const auto values = ReadArray<4>(mode.HasTag(tag) ? mode : main, tag);
        std::array<int16_t, 4> sixteenths;
        std::ranges::transform(values, sixteenths.begin(),
                               [](int32_t v) { return static_cast<int16_t>(v / 16); });
        return sixteenths;
    };
    record.m_lut7847 = weights(isModel2 ? 0x7306 : 0x7307);
    record.m_lut7848 = weights(0x7307);
}

void ReadChromaAxes(const TIFFIFD& mode, Property& record)
{
    const auto axes = ReadArray<3>(mode, 0x76CA);
    record.m_lutMode = static_cast<int16_t>(axes[0]);
    record.m_lut76C3 =
        Times(LowBytes(std::array<int32_t, 2>{mode.GetUnsigned(0x76C3), mode.GetUnsigned(0x76C4)}), 64);
    record.m_lut7849 = static_cast<int16_t>(4 * uint32_t(mode.GetUnsigned(0x76C0)));
    record.m_lut784A = Times(axes, 4)[1];
    record.m_lut784B = Times(axes, 4)[2];
    record.m_lut784C = Times(ReadArray<4>(mode, 0x76C5), 16);
    record.m_lut784D = Times(ReadArray<4>(mode, 0x76C6), 32);
    const auto even = Times(LowBytes(ReadArray<4>(mode, 0x76C7)), 64);
    const auto odd = Times(LowBytes(ReadArray<4>(mode, 0x76C8)), 64);
    for (size_t j = 0; j < even.size(); ++j) {
        record.m_lut784E[2 * j] = even[j];
        record.m_lut784E[2 * j + 1] = odd[j];
    }
}

void ReadOldChromaSuppression(const TIFFIFD& mode, Property& record)
{
    constexpr std::array<int16_t, 8> levels{0, 16, 32, 64, 128, 256, 512, 1024};
    const auto level = static_cast<uint32_t>(mode.GetUnsigned(0x7651));
    record.m_chromaSuppressLevel.fill(levels[level < levels.size() ? level : 0]);
    const auto scaled = [&](uint16_t tag, int factor) {
        return Times(std::array<int32_t, 1>{mode.GetUnsigned(tag)}, factor)[0];
    };
    record.m_chromaSuppressGain.fill(scaled(0x7652, 64));
    record.m_chromaSuppress7880 = scaled(0x7653, 128);
    record.m_chromaSuppress7881 = scaled(0x7654, 64);
}

void SetFixedValues(const TIFFIFD& main, bool isModel2, Property& record)
{
    record.m_tone78B0 = isModel2 ? std::array<int16_t, 13>{0, 0, 64, 0, 256, 32, 512, 0, 512, 64, 0, 0, 1}
                                 : std::array<int16_t, 13>{0, 0, 128, 10, 90, 64, 256, 0, 512, 128, 0, 2, 1};
    record.m_tone78BD = {256, 256};
    record.m_tone78BE = {256, 256};
    record.m_tone78BF = 160;
    record.m_flagHueTurnBlock = 1;
    record.ApplyFormat3200Defaults();

    record.m_rawNrOn = true;
    record.m_rawNrOn2 = true;
    const auto levels = ReadArray<3>(main, 0x7300);
    record.m_rawNrParam = {576, 0,   0,   0,   0,         760,       3747,      180,  96,   70,   70,
                           70,  179, 179, 179, 1000,      1000,      1000,      2046, 2046, 2046, 2046,
                           0,   0,   0,   0,   levels[1], levels[0], levels[2], 500,  500,  512};
}

} // namespace

void ReadOldFormatProperties(const TIFFIFD& mainDirectory, const TIFFIFD& modeDirectory, int defaultColorMode,
                             Property& record)
{
    const bool isModel2 = record.m_modelId == 2;
    ReadLevelsAndGains(mainDirectory, isModel2, record);
    ReadColorMatrix(modeDirectory, record);
    const auto luminance = ReadArray<3>(mainDirectory, 0x7430);
    record.m_tag7801 = Times(luminance, 1);
    ReadToneCurve1(modeDirectory, record);
    ReadToneCurve2(modeDirectory, record);
    ReadChromaTables(mainDirectory, modeDirectory, isModel2, record.m_colorMode == defaultColorMode, record);
    ReadChromaAxes(modeDirectory, record);
    ReadOldChromaSuppression(modeDirectory, record);
    SetFixedValues(mainDirectory, isModel2, record);
}

void SetOldWhiteBalancePresets(const TIFFIFD& mainDirectory, Property& record)
{
    struct Preset
    {
        int slot;
        uint16_t tag; // for model 2; 0 when its values are fixed, too
        std::array<int16_t, 3> model2;
        std::array<int16_t, 3> model256;
    };
    constexpr Preset presets[] = {
        {0, 0x7480, {}, {1760, 1024, 1736}},
        {1, 0x7481, {}, {1868, 1024, 1536}},
        {2, 0x7482, {}, {1100, 1024, 3740}},
        {3, 0x7483, {}, {1876, 1024, 1644}},
        {4, 0, {2304, 1024, 1340}, {2084, 1024, 1516}},
        {5, 0x7486, {}, {1744, 1024, 2912}},
        {6, 0, {1904, 1024, 1768}, {1940, 1024, 2184}},
        {7, 0, {2304, 1024, 1468}, {2256, 1024, 1836}},
        {8, 0, {1228, 1024, 2812}, {1180, 1024, 3376}},
        {9, 0, {1036, 1024, 2716}, {976, 1024, 4512}},
        {10, 0, {1252, 1024, 2420}, {1252, 1024, 3088}},
        {11, 0x7484, {}, {1624, 1024, 2080}},
        {13, 0, {2080, 1024, 1324}, {1900, 1024, 1632}},
        {15, 0, {2732, 1024, 776}, {2184, 1024, 1320}},
    };
    for (const Preset& preset : presets) {
        std::array<int16_t, 3>& gains = record.m_whiteBalancePresets[preset.slot];
        if (record.m_modelId != 2)
            gains = preset.model256;
        else if (preset.tag)
            gains = Times(ReadArray<3>(mainDirectory, preset.tag), 4);
        else
            gains = preset.model2;
    }
}

} // namespace quor_velmic
