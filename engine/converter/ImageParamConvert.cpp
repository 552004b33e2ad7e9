#include "FirstGenerationReader.h"
#include "KTDevParam.h"
#include "ToneTables.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

namespace quor_velmic {

namespace {

using Matrix = std::array<std::array<int64_t, 3>, 3>;

// Fixed-point form with a sign bit and the given numbers of integer and fraction bits; negative values are
// two's complements.
int64_t DecToKT2format(double value, int integerBits, int fractionBits)
{
    if (value < 0)
        value += std::ldexp(1.0, integerBits + 1);
    return static_cast<int64_t>(std::floor(std::ldexp(value, fractionBits)));
}

// Groups of the camera's colour modes that share most of their colour settings.
enum Look
{
    PLAIN,
    SOFT,
    VIVID
};

Look LookOf(uint8_t colorMode)
{
    constexpr Look looks[8] = {PLAIN, VIVID, SOFT, VIVID, VIVID, PLAIN, PLAIN, PLAIN};
    return looks[colorMode];
}

void LimitToRange(QLBImageParam& source)
{
    if (source.wbScale > 3)
        source.wbScale = 2;
    if (source.wbGain[1] != source.wbGain[2])
        source.wbGain.fill(static_cast<uint16_t>(64 << source.wbScale));
    for (int* setting : {&source.saturation, &source.contrast, &source.sharpness})
        if (*setting < -2 || *setting > 2)
            *setting = 0;
    if (source.isoCode > 88)
        source.isoCode = 48;
    if (source.colorMode > 7)
        source.colorMode = 0;
    std::replace(source.presetGain.begin(), source.presetGain.begin() + 12, uint16_t{0}, uint16_t{256});
    if (source.zone > 2)
        source.zone = 0;
}

std::vector<int64_t> ColorMatrix(uint8_t colorMode, uint8_t wbMode)
{
    constexpr Matrix plain = {{{-17, 312, -39}, {312, -18, -38}, {-14, 0, 270}}};
    constexpr Matrix vivid = {{{30, 282, -56}, {328, -24, -48}, {-38, 0, 294}}};
    constexpr Matrix mode7 = {{{77, 218, -39}, {312, -18, -38}, {-1, -1, 258}}};
    const Matrix& color = colorMode == 7 ? mode7 : LookOf(colorMode) == VIVID ? vivid : plain;

    constexpr Matrix neutral = {{{0, 1024, 0}, {1024, 0, 0}, {0, 0, 1024}}};
    constexpr Matrix lights[] = {
        {{{7, 949, 68}, {1009, -82, 97}, {-45, 86, 983}}},
        {{{49, 1002, -27}, {1051, 96, -123}, {44, -85, 1065}}},
        {{{4, 923, 98}, {1016, -90, 97}, {-23, -28, 1075}}},
        {{{-88, 915, 197}, {1005, -69, 88}, {-71, 130, 965}}},
        {{{2, 984, 38}, {996, -11, 40}, {-23, 58, 989}}},
    };
    // The mode stands in the low half of the byte; the high half tells how it was chosen.
    const uint8_t mode = wbMode & 15;
    const bool isLight = mode >= 2 && mode <= 6 && (mode != 5 || wbMode == 0x85);
    const Matrix& light = isLight ? lights[mode - 2] : neutral;

    std::vector<int64_t> words;
    for (size_t row = 0; row < 3; ++row) {
        for (size_t column = 0; column < 3; ++column) {
            int64_t sum = 0;
            for (size_t i = 0; i < 3; ++i)
                sum += color[row][i] * light[i][column];
            words.push_back(DecToKT2format(static_cast<double>(sum) / (256 * 1024), 4, 10));
        }
        words.push_back(0);
    }
    return words;
}

std::vector<int64_t> Saturation(uint8_t colorMode, int saturation)
{
    if (colorMode == 6)
        return std::vector<int64_t>(8);
    struct Constants
    {
        double k, a, b, n;
    };
    constexpr Constants constants[] = {{-56, 152, 152, -18}, {-60, 163, 163, -20}, {-56, 156, 158, -22}};
    const auto [k, a, b, n] = constants[LookOf(colorMode)];
    constexpr double factors[] = {214, 239, 256, 295, 321};
    const double factor = factors[saturation + 2] / 65536;

    const int64_t nb = DecToKT2format(n / b, 0, 7);
    const int64_t ka = DecToKT2format(k / a, 0, 7);
    const int64_t af = DecToKT2format(a * factor, 1, 7);
    const int64_t bf = DecToKT2format(b * factor, 1, 7);
    return {nb, ka, nb, ka, af, bf, af, bf};
}

const ToneTable& ToneCurve(const QLBImageParam& source)
{
    if (source.zone != 0)
        return source.zone == 1 ? mlutZoneHigh : mlutZoneLow;
    // From the softest to the hardest; each colour mode starts at its own place.
    static const ToneTable* const curves[] = {&mlutNaturalContM3,    &mlutNaturalContM2, &mlutNaturalContM1,
                                              &mlutNaturalCont0,     &mlutNaturalContP1, &mlutNaturalContP2,
                                              &mlutNaturalPlusContP2};
    constexpr int softest[8] = {1, 2, 0, 2, 2, 0, 1, 1};
    return *curves[softest[source.colorMode] + source.contrast + 2];
}

// The neutral gain is 64, 128, 256 or 512 by the scale, yet the last unit is no 1/512: pictures of that scale
// come out a stop brighter, as they always did.
double WhiteBalanceUnit(uint8_t wbScale)
{
    constexpr double units[] = {1.0 / 64, 1.0 / 128, 1.0 / 256, 1.0 / 256};
    return units[wbScale];
}

// Gains of a preset, in 1/256 of the green gain.
struct PresetGain
{
    int64_t red;
    int64_t blue;
};

std::array<int64_t, 3> Triplet(PresetGain preset, double green)
{
    return {DecToKT2format(static_cast<double>(preset.red) * green / 256, 4, 8), DecToKT2format(green, 4, 8),
            DecToKT2format(static_cast<double>(preset.blue) * green / 256, 4, 8)};
}

// 1024 times the binary logarithm.
int64_t Log2(uint16_t gain)
{
    constexpr int64_t fractions[65] = {0,   16,  48,  64,  96,  112, 128, 160, 176, 192, 208,  240,  256,
                                       272, 288, 304, 336, 352, 368, 384, 400, 416, 432, 448,  464,  480,
                                       496, 512, 544, 560, 576, 592, 608, 624, 640, 640, 656,  672,  688,
                                       704, 720, 736, 752, 752, 768, 784, 800, 816, 832, 832,  848,  864,
                                       880, 896, 896, 912, 928, 944, 960, 960, 976, 992, 1008, 1008, 1024};
    const uint32_t value = std::max<uint32_t>(gain, 2);
    const int exponent = std::bit_width(value) - 1;
    const uint32_t rest = value - (1U << exponent);
    const uint32_t index =
        exponent <= 6
            ? rest << (6 - exponent)
            : (rest + (1U << (exponent - 7)) + static_cast<uint32_t>(exponent) - 6) >> (exponent - 6);
    return 1024 * exponent + fractions[index];
}

// The power of two for a logarithm in 1/128, limited to 16 to 2047.
int64_t Pow2(int64_t logarithm)
{
    logarithm = std::clamp<int64_t>(logarithm, 4 * 128, 11 * 128);
    const auto fraction = static_cast<double>(logarithm % 128);
    const int64_t mantissa = std::llround(256 * std::exp2(fraction / 128));
    return std::min<int64_t>((mantissa << (logarithm / 128)) >> 8, 2047);
}

int64_t RoundedQuotient(int64_t a, int64_t b)
{
    if (b == 0)
        return 1;
    const int64_t quotient = (std::abs(a) + std::abs(b) / 2) / std::abs(b);
    return (a < 0) != (b < 0) ? -quotient : quotient;
}

// The gains at any colour temperature follow from two presets: the logarithm of the red gain depends linearly
// on the mired value, and the logarithm of the blue gain linearly on that of the red gain.
class ColorTemperatureLine
{
public:
    ColorTemperatureLine(const std::array<uint16_t, 20>& presets)
    {
        constexpr int64_t warm = 357;
        constexpr int64_t cold = 149;
        const int64_t warmRed = Log2(presets[0]);
        const int64_t warmBlue = Log2(presets[1]);
        const int64_t redRange = warmRed - Log2(presets[10]);
        m_redSlope = RoundedQuotient(256 * redRange, warm - cold);
        m_redStart = 256 * warmRed - warm * m_redSlope;
        m_blueSlope = RoundedQuotient(256 * (warmBlue - Log2(presets[11])), redRange);
        m_blueStart = 256 * warmBlue - m_blueSlope * warmRed;
    }

    PresetGain At(int64_t kelvin) const
    {
        const int64_t mired = (1'000'000 + kelvin / 2) / kelvin;
        const int64_t red = m_redSlope * mired + m_redStart + 128;
        const int64_t blue = m_blueSlope * (red >> 8) + m_blueStart + 128;
        return {Pow2(red >> 11), Pow2(blue >> 11)};
    }

private:
    int64_t m_redSlope;
    int64_t m_redStart;
    int64_t m_blueSlope;
    int64_t m_blueStart;
};

void ConvertWhiteBalance(const QLBImageParam& source, KTDevSettings& settings)
{
    const double unit = WhiteBalanceUnit(source.wbScale);
    const double green = source.wbGain[1] * unit;
    std::array<int64_t, 4> asShot;
    constexpr size_t order[] = {1, 0, 3, 2};
    for (size_t i = 0; i < 4; ++i) {
        asShot[i] = DecToKT2format(source.wbGain[order[i]] * unit, 4, 8);
        settings.noiseReduction.chromaNrWbGain[i] = static_cast<uint16_t>(asShot[i]);
    }
    settings.main.Set(0x7303, asShot);

    struct Preset
    {
        uint16_t tag;
        size_t firstGain;
    };
    constexpr Preset presets[] = {{0x7480, 2}, {0x7481, 4},  {0x7482, 0},  {0x7483, 8}, {0x7485, 12},
                                  {0x7486, 6}, {0x7487, 16}, {0x7488, 14}, {0x7489, 18}};
    for (const auto& [tag, gain] : presets)
        settings.main.Set(tag, Triplet({source.presetGain[gain], source.presetGain[gain + 1]}, green));

    struct Temperature
    {
        uint16_t tag;
        int64_t kelvin;
    };
    constexpr Temperature temperatures[] = {
        {0x7484, 4500}, {0x748A, 8500}, {0x748B, 6000}, {0x748C, 3200}, {0x748D, 2500}};
    const ColorTemperatureLine line(source.presetGain);
    for (const auto& [tag, kelvin] : temperatures)
        settings.main.Set(tag, Triplet(line.At(kelvin), green));
}

// The higher the sensitivity, the more noise reduction: in the raw plane by kt2convert, and while developing.
void ConvertSensitivity(const QLBImageParam& source, KTDevSettings& settings)
{
    // The camera's codes of the sensitivities at which more noise sets in.
    constexpr int high = 72;
    constexpr int veryHigh = 80;
    constexpr int highest = 88;
    const int code = source.isoCode;
    const bool isSoft = source.colorMode == 2;
    KTDevParam& developing = settings.modeDependent;

    const int edges = code < 56 ? 1 : code < 64 ? 2 : code < high ? 3 : code < veryHigh ? 5 : 15;
    developing.Set(0x7749, edges + (isSoft && code < veryHigh ? 1 : 0));
    const int strength = code < high ? 8 : code < veryHigh ? 6 : 1;
    developing.Set(0x7740, strength);
    developing.Set(0x7741, strength);
    if (code < high)
        return;
    settings.main.Set(0x7364, code < highest ? 32 : 0);
    VarGCNrParam& plane = settings.noiseReduction;
    plane.nrOn = plane.greenNrFlag = plane.chromaNrFlag = 1;
    plane.greenNrLevel = code < veryHigh ? 175 : code < highest ? 400 : 600;
    plane.chromaNrParam = {128, code < highest ? 1000 : 5000, 2000};
    if (code >= veryHigh) {
        developing.Set(0x7685, 1);
        developing.Set(0x7686, 1);
        for (uint16_t tag = 0x7687; tag <= 0x768A; ++tag)
            developing.Set(tag, 31);
    }
}

} // namespace

void ImageParamConvert(QLBImageParam source, KTDevSettings& settings)
{
    LimitToRange(source);
    KTDevParam& main = settings.main;
    KTDevParam& modeDependent = settings.modeDependent;

    // Settings that are the same for all pictures of the older cameras, and mostly switched off. Only
    // ConvertSensitivity changes some of them.
    struct Fixed
    {
        uint16_t tag;
        int64_t value;
    };
    constexpr Fixed fixed[] = {
        {0x7742, 32}, {0x7743, 0},  {0x7744, 255}, {0x7745, 0}, {0x7746, 0},  {0x7747, 0},  {0x7748, 0},
        {0x774A, 0},  {0x774B, 0},  {0x7750, 1},   {0x7752, 1}, {0x7753, 0},  {0x76CA, 1},  {0x76D1, 0},
        {0x76D2, 0},  {0x76D3, 0},  {0x76D4, 0},   {0x76D5, 0}, {0x7685, 12}, {0x7686, 14}, {0x7687, 15},
        {0x7688, 15}, {0x7689, 15}, {0x768A, 15},  {0x768C, 0},
    };
    for (const auto& [tag, value] : fixed)
        modeDependent.Set(tag, value);
    main.Set(0x7300, std::array<int64_t, 4>{});
    main.Set(0x7301, 128);
    main.Set(0x7321, 0);
    main.Set(0x7322, 0);
    main.Set(0x7430, std::array<int64_t, 3>{16, 43, 5});
    for (uint16_t tag = 0x74A0; tag <= 0x74A3; ++tag)
        main.Set(tag, std::array<int64_t, 4>{});

    modeDependent.Set(0x7600, ColorMatrix(source.colorMode, source.wbMode));
    modeDependent.Set(0x7771, source.colorMode == 7 ? 1 : 0);
    main.Set(0x7308, Saturation(source.colorMode, source.saturation));

    const ToneTable& tones = ToneCurve(source);
    modeDependent.Set(0x7631, tones);
    modeDependent.Set(0x7632, tones);
    std::array<int64_t, 80> luminance;
    for (size_t i = 0; i < luminance.size(); ++i)
        luminance[i] = std::min<int64_t>(16 * static_cast<int64_t>(i + 1), 1023);
    modeDependent.Set(0x7633, luminance);

    constexpr int64_t sharpness[] = {18, 24, 32, 42, 55};
    main.Set(0x7323, source.colorMode == 3 ? 42 : sharpness[source.sharpness + 2]);

    settings.noiseReduction.chromaNrParam[0] = 128;
    ConvertWhiteBalance(source, settings);
    ConvertSensitivity(source, settings);
}

} // namespace quor_velmic
