#include "Property.h"
#include "StagePixels.h"
#include "VmParameter.h"
#include "VmTaskChromaSuppres.h"
#include "VmTaskEffect.h"
#include "VmTaskLinearMatrix.h"
#include "VmTaskMainGamma.h"
#include "VmTaskRGB2YCC.h"
#include "VmTaskRGBConversion.h"
#include "VmTaskSSCS.h"
#include "VmTaskYGamma.h"

#include <algorithm>
#include <cmath>

using namespace quor_velmic;

namespace {

constexpr SampleRange positive{0, 32767};
constexpr SampleRange any{-32768, 32767};

std::shared_ptr<VmGammaTable> MakeRandomCurve()
{
    auto curve = std::make_shared<VmGammaTable>();
    std::mt19937 random(5);
    for (int i = -32768; i < 32768; ++i)
        (*curve)[i] = int16_t(random());
    return curve;
}

} // namespace

TEST(ColourStages, PixelsCloseToSaturationLoseTheirColour)
{
    struct Case
    {
        const char* name;
        std::array<int16_t, 4> levels; // saturation, thresholds of R, G and B
        std::array<uint8_t, 4> weights;
        int highest;
    };
    const Case cases[] = {
        {"default", {9414, 0, 6, 0}, {32, 32, 32, 32}, 12000},
        {"only lights", {16000, 14000, 15000, 13000}, {32, 32, 32, 32}, 16383},
        {"short ramps", {5010, 5009, 5000, 4980}, {40, 20, 30, 38}, 5100},
        {"long ramps", {32767, 0, 0, 0}, {32, 32, 32, 32}, 32767},
        {"threshold at saturation", {9414, 100, 9414, 100}, {32, 32, 32, 32}, 32767},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Property property;
        property.m_cfaPattern = {1, 0, 2, 1};
        std::ranges::copy(c.levels, property.m_nrParam.begin() + 8);
        property.m_dex78F7 = c.weights;
        VmParameter parameter;
        parameter.property = &property;
        const int sat = c.levels[0], thrR = c.levels[1], thrG = c.levels[2], thrB = c.levels[3];
        const int wR = c.weights[1], wG = c.weights[0] + c.weights[3], wB = c.weights[2];

        VmTaskSSCS stage(nullptr);
        const SampleRange range{std::max(c.highest - 12000, 0), c.highest};
        ExpectPixels(stage, {}, &parameter, {range, range, range}, [&](Pixel pixel, int, int) {
            const auto [r, g, b] = pixel;
            if (r <= thrR || g <= thrG || b <= thrB || sat <= thrG)
                return pixel;
            const int d = b < r     ? b > sat ? 128 : 128 * (b - thrB) / (sat - thrB)
                              : r > sat ? 128
                                    : 128 * (r - thrR) / (sat - thrR);
            const int e = std::min(128 * (g - thrG) / (sat - thrG), 128);
            const int k = 128 - ((d * e) >> 7);
            const int f = (r - g) * k, h = (b - g) * k;
            const int y = ((wG * g + wR * r + wB * b) * 128 - wR * f - wB * h) >> 14;
            return Pixel{(128 * y + f) >> 7, y, (128 * y + h) >> 7};
        });
    }
}

TEST(ColourStages, MatrixIsLimitedAsTheColourReproductionWants)
{
    struct Case
    {
        int advanced;
        std::array<int16_t, 9> matrix;
        int lowest, highest;
    };
    const Case cases[] = {
        {0, {1024, 0, 0, 0, 1024, 0, 0, 0, 1024}, -4096, 8184},
        {1, {1800, -600, -176, -250, 1500, -226, 20, -700, 1704}, -32767, 32767},
        {0, {32767, -32768, 1, 5, 5000, 15000, -10000, -20000, -30000}, -4096, 8184},
    };
    for (const auto& c : cases) {
        VmParameter parameter;
        parameter.flagHueTurnBlock = c.advanced;
        parameter.linearMatrix = c.matrix;
        VmTaskLinearMatrix stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {positive, positive, positive}, [&](Pixel in, int, int) {
            Pixel out{};
            for (int i = 0; i < 3; ++i) {
                const int16_t* m = &c.matrix[3 * i];
                out[i] = std::clamp((m[0] * in[0] + m[1] * in[1] + m[2] * in[2]) >> 10, c.lowest, c.highest);
            }
            return out;
        });
    }
}

TEST(ColourStages, GammasReadSignedSamples)
{
    const auto curve = MakeRandomCurve();
    VmParameter parameter;
    parameter.mainGammaTable = parameter.yGammaTable = curve;
    VmTaskMainGamma mainGamma(nullptr);
    ExpectPixels(mainGamma, {}, &parameter, {any, any, any}, [&](Pixel in, int, int) {
        return Pixel{(*curve)[int16_t(in[0])], (*curve)[int16_t(in[1])], (*curve)[int16_t(in[2])]};
    });
    VmTaskYGamma yGamma(nullptr);
    ExpectPixels(yGamma, {}, &parameter, {any, any, any}, [&](Pixel in, int, int) {
        return Pixel{(*curve)[int16_t(in[0])], in[1], in[2]};
    });
}

TEST(ColourStages, LuminanceHasItsOwnWeights)
{
    for (const auto& weights : {std::array<int16_t, 3>{2432, 4864, 896}, {32767, 32767, -32768}}) {
        VmParameter parameter;
        parameter.yWeights = weights;
        VmTaskRGB2YCC stage(nullptr);
        constexpr SampleRange range{-20000, 20000};
        ExpectPixels(stage, {}, &parameter, {range, range, range}, [&](Pixel in, int, int) {
            const int r = int16_t(in[0]), g = int16_t(in[1]), b = int16_t(in[2]);
            const int grey = (2449 * r + 4809 * g + 934 * b) >> 13;
            return Pixel{(weights[0] * r + weights[1] * g + weights[2] * b) >> 13,
                         std::clamp(r - grey + 32768, 0, 65535), std::clamp(b - grey + 32768, 0, 65535)};
        });
    }
}

TEST(ColourStages, ColoursComeBackFromLuminanceAndDifferences)
{
    VmTaskRGBConversion stage(nullptr);
    ExpectPixels(stage, {}, nullptr, {positive, any, any}, [&](Pixel in, int, int) {
        const int y = in[0], cr = in[1] - 32768, cb = in[2] - 32768;
        const auto limit = [](int value) { return std::clamp(value, 0, 16383); };
        return Pixel{limit(y + cr), limit(y - ((1590 * cb + 4172 * cr) >> 13)), limit(y + cb)};
    });
}

TEST(ColourStages, ShadowsAndLightsLoseTheirColour)
{
    auto curve = std::make_shared<VmGammaTable>();
    auto inverse = std::make_shared<VmGammaTable>();
    auto yInverse = std::make_shared<std::array<int16_t, 16384>>();
    for (int i = 0; i < 32768; ++i) {
        (*curve)[i] = int16_t(std::sqrt(i / 8192.0) * 8192);
        (*inverse)[i] = int16_t(std::min(i * (i / 8192.0), 32767.0));
    }
    for (int i = 0; i < 16384; ++i)
        (*yInverse)[i] = int16_t(i);
    struct Case
    {
        const char* name;
        int model;
        int exposure;
        int level, gain; // as the table of models gives them
        double boost;
        int lowGain = 2000;
    };
    const Case cases[] = {
        {"as shot", 320, 0, 500, 14000, 0},
        {"brighter", 256, 450, 500, 14000, 0},
        {"the file's own values at -1", 320, -300, 400, 13000, 1},
        {"between 0 and -1", 320, -150, 450, 13500, 0.5},
        {"between -1 and -2", 320, -450, 350, 12500, 0.5},
        {"at -2", 320, -600, 300, 12000, 0},
        {"below -2 as at 0", 320, -601, 500, 14000, 0},
        {"a known model at -1", 259, -300, 89, 15360, 1},
        {"a known model at -2", 256, -600, 109, 14080, 0},
        {"a known model near 0", 260, -30, 468, 14136, 0.1},
        {"a known model with its own level near 0", 274, -75, 403, 14340, 0.25},
        {"steep shadows", 320, -590, 303, 12033, 0.1 / 3, 32767},
        {"no shadows", 320, 0, 500, 14000, 0, -5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Property property;
        property.m_modelId = c.model;
        property.m_chromaSuppressLevel = {500, 400, 300};
        property.m_chromaSuppressGain = {14000, 13000, 12000};
        property.m_chromaSuppress7880 = int16_t(c.lowGain);
        property.m_chromaSuppress7881 = 900;
        VmParameter parameter;
        parameter.property = &property;
        parameter.exposure = c.exposure;
        parameter.exposureGain = int16_t(std::pow(2, c.exposure / 300.0) * 64);
        parameter.mainGammaTable = parameter.yGammaTable = curve;
        parameter.inverseMainGammaTable = inverse;
        parameter.inverseYGammaTable = yInverse;

        const double ef = parameter.exposureGain / 64.0;
        const int u = std::min(int((*inverse)[c.gain] * ef), 32767);
        int hi = (*curve)[(*curve)[u]];
        const int lo = 900 * hi / c.gain;
        const int slopeLo = int(c.lowGain / ef);
        const int slopeHi = int(150 * c.boost) + int(c.level / ef);
        hi += int(-1200 * c.boost);

        VmTaskChromaSuppres stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {SampleRange{-3000, 17000}, any, any}, [&](Pixel in, int, int) {
            const int y = int16_t(in[0]);
            // Strong blue light is no shadow.
            const int light = std::max(y, (std::max(in[1], in[2]) - 32768 - 4096) >> 4);
            int k = 255;
            if (light < lo)
                k -= ((lo - light) * slopeLo) >> 12;
            else if (y > hi)
                k -= ((y - hi) * slopeHi) >> 12;
            k = std::clamp(k, 0, 255);
            return Pixel{std::max(y, 0), (in[1] - 32768) * k / 256 + 32768,
                         (in[2] - 32768) * k / 256 + 32768};
        });
    }
}

TEST(ColourStages, EffectsReplaceTheColours)
{
    struct Case
    {
        int style, model;
        int red, blue; // in the middle tones
    };
    const Case cases[] = {{16, 320, 0, 0}, {17, 259, 832, -1152}, {17, 320, 64 * 700, 64 * -12}};
    for (const auto& c : cases) {
        Property property;
        property.m_styleMode = c.style;
        property.m_modelId = c.model;
        property.m_tag74C5 = {-12, 700};
        VmParameter parameter;
        parameter.property = &property;
        VmTaskEffect stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {SampleRange{0, 17000}, any, any}, [&](Pixel in, int, int) {
            const int y = in[0];
            const double u = y > 14912 ? (16320 - y) / 1408.0 : y < 1344 ? 1 - (1344 - y) / 1344.0 : 1;
            return Pixel{y, int(c.red * u) + 32768, int(c.blue * u) + 32768};
        });
    }
}
